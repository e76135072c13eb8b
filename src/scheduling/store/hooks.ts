/*
 * Gives components typed access to the Redux store and turns thunk creators into plain callbacks.
 * A bound callback puts the application object before its own arguments, dispatches the resulting
 * thunk and hands back what the dispatch returns.
 */
import type { ThunkAction, UnknownAction } from "@reduxjs/toolkit";
import { useMemo } from "react";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import type { PageStore } from "../../core/page/store-factory.ts";
import { useKiv } from "../../kit/kiv-context.ts";
import type { AvailabilitiesState } from "./state.ts";

export type AvailabilitiesStore = PageStore<AvailabilitiesState>;
/**
 * `Result` is what dispatching the thunk returns, so a caller can await a
 * `StoreThunk<Promise<void>>`.
 */
export type StoreThunk<Result = void> = ThunkAction<Result, AvailabilitiesState, unknown, UnknownAction>;
export type StoreDispatch = AvailabilitiesStore["dispatch"];

export const useAvailabilities = useSelector.withTypes<AvailabilitiesState>();
export const useAvailabilitiesDispatch = useDispatch.withTypes<StoreDispatch>();

/** Binds an action to the application object and a store. The returned function takes the remaining parameters. */
export function useBoundAction<Parameters extends unknown[], Action, Result>(
  action: (KIV: Kiv, ...parameters: Parameters) => Action,
  dispatch: (action: Action) => Result,
): (...parameters: Parameters) => Result {
  const KIV = useKiv();
  // The callback keeps its identity between renders while these three values stay the same. An
  // `action` written inline in a component is new on each render and so defeats this.
  return useMemo(
    () =>
      (...parameters) =>
        dispatch(action(KIV, ...parameters)),
    [KIV, dispatch, action],
  );
}

/** Example: `const select = useStoreAction(selectAvailability)`, then `select(id)`. */
export const useStoreAction = <Parameters extends unknown[], Result>(
  action: (KIV: Kiv, ...parameters: Parameters) => StoreThunk<Result>,
) => useBoundAction<Parameters, StoreThunk<Result>, Result>(action, useAvailabilitiesDispatch());
