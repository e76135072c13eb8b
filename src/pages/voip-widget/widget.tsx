/*
 * Shows a call to a patient and starts it as soon as the widget is mounted. The status in the
 * store decides the text, the timer and the buttons; the buttons dispatch thunks that change this
 * status, or close the widget. A null status is shown as "started", and a status without a text of
 * its own leaves only the button to close.
 */
import { useEffect, useState } from "react";
import { UiButton, UiIcon, useKiv } from "../../kit/index.ts";
import { phraseKeys, t } from "../../phrases/translator.ts";
import { FadeTransition, LoaderEllipsis, SvgSpinner } from "../../shell/components/index.ts";
import { millisToMinutesAndSeconds } from "../../utilities/clock.ts";
import { closeWidget, hangUpCall, restartCall, startCall, toggleMute } from "./calling.ts";
import { useVoip, useVoipDispatch } from "./store.ts";
import "./widget.css";

/**
 * The keys also define which statuses the widget knows. Some come from the app instead of the
 * provider: "failed", "unanswered" and "timeout".
 */
const texts = phraseKeys({
  started: "KIV Voip Widget Loading",
  ringing: "KIV Voip Widget Call Ringing",
  answered: "KIV Voip Widget Call Answered",
  completed: "KIV Voip Widget Call Completed",
  failed: "KIV Voip Widget Call Error",
  unanswered: "KIV Voip Widget Call Unanswered",
  rejected: "KIV Voip Widget Call Rejected",
  busy: "KIV Voip Widget Call Busy",
  timeout: "KIV Voip Widget Call Timeout",
} as const);

type KnownState = keyof typeof texts;
/**
 * In these states the call can be muted or hung up. Known states other than these and "started"
 * count as over.
 */
const UNDER_WAY: KnownState[] = ["ringing", "answered"];

/** The time since the call was answered; it stays when the call is over. */
function useCallTime(state: string): number {
  const [elapsed, setElapsed] = useState(0);
  useEffect(() => {
    // Leaving "answered" has already cancelled the frame, so returning before the reset keeps the
    // last time on display.
    if (state === "completed") return;
    setElapsed(0);
    if (state !== "answered") return;
    // The time is measured from the start and not added up frame by frame. If a hidden tab gets no
    // frames for 5 seconds, the next frame still shows the full time.
    const start = Date.now();
    let frame = 0;
    const refresh = () => {
      setElapsed(Date.now() - start);
      frame = requestAnimationFrame(refresh);
    };
    refresh();
    return () => cancelAnimationFrame(frame);
  }, [state]);
  return elapsed;
}

export function CallWidget({ isCompact }: { isCompact: boolean }) {
  const KIV = useKiv();
  const dispatch = useVoipDispatch();
  const { callState, callInfo, mute } = useVoip((state) => state);
  const state = callState ?? "started";
  // The status can be any string. `Object.hasOwn` rejects inherited names such as "toString",
  // which the `in` operator would accept.
  const known = Object.hasOwn(texts, state) ? (state as KnownState) : undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: one call for each widget
  useEffect(() => void dispatch(startCall(KIV)), []);
  // The next patient can be called although nobody has closed what tells of the last call.
  const isOver = known !== undefined && known !== "started" && !UNDER_WAY.includes(known);
  // Passes true while the call is "ringing", false once it is "busy", and true again when a
  // restart sets the status back to null.
  useEffect(() => KIV.setGlobalVoipObjectActive(!isOver), [KIV, isOver]);

  return (
    <FadeTransition in>
      {/* Within reach also beside an open window, such as that of a note. */}
      <div className={`qv-call ${isCompact ? "qv-call--compact" : ""}`} data-react-aria-top-layer="true">
        <div className={`qv-call__text qv-call__text--${state}`} role="status">
          {state === "started" ? <SvgSpinner size="xsmall" /> : <UiIcon name="PhoneSolid" size="medium" />}
          <span>
            {/* The other texts name the patient, who may not be the page's any more. */}
            {known && !UNDER_WAY.includes(known) && `${callInfo.name}: `}
            {known && t(texts[known], [callInfo.name])}
            {state === "ringing" && <LoaderEllipsis />}
          </span>
        </div>
        {(state === "answered" || state === "completed") && <CallTimer state={state} />}
        <Controls state={known} mute={mute} />
      </div>
    </FadeTransition>
  );
}

/**
 * Has to stay mounted from "answered" to "completed", because the elapsed time lives in its state.
 * Mounted afresh at "completed", it would show zero.
 */
function CallTimer({ state }: { state: string }) {
  const elapsed = useCallTime(state);
  return <span className={`qv-call__time qv-call__time--${state}`}>{millisToMinutesAndSeconds(elapsed)}</span>;
}

function Controls({ state, mute }: { state?: KnownState; mute: boolean }) {
  const KIV = useKiv();
  const dispatch = useVoipDispatch();
  // The user is not stuck without buttons: the timer in `startCall` ends this state with
  // "timeout".
  if (state === "started") return null;
  // `state` is undefined for a status without a text, which falls through to the last block.
  if (state && UNDER_WAY.includes(state)) {
    return (
      <div className="qv-call__controls">
        <button type="button" className="qv-call__mute" aria-pressed={mute} onClick={() => dispatch(toggleMute(KIV))}>
          <UiIcon name={mute ? "MicrophoneSlashSolid" : "MicrophoneSolid"} size="medium" />
          {t("KIV Voip Widget Call Mute")}
        </button>
        <UiButton size="small" danger icon="PhoneSlashSolid" onClick={() => dispatch(hangUpCall(KIV))}>
          {t("KIV Voip Widget Hang Up")}
        </UiButton>
      </div>
    );
  }
  // The key mounts the buttons anew for each state, so they fade in again. Calling again is
  // offered only after a known state.
  return (
    <FadeTransition key={state} in className="qv-call__controls">
      {state && (
        <UiButton size="small" icon="PhoneSolid" onClick={() => void dispatch(restartCall(KIV))}>
          {t("KIV Voip Widget Call Now: again")}
        </UiButton>
      )}
      <UiButton size="small" type="light" icon="XmarkSolid" onClick={() => closeWidget(KIV)}>
        {t("KIV Voip Widget Close")}
      </UiButton>
    </FadeTransition>
  );
}
