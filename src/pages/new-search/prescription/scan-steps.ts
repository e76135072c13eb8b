import { declareTranslationKeys } from "../../../translations/translator.ts";
import { normalizeCode } from "../../../utilities/text.ts";

/** The length of a prescription's code. It is printed as one barcode, or as two that belong together. */
const FULL_CODE_LENGTH = 15;

export type ScanStepName = "NRE_SINGLE_CODE" | "NRE_DOUBLE_CODE" | "ID_NUMBER";

interface ScanStep {
  title: string;
  subTitle: string;
  inputPlaceHolder: string;
  proceedButtonLabel: string;
  minLength: number;
  maxLength: number;
}

export const SCAN_STEPS: Record<ScanStepName, ScanStep> = declareTranslationKeys({
  NRE_SINGLE_CODE: {
    title: "KIV Prescription Code",
    subTitle: "KIV Scan Prescription Single Code",
    inputPlaceHolder: "KIV Prescription Code",
    proceedButtonLabel: "KIV Scan Confirm Prescription Code",
    minLength: 5,
    maxLength: FULL_CODE_LENGTH,
  },
  NRE_DOUBLE_CODE: {
    title: "KIV Prescription Double Code",
    subTitle: "KIV Scan Prescription Double Code",
    inputPlaceHolder: "KIV Prescription Code",
    proceedButtonLabel: "KIV Scan Confirm Prescription Code",
    minLength: 5,
    maxLength: FULL_CODE_LENGTH,
  },
  ID_NUMBER: {
    title: "Idnumber_it",
    subTitle: "KIV Scan Idnumber",
    inputPlaceHolder: "Idnumber_it",
    proceedButtonLabel: "KIV Scan Confirm IdNumber",
    minLength: 16,
    maxLength: 16,
  },
});

export interface ScanState {
  step: ScanStepName;
  first: string;
  second: string;
  idnumber: string;
  /** The current text of the step's input. */
  input: string;
  /** True if the camera has read a code that the user has not confirmed yet. */
  isDetected: boolean;
  /** True if the user has typed the text. The camera must not replace it. */
  isTyped: boolean;
}

export const INITIAL_SCAN_STATE: ScanState = {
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

export function canConfirmInput({ step, first, input }: ScanState): boolean {
  if (step === "NRE_DOUBLE_CODE") return first.length + input.length === FULL_CODE_LENGTH;
  const { minLength, maxLength } = SCAN_STEPS[step];
  return input.length >= minLength && input.length <= maxLength;
}

export const getPrescriptionCode = ({ first, second }: ScanState): string => first + second;

const fields = { NRE_SINGLE_CODE: "first", NRE_DOUBLE_CODE: "second", ID_NUMBER: "idnumber" } as const;

/** Returns the state at another step, with the text that was entered there. */
const getStateAtStep = (state: ScanState, step: ScanStepName): ScanState => ({
  ...state,
  step,
  input: state[fields[step]],
  isDetected: false,
  isTyped: false,
});

function getConfirmedState(state: ScanState): ScanState {
  const { step, input } = state;
  const nextState = { ...state, [fields[step]]: input, isDetected: false };
  if (step === "ID_NUMBER") return nextState;
  if (step === "NRE_SINGLE_CODE" && input.length < FULL_CODE_LENGTH)
    return getStateAtStep(nextState, "NRE_DOUBLE_CODE");
  // Clears the second part of an earlier code, because a complete code has none.
  return getStateAtStep(step === "NRE_SINGLE_CODE" ? { ...nextState, second: "" } : nextState, "ID_NUMBER");
}

export function scanReducer(state: ScanState, event: ScanEvent): ScanState {
  const { step, first, second } = state;
  switch (event.type) {
    case "typed":
      return {
        ...state,
        input: normalizeCode(event.text),
        isDetected: state.isDetected && event.text !== "",
        isTyped: !!event.text,
      };
    case "detected":
      // Ignores a scanned code if the user has typed a text. Also ignores the barcode of the previous step, which is
      // still in front of the camera.
      if (state.isTyped || (step !== "NRE_SINGLE_CODE" && [first, second].includes(event.code))) return state;
      return { ...state, input: event.code, isDetected: true };
    case "confirm":
      return canConfirmInput(state) ? getConfirmedState(state) : state;
    case "back":
      return getStateAtStep(state, step === "ID_NUMBER" && second ? "NRE_DOUBLE_CODE" : "NRE_SINGLE_CODE");
    case "retry":
      return getStateAtStep({ ...state, [fields[step]]: "" }, step);
  }
}
