import type { ThunkAction, UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../core/envelope.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";

export interface CallInfo {
  memberid: Id;
  name: string;
  /** Empty for a call that is about no appointment. */
  resid: Id;
}

export interface VoipState {
  callInfo: CallInfo;
  /** The latest status of the call; null until the provider reports one. */
  callState: string | null;
  mute: boolean;
}

type VoipAction =
  { type: "CHANGE_CALL_STATE"; state: VoipState["callState"] } | { type: "TOGGLE_MUTE"; state: boolean };

export const changeCallState = (state: VoipState["callState"]): VoipAction => ({ type: "CHANGE_CALL_STATE", state });
export const setMute = (state: boolean): VoipAction => ({ type: "TOGGLE_MUTE", state });

export type VoipStore = PageStore<VoipState>;
export type Operation<Result = void> = ThunkAction<Result, VoipState, unknown, UnknownAction>;

export function createVoipStore(callInfo: CallInfo): VoipStore {
  const start: VoipState = { callInfo, callState: null, mute: false };
  return StoreFactory<VoipState>(start, (state = start, action) => {
    const known = action as VoipAction;
    if (known.type === "CHANGE_CALL_STATE") return { ...state, callState: known.state };
    return known.type === "TOGGLE_MUTE" ? { ...state, mute: known.state } : state;
  });
}

export const useVoip = useSelector.withTypes<VoipState>();
export const useVoipDispatch = useDispatch.withTypes<VoipStore["dispatch"]>();
