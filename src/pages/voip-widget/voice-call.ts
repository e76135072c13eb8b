import { log } from "../../core/environment.ts";
import type { Kiv } from "../../core/kiv.ts";
import { Region } from "../../framework/index.ts";
import { type CallInfo, changeCallState, setMute, type VoipThunk } from "./store.ts";
import { createVoiceSession, fetchCallToken, type VoiceCall, type VoiceConversation } from "./voice-client.ts";

export const widgetRegion = new Region("#qv-voip-widget-region");

/** A call that does not ring within this time is given up. */
const CALL_SETUP_TIMEOUT_MS = 45_000;

/** The latest attempt to call. Reports of earlier attempts are ignored, because their clients continue to send some. */
let latestCallAttempt: symbol | undefined;

const getCurrentCall = (KIV: Kiv) => KIV.VoipWidget?.call as VoiceCall | undefined;
const getCurrentConversation = (KIV: Kiv) => KIV.VoipWidget?.conversation as VoiceConversation | undefined;

const createCallRequest = (KIV: Kiv, { memberid, resid }: CallInfo): string =>
  JSON.stringify({ memberid, client_ref: `${KIV.getDbName()}${resid === "" ? "" : `#${resid}`}` });

export const startCall =
  (KIV: Kiv): VoipThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const attempt = Symbol("call");
    latestCallAttempt = attempt;
    const isLatest = () => latestCallAttempt === attempt;
    const timer = setTimeout(() => {
      // Gives up the call in these two states, because the widget has no buttons then, and no other patient can be
      // called while it is shown.
      if (isLatest() && [null, "started"].includes(getState().callState)) endAttempt("timeout");
    }, CALL_SETUP_TIMEOUT_MS);
    const endAttempt = (state: string) => {
      clearTimeout(timer);
      if (!isLatest()) return;
      latestCallAttempt = undefined;
      dispatch(changeCallState(state));
    };
    try {
      const session = await createVoiceSession(KIV, await fetchCallToken(KIV));
      if (!isLatest()) return;
      session.onJoined((joinedConversation, call) => {
        if (!isLatest() || !KIV.VoipWidget) return;
        Object.assign(KIV.VoipWidget, { call, conversation: joinedConversation });
        joinedConversation.self.setMuted(getState().mute);
      });
      session.onStatus((call) => {
        if (!isLatest() || !KIV.VoipWidget) {
          // Ends the call of an attempt that was given up, because the widget has no button for this call any more.
          if (call.status === "ringing") call.reject();
          else if (call.status === "answered") call.hangUp();
          return;
        }
        KIV.VoipWidget.call = call;
        if (call.status !== getState().callState) dispatch(changeCallState(call.status));
      });
      await session.requestCall(createCallRequest(KIV, getState().callInfo));
    } catch (failure) {
      log(KIV, failure);
      endAttempt("failed");
    }
  };

export const hangUpCall =
  (KIV: Kiv): VoipThunk =>
  (dispatch, getState) => {
    const { callState } = getState();
    if (callState === "answered") getCurrentCall(KIV)?.hangUp();
    if (callState !== "ringing") return;
    dispatch(changeCallState("unanswered"));
    // Ignores further reports, because the provider would report the call as rejected.
    latestCallAttempt = undefined;
    getCurrentCall(KIV)?.reject();
  };

export const toggleMute =
  (KIV: Kiv): VoipThunk =>
  (dispatch, getState) => {
    const mute = !getState().mute;
    dispatch(setMute(mute));
    getCurrentConversation(KIV)?.self.setMuted(mute);
  };

export const restartCall =
  (KIV: Kiv): VoipThunk<Promise<void>> =>
  (dispatch) => {
    if (KIV.VoipWidget) Object.assign(KIV.VoipWidget, { call: undefined, conversation: undefined });
    dispatch(changeCallState(null));
    return dispatch(startCall(KIV));
  };

export function closeWidget(KIV: Kiv): void {
  latestCallAttempt = undefined;
  KIV.destroyGlobalVoipObject();
  widgetRegion.reset();
}

/**
 * Ends the call and closes the widget. Call this when the session ends, otherwise the next user could hear the patient.
 */
export function endCallAndCloseWidget(KIV: Kiv): void {
  const call = getCurrentCall(KIV);
  if (call?.status === "answered") call.hangUp();
  else call?.reject();
  closeWidget(KIV);
}
