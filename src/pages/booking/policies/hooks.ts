import type { ThunkDispatch, UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../../core/kiv.ts";
import type { PoliciesRoot, PoliciesState } from "../../../records/policies-state.ts";
import { useBoundAction } from "../../../visit/store/hooks.ts";
import type { PolicyAction } from "./actions.ts";

/** The dialog lives in the store of a booking as well as in one of its own. */
export const usePolicies = <Value>(select: (policies: PoliciesState) => Value): Value =>
  useSelector((state: PoliciesRoot) => select(state.policies));

export const usePolicyDispatch = useDispatch.withTypes<ThunkDispatch<PoliciesRoot, unknown, UnknownAction>>();

/** `const remove = usePolicyAction(deletePolicy)`, then `remove()`. */
export const usePolicyAction = <Parameters extends unknown[], Result>(
  action: (KIV: Kiv, ...parameters: Parameters) => PolicyAction<Result>,
) => useBoundAction<Parameters, PolicyAction<Result>, Result>(action, usePolicyDispatch());
