/*
 * Shows a phone call as a small widget with status text, timer and buttons, and starts the call
 * when it is mounted. Everything visible follows from `callState` in the store: the buttons
 * dispatch actions, and the changed state renders the widget again. A state falls into one of
 * three groups, which decide the buttons: starting, ongoing or ended.
 */
import { faMicrophone, faMicrophoneSlash, faPhoneSlash } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useState } from "react";
import { UiButton, UiIcon, useKiv } from "../../kit/index.ts";
import { FadeTransition, LoaderEllipsis, SvgSpinner } from "../../shell/components/index.ts";
import { declareTranslationKeys, t } from "../../translations/translator.ts";
import { millisToMinutesAndSeconds } from "../../utilities/clock.ts";
import { useVoipDispatch, useVoipState } from "./store.ts";
import { closeWidget, hangUpCall, restartCall, startCall, toggleMute } from "./voice-call.ts";
import "./widget.css";

/**
 * These keys also define which states the widget knows. A new state needs an entry here, otherwise
 * it has no text and no button for calling again.
 */
const STATE_TEXT_KEYS = declareTranslationKeys({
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

type KnownCallState = keyof typeof STATE_TEXT_KEYS;
/**
 * Known states other than these and "started" count as ended.
 */
const ONGOING_CALL_STATES: KnownCallState[] = ["ringing", "answered"];

/**
 * Adds the patient's name to all texts except those of ongoing calls, which already contain it. The page may show
 * another patient by now.
 */
function getStateText(state: KnownCallState, patientName: string): string {
  const text = t(STATE_TEXT_KEYS[state], [patientName]);
  return ONGOING_CALL_STATES.includes(state) ? text : `${patientName}: ${text}`;
}

/** Returns the milliseconds since the call was answered. The value stays after the call has ended. */
function useCallDuration(state: string): number {
  const [elapsed, setElapsed] = useState(0);
  useEffect(() => {
    // Returns before the reset below, so a call that ended after 65 seconds still shows its
    // duration. Any other change of state sets the time to 0.
    if (state === "completed") return;
    setElapsed(0);
    if (state !== "answered") return;
    // The time is always calculated from the start, not added up, so skipped frames in a
    // background tab do not make it wrong.
    const start = Date.now();
    let frame = 0;
    const updateElapsed = () => {
      setElapsed(Date.now() - start);
      frame = requestAnimationFrame(updateElapsed);
    };
    updateElapsed();
    // Stops the loop when the state changes or the widget is removed. Otherwise the time would run
    // on after the call.
    return () => cancelAnimationFrame(frame);
  }, [state]);
  return elapsed;
}

export function CallWidget({ isCompact }: { isCompact: boolean }) {
  const KIV = useKiv();
  const dispatch = useVoipDispatch();
  const { callState, callInfo, mute } = useVoipState((state) => state);
  const state = callState ?? "started";
  // `Object.hasOwn` ignores inherited names such as "toString". An unknown state becomes undefined
  // and is shown without text.
  const knownState = Object.hasOwn(STATE_TEXT_KEYS, state) ? (state as KnownCallState) : undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: starts only one call for each widget
  useEffect(() => void dispatch(startCall(KIV)), []);
  // Lets staff call the next patient as soon as the call has ended, without closing the widget first.
  const hasEnded = knownState !== undefined && knownState !== "started" && !ONGOING_CALL_STATES.includes(knownState);
  // An unknown state does not count as ended, so the call stays marked as active.
  useEffect(() => KIV.setGlobalVoipObjectActive(!hasEnded), [KIV, hasEnded]);

  return (
    <FadeTransition in>
      {/* `data-react-aria-top-layer` keeps the widget usable while a dialog is open, for example for a note. */}
      <div className={`qv-call ${isCompact ? "qv-call--compact" : ""}`} data-react-aria-top-layer="true">
        <div className={`qv-call__text qv-call__text--${state}`} role="status">
          {state === "started" ? <SvgSpinner size="xsmall" /> : <UiIcon name="PhoneSolid" size="medium" />}
          <span>
            <span>{knownState && getStateText(knownState, callInfo.name)}</span>
            {state === "ringing" && <LoaderEllipsis />}
          </span>
        </div>
        {(state === "answered" || state === "completed") && <CallTimer state={state} />}
        <CallControls state={knownState} mute={mute} />
      </div>
    </FadeTransition>
  );
}

/**
 * Must stay mounted from "answered" to "completed", because the duration is kept in its state. A
 * new timer that starts in "completed" would show 0.
 */
function CallTimer({ state }: { state: string }) {
  const elapsed = useCallDuration(state);
  return <span className={`qv-call__time qv-call__time--${state}`}>{millisToMinutesAndSeconds(elapsed)}</span>;
}

/**
 * An undefined `state` means an unknown one: the widget can then be closed, but calling again is
 * not offered.
 */
function CallControls({ state, mute }: { state?: KnownCallState; mute: boolean }) {
  const KIV = useKiv();
  const dispatch = useVoipDispatch();
  if (state === "started") return null;
  if (state && ONGOING_CALL_STATES.includes(state)) {
    return (
      <div className="qv-call__controls">
        <button type="button" className="qv-call__mute" aria-pressed={mute} onClick={() => dispatch(toggleMute(KIV))}>
          <UiIcon name={mute ? faMicrophoneSlash : faMicrophone} size="medium" />
          {t("KIV Voip Widget Call Mute")}
        </button>
        <UiButton size="small" danger icon={faPhoneSlash} onClick={() => dispatch(hangUpCall(KIV))}>
          {t("KIV Voip Widget Hang Up")}
        </UiButton>
      </div>
    );
  }
  // The key makes React mount the buttons anew for each end state, so the fade runs again, for
  // example when "busy" follows "failed".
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
