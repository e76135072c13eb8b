import { phraseKeys } from "../../../phrases/translator.ts";
import { plainCode } from "../../../utilities/text.ts";

/** A prescription's code is printed as one barcode, or as two that follow each other. */
const CODE_LENGTH = 15;

export type ScanType = "NRE_SINGLE_CODE" | "NRE_DOUBLE_CODE" | "ID_NUMBER";

interface ScanStep {
  title: string;
  subTitle: string;
  inputPlaceHolder: string;
  proceedButtonLabel: string;
  minLength: number;
  maxLength: number;
}

export const scanSteps: Record<ScanType, ScanStep> = phraseKeys({
  NRE_SINGLE_CODE: {
    title: "KIV Prescription Code",
    subTitle: "KIV Scan Prescription Single Code",
    inputPlaceHolder: "KIV Prescription Code",
    proceedButtonLabel: "KIV Scan Confirm Prescription Code",
    minLength: 5,
    maxLength: CODE_LENGTH,
  },
  NRE_DOUBLE_CODE: {
    title: "KIV Prescription Double Code",
    subTitle: "KIV Scan Prescription Double Code",
    inputPlaceHolder: "KIV Prescription Code",
    proceedButtonLabel: "KIV Scan Confirm Prescription Code",
    minLength: 5,
    maxLength: CODE_LENGTH,
  },
  ID_NUMBER: {
    title: "Idnumber",
    subTitle: "KIV Scan Idnumber",
    inputPlaceHolder: "Idnumber",
    proceedButtonLabel: "KIV Scan Confirm IdNumber",
    minLength: 16,
    maxLength: 16,
  },
});

export interface ScanState {
  step: ScanType;
  first: string;
  second: string;
  idnumber: string;
  /** What stands in the field of the step. */
  input: string;
  /** The camera has read a code, which waits to be confirmed. */
  isDetected: boolean;
  /** Typed by hand: the camera must not write over it. */
  isTyped: boolean;
}

export const noScan: ScanState = {
  step: "NRE_SINGLE_CODE",
  first: "",
  second: "",
  idnumber: "",
  input: "",
  isDetected: false,
  isTyped: false,
};

export type ScanEvent =
  { type: "typed"; text: string } | { type: "detected"; code: string } | { type: "confirm" | "back" | "retry" };

/** The field may be confirmed. */
export function isCodeComplete({ step, first, input }: ScanState): boolean {
  if (step === "NRE_DOUBLE_CODE") return first.length + input.length === CODE_LENGTH;
  const { minLength, maxLength } = scanSteps[step];
  return input.length >= minLength && input.length <= maxLength;
}

export const codeOf = ({ first, second }: ScanState): string => first + second;

const fields = { NRE_SINGLE_CODE: "first", NRE_DOUBLE_CODE: "second", ID_NUMBER: "idnumber" } as const;

/** Another step, with what has been entered there before. */
const at = (state: ScanState, step: ScanType): ScanState => ({
  ...state,
  step,
  input: state[fields[step]],
  isDetected: false,
  isTyped: false,
});

function confirm(state: ScanState): ScanState {
  const { step, input } = state;
  const kept = { ...state, [fields[step]]: input, isDetected: false };
  if (step === "ID_NUMBER") return kept;
  if (step === "NRE_SINGLE_CODE" && input.length < CODE_LENGTH) return at(kept, "NRE_DOUBLE_CODE");
  // A whole code leaves no room for a second part that was read before.
  return at(step === "NRE_SINGLE_CODE" ? { ...kept, second: "" } : kept, "ID_NUMBER");
}

export function scanReducer(state: ScanState, event: ScanEvent): ScanState {
  const { step, first, second } = state;
  switch (event.type) {
    case "typed":
      return {
        ...state,
        input: plainCode(event.text),
        isDetected: state.isDetected && event.text !== "",
        isTyped: !!event.text,
      };
    case "detected":
      // The camera still looks at the barcode of the step before.
      if (state.isTyped || (step !== "NRE_SINGLE_CODE" && [first, second].includes(event.code))) return state;
      return { ...state, input: event.code, isDetected: true };
    case "confirm":
      return isCodeComplete(state) ? confirm(state) : state;
    case "back":
      return at(state, step === "ID_NUMBER" && second ? "NRE_DOUBLE_CODE" : "NRE_SINGLE_CODE");
    case "retry":
      return at({ ...state, [fields[step]]: "" }, step);
  }
}
