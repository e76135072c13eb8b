/*
 * Keeps what the call widget displays: who is called, the latest call status and whether the
 * microphone is muted. `createVoipStore` starts with no status and an open microphone, thunks
 * dispatch the two actions, and the reducer copies their value into a new state object.
 */
import type { ThunkAction, UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { Id } from "../../core/platform-data.ts";

export interface CallInfo {
  memberid: Id;
  name: string;
  /** Empty if the call is not about an appointment. */
  resid: Id;
}

export interface VoipState {
  callInfo: CallInfo;
  /**
   * Latest status of the call, from the provider or from the app itself (for example "timeout"). Null until the first
   * status.
   */
  callState: string | null;
  mute: boolean;
}

/**
 * In both actions `state` carries the value to store. TOGGLE_MUTE therefore does not flip anything
 * by itself: `toggleMute` works out the opposite value first.
 */
type VoipAction =
  { type: "CHANGE_CALL_STATE"; state: VoipState["callState"] } | { type: "TOGGLE_MUTE"; state: boolean };

export const changeCallState = (state: VoipState["callState"]): VoipAction => ({ type: "CHANGE_CALL_STATE", state });
export const setMute = (state: boolean): VoipAction => ({ type: "TOGGLE_MUTE", state });

export type VoipStore = PageStore<VoipState>;
export type VoipThunk<Result = void> = ThunkAction<Result, VoipState, unknown, UnknownAction>;

export function createVoipStore(callInfo: CallInfo): VoipStore {
  const initialState: VoipState = { callInfo, callState: null, mute: false };
  // An action of any other type, such as the one Redux sends at creation, gets the same state
  // object back.
  return StoreFactory<VoipState>(initialState, (state = initialState, action) => {
    const voipAction = action as VoipAction;
    if (voipAction.type === "CHANGE_CALL_STATE") return { ...state, callState: voipAction.state };
    return voipAction.type === "TOGGLE_MUTE" ? { ...state, mute: voipAction.state } : state;
  });
}

export const useVoipState = useSelector.withTypes<VoipState>();
export const useVoipDispatch = useDispatch.withTypes<VoipStore["dispatch"]>();
