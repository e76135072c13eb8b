import { log } from "../../core/environment.ts";
import type { Kiv } from "../../core/kiv.ts";
import { Region } from "../../screen/index.ts";
import { openVoiceSession, requestCallToken, type VoiceCall, type VoiceConversation } from "./client.ts";
import { type CallInfo, changeCallState, type Operation, setMute } from "./store.ts";

export const place = new Region("#qv-voip-widget-region");

/** A provider that reports nothing for so long will not call any more. */
const PATIENCE = 45_000;

/** Earlier clients go on reporting; only the latest one counts. */
let latest: symbol | undefined;

const currentCall = (KIV: Kiv) => KIV.VoipWidget?.call as VoiceCall | undefined;
const conversation = (KIV: Kiv) => KIV.VoipWidget?.conversation as VoiceConversation | undefined;

const callRequest = (KIV: Kiv, { memberid, resid }: CallInfo): string =>
  JSON.stringify({ memberid, client_ref: `${KIV.getDbName()}${resid === "" ? "" : `#${resid}`}` });

export const startCall =
  (KIV: Kiv): Operation<Promise<void>> =>
  async (dispatch, getState) => {
    const attempt = Symbol("call");
    latest = attempt;
    const isLatest = () => latest === attempt;
    const timer = setTimeout(() => {
      // Neither state has a button yet, and patients cannot be called while a widget stands there.
      if (isLatest() && [null, "started"].includes(getState().callState)) endAttempt("timeout");
    }, PATIENCE);
    const endAttempt = (state: string) => {
      clearTimeout(timer);
      if (!isLatest()) return;
      latest = undefined;
      dispatch(changeCallState(state));
    };
    try {
      const session = await openVoiceSession(KIV, await requestCallToken(KIV));
      if (!isLatest()) return;
      session.onJoined((joined, call) => {
        if (!isLatest() || !KIV.VoipWidget) return;
        Object.assign(KIV.VoipWidget, { call, conversation: joined });
        joined.self.setMuted(getState().mute);
      });
      session.onStatus((call) => {
        if (!isLatest() || !KIV.VoipWidget) {
          // Nobody could hang up a call that comes about after all.
          if (call.status === "ringing") call.reject();
          else if (call.status === "answered") call.hangUp();
          return;
        }
        KIV.VoipWidget.call = call;
        if (call.status !== getState().callState) dispatch(changeCallState(call.status));
      });
      await session.requestCall(callRequest(KIV, getState().callInfo));
    } catch (failure) {
      log(KIV, failure);
      endAttempt("failed");
    }
  };

export const hangUpCall =
  (KIV: Kiv): Operation =>
  (dispatch, getState) => {
    const { callState } = getState();
    if (callState === "answered") currentCall(KIV)?.hangUp();
    if (callState !== "ringing") return;
    dispatch(changeCallState("unanswered"));
    // The provider reports it as declined.
    latest = undefined;
    currentCall(KIV)?.reject();
  };

export const toggleMute =
  (KIV: Kiv): Operation =>
  (dispatch, getState) => {
    const mute = !getState().mute;
    dispatch(setMute(mute));
    conversation(KIV)?.self.setMuted(mute);
  };

export const restartCall =
  (KIV: Kiv): Operation<Promise<void>> =>
  (dispatch) => {
    if (KIV.VoipWidget) Object.assign(KIV.VoipWidget, { call: undefined, conversation: undefined });
    dispatch(changeCallState(null));
    return dispatch(startCall(KIV));
  };

export function closeWidget(KIV: Kiv): void {
  latest = undefined;
  KIV.destroyGlobalVoipObject();
  place.reset();
}

/** Nobody may overhear or see the patient once the session is over. */
export function endCall(KIV: Kiv): void {
  const call = currentCall(KIV);
  if (call?.status === "answered") call.hangUp();
  else call?.reject();
  closeWidget(KIV);
}
