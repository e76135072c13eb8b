import type { ThunkDispatch, UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../../core/kiv.ts";
import type { InsuranceCardsState, StateWithInsuranceCards } from "../../../records/insurance-cards-state.ts";
import { useBoundAction } from "../../../scheduling/store/hooks.ts";
import type { PolicyThunk } from "./actions.ts";

/**
 * Selects a value from the state of the insurance cards. This state is part of the booking's store, or of the dialog's
 * own store.
 */
export const usePoliciesState = <Value>(selectValue: (policies: InsuranceCardsState) => Value): Value =>
  useSelector((state: StateWithInsuranceCards) => selectValue(state.policies));

export const usePolicyDispatch =
  useDispatch.withTypes<ThunkDispatch<StateWithInsuranceCards, unknown, UnknownAction>>();

/** Returns a function that dispatches the action: `const remove = useBoundPolicyAction(deletePolicy)`. */
export const useBoundPolicyAction = <Parameters extends unknown[], Result>(
  action: (KIV: Kiv, ...parameters: Parameters) => PolicyThunk<Result>,
) => useBoundAction<Parameters, PolicyThunk<Result>, Result>(action, usePolicyDispatch());
