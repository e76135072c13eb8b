/*
 * Offers scanning as a button or link and runs it in a full-screen dialog, step by step. Camera
 * results and typed text both reach scanReducer as events, and the state it returns decides the
 * texts, the input's value and whether the user can confirm. Confirming at the ID_NUMBER step
 * sends the code and number to be checked; a result with services closes the dialog and starts the
 * search, while one without leaves it open with an error message.
 */
import { faIdCard } from "@fortawesome/free-regular-svg-icons";
import { lazy, Suspense, useReducer, useRef, useState } from "react";
import { UiButton, UiDialog, UiIcon, UiNotice, UiSpinner, UiTextInput } from "../../../kit/index.ts";
import { sanitizeHtml } from "../../../kit/sanitize-html.ts";
import { t } from "../../../translations/translator.ts";
import type { PrescriptionFlow } from "../criteria/wizard-state.ts";
import { useSearch } from "../store/search-context.ts";
import {
  canConfirmInput,
  getPrescriptionCode,
  INITIAL_SCAN_STATE,
  SCAN_STEPS,
  type ScanEvent,
  scanReducer,
} from "./scan-steps.ts";
import { fetchPrescriptionDetails, startPrescriptionSearch } from "./start-prescription-search.ts";

/** Loads the barcode scanner on demand, because it is large and few users need it. */
const PrescriptionScanner = lazy(async () => ({
  default: (await import("./prescription-scanner.tsx")).PrescriptionScanner,
}));

interface PrescriptionScanFormProps {
  /** True while the user types the codes. Scanning is then only offered as a link. */
  prescriptionInputManual?: boolean;
  prescriptionFlow: PrescriptionFlow;
}

/**
 * Mounts ScanSteps only while the dialog is open, so each opening begins at INITIAL_SCAN_STATE and
 * closing also unmounts the scanner.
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

/**
 * Scans the prescription's code in one or two parts, then the identity number, and starts the search for the
 * prescription.
 */
function ScanSteps({ prescriptionFlow, close }: { prescriptionFlow: PrescriptionFlow; close: () => void }) {
  const search = useSearch();
  const [state, setState] = useReducer(scanReducer, INITIAL_SCAN_STATE);
  const [errorMessage, setErrorMessage] = useState("");
  const [isVerifying, setVerifying] = useState(false);
  // Set by cancelScan and read after the request, where a state value from the starting render
  // would be out of date.
  const isClosed = useRef(false);
  const step = SCAN_STEPS[state.step];

  // Clears the last error before passing the event on, so a message about a refused prescription
  // goes away as soon as the user types, scans, retries or steps back.
  const send = (event: ScanEvent) => {
    setErrorMessage("");
    setState(event);
  };
  // Marks the scan as closed first, so a request still running ends without starting a search.
  const cancelScan = () => {
    isClosed.current = true;
    close();
  };

  const verify = async (code: string, idnumber: string) => {
    setVerifying(true);
    const details = await fetchPrescriptionDetails(search, code, idnumber);
    if (isClosed.current || search.isClosed) return;
    setVerifying(false);
    // An empty list leaves nothing to search for: the dialog stays open so the user can correct
    // the entry.
    if (details.services.length === 0) return setErrorMessage(details.errorMessage);
    close();
    startPrescriptionSearch(search, details, code, idnumber, prescriptionFlow);
  };

  const confirm = () => {
    if (isVerifying || !canConfirmInput(state)) return;
    send({ type: "confirm" });
    // Sending the event does not change this render's state, so step and input here are still the
    // ones the user has just confirmed.
    if (state.step === "ID_NUMBER") void verify(getPrescriptionCode(state), state.input);
  };

  // The back button leaves the dialog at NRE_SINGLE_CODE or during a check, and otherwise sends a
  // back event. During a check the scanner is also told that a code is detected, which turns the
  // camera off.
  return (
    <div className="scan-steps">
      <button
        type="button"
        className="scan-steps__back"
        onClick={() => (isVerifying || state.step === "NRE_SINGLE_CODE" ? cancelScan() : send({ type: "back" }))}
      >
        <UiIcon name="ArrowLeftLight" color="primary" />
        {t("KIV Scan Back Button")}
      </button>
      <h2 className="scan-steps__title">{t(step.title)}</h2>
      <p className="scan-steps__text">{t(step.subTitle)}</p>
      <Suspense fallback={<UiSpinner />}>
        <PrescriptionScanner
          isCodeDetected={state.isDetected || isVerifying}
          onDetected={(code) => send({ type: "detected", code })}
        />
      </Suspense>
      <UiTextInput
        icon={state.step === "ID_NUMBER" ? faIdCard : "FilePrescriptionLight"}
        placeholder={t(step.inputPlaceHolder)}
        value={state.input}
        onChange={(text) => send({ type: "typed", text })}
        keySubmit={confirm}
        disabled={isVerifying}
        e2eid="scan-code"
      />
      {errorMessage && (
        <div role="alert">
          <UiNotice type="danger">
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
            <span dangerouslySetInnerHTML={sanitizeHtml(errorMessage)} />
          </UiNotice>
        </div>
      )}
      <UiButton
        width="100%"
        loading={isVerifying}
        disabled={!canConfirmInput(state)}
        onClick={confirm}
        e2eid="scan-confirm"
      >
        {t(step.proceedButtonLabel)}
      </UiButton>
      <button type="button" className="prescription-link" onClick={() => !isVerifying && send({ type: "retry" })}>
        {t("KIV Scan Retry")}
      </button>
    </div>
  );
}
