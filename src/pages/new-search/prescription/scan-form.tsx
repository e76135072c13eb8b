/*
 * Opens a full-screen dialog in which a prescription's code and then an identity number are
 * scanned or typed. The input lives in the scanReducer state, fed by events from the camera, the
 * text field and the buttons. After the ID_NUMBER step is confirmed, verifyPrescription gets both
 * values; its answer either closes the dialog and starts the search or leaves a refusal on the
 * screen. Leaving by the back button meanwhile drops the answer, though the request itself runs
 * on.
 */
import { lazy, Suspense, useReducer, useRef, useState } from "react";
import { UiButton, UiDialog, UiIcon, UiNotice, UiSpinner, UiTextInput } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import type { PrescriptionFlow } from "../criteria/wizard.ts";
import { useSearch } from "../store/context.ts";
import { codeOf, isCodeComplete, noScan, type ScanEvent, scanReducer, scanSteps } from "./scan-steps.ts";
import { startPrescriptionSearch, verifyPrescription } from "./verification.ts";

/** The decoder is large, and few need it. */
const PrescriptionScanner = lazy(async () => ({ default: (await import("./scanner.tsx")).PrescriptionScanner }));

interface PrescriptionScanFormProps {
  /** The person is typing the codes: scanning is only a link beside that. */
  prescriptionInputManual?: boolean;
  prescriptionFlow: PrescriptionFlow;
}

/**
 * ScanSteps exists only while the dialog is open: closing drops what was scanned, and the next
 * opening starts from noScan.
 */
export function PrescriptionScanForm({ prescriptionInputManual, prescriptionFlow }: PrescriptionScanFormProps) {
  const [isOpen, setOpen] = useState(false);
  const open = () => setOpen(true);
  const close = () => setOpen(false);
  return (
    <>
      {prescriptionInputManual ? (
        <button type="button" className="prescription-link" onClick={open}>
          {t("KIV Prescription Insert By Scan")}
        </button>
      ) : (
        <button type="button" className="prescription-camera" onClick={open}>
          <UiIcon name="CameraSolid" color="primary" size="xl" />
          {t("KIV Scan Open Dialog")}
        </button>
      )}
      <UiDialog open={isOpen} fullScreen closeButton={false} label={t("KIV Scan Open Dialog")} onClose={close}>
        {isOpen && <ScanSteps prescriptionFlow={prescriptionFlow} close={close} />}
      </UiDialog>
    </>
  );
}

/** Reads the prescription's code in one or two parts, then the identity number. */
function ScanSteps({ prescriptionFlow, close }: { prescriptionFlow: PrescriptionFlow; close: () => void }) {
  const search = useSearch();
  const [state, setState] = useReducer(scanReducer, noScan);
  const [refusal, setRefusal] = useState("");
  const [isWaiting, setWaiting] = useState(false);
  // A ref, so that verify finds the present value after its wait and not that of the render it
  // began in.
  const isGone = useRef(false);
  const step = scanSteps[state.step];

  // Clearing the refusal here ties it to the input it was about: the next event of whatever kind
  // removes it.
  const send = (event: ScanEvent) => {
    setRefusal("");
    setState(event);
  };
  // The mark makes a waiting verify return early, before it could start a search the person has
  // given up.
  const leave = () => {
    isGone.current = true;
    close();
  };

  const verify = async (code: string, idnumber: string) => {
    setWaiting(true);
    const answer = await verifyPrescription(search, code, idnumber);
    if (isGone.current || search.isClosed) return;
    setWaiting(false);
    // Without services the dialog stays open and shows the refusal, and the person can try again.
    if (answer.services.length === 0) return setRefusal(answer.refusal);
    close();
    startPrescriptionSearch(search, answer, code, idnumber, prescriptionFlow);
  };

  const confirm = () => {
    // Guards the text field's keySubmit, which does not pass through the button's disabled state.
    if (isWaiting || !isCodeComplete(state)) return;
    send({ type: "confirm" });
    // Still the state of this render, since the event just sent takes effect in a later one. At
    // ID_NUMBER, input is therefore the number just confirmed.
    if (state.step === "ID_NUMBER") void verify(codeOf(state), state.input);
  };

  // Back acts by situation: at NRE_SINGLE_CODE, or while waiting, it leaves; at another step it
  // sends a back event. Retry does nothing while waiting.
  return (
    <div className="scan-steps">
      <button
        type="button"
        className="scan-steps__back"
        onClick={() => (isWaiting || state.step === "NRE_SINGLE_CODE" ? leave() : send({ type: "back" }))}
      >
        <UiIcon name="ArrowLeftLight" color="primary" />
        {t("KIV Scan Back Button")}
      </button>
      <h2 className="scan-steps__title">{t(step.title)}</h2>
      <p className="scan-steps__text">{t(step.subTitle)}</p>
      <Suspense fallback={<UiSpinner />}>
        <PrescriptionScanner
          isCodeDetected={state.isDetected || isWaiting}
          onDetected={(code) => send({ type: "detected", code })}
        />
      </Suspense>
      <UiTextInput
        icon={state.step === "ID_NUMBER" ? "IdCardLight" : "FilePrescriptionLight"}
        placeholder={t(step.inputPlaceHolder)}
        value={state.input}
        onChange={(text) => send({ type: "typed", text })}
        keySubmit={confirm}
        disabled={isWaiting}
        e2eid="scan-code"
      />
      {refusal && (
        <div role="alert">
          <UiNotice type="danger">
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned where it is inserted */}
            <span dangerouslySetInnerHTML={safeMarkup(refusal)} />
          </UiNotice>
        </div>
      )}
      <UiButton
        width="100%"
        loading={isWaiting}
        disabled={!isCodeComplete(state)}
        onClick={confirm}
        e2eid="scan-confirm"
      >
        {t(step.proceedButtonLabel)}
      </UiButton>
      <button type="button" className="prescription-link" onClick={() => !isWaiting && send({ type: "retry" })}>
        {t("KIV Scan Retry")}
      </button>
    </div>
  );
}
