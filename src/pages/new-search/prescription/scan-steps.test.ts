/*
 * Replays short lists of events through scanReducer, starting from INITIAL_SCAN_STATE, and checks
 * where they lead. The first table asks canConfirmInput about the resulting state, the second
 * compares the state itself. The states are computed while the tables are built, so an exception
 * in the reducer stops the file from loading instead of failing one row.
 */
import { expect, it } from "vitest";
import { canConfirmInput, INITIAL_SCAN_STATE, type ScanEvent, type ScanState, scanReducer } from "./scan-steps.ts";

/**
 * Typed text passes through normalizeCode and, unless empty, sets isTyped, which makes the reducer
 * ignore later detected events.
 */
const createTypedEvent = (text: string): ScanEvent => ({ type: "typed", text });
const createDetectedEvent = (code: string): ScanEvent => ({ type: "detected", code });
const [confirm, back, retry]: ScanEvent[] = [{ type: "confirm" }, { type: "back" }, { type: "retry" }];
/**
 * Skips undefined because, under strict index checks, the destructured events may have that type.
 * Such an entry leaves the state as it was.
 */
const getStateAfter = (...events: (ScanEvent | undefined)[]): ScanState =>
  events.reduce<ScanState>((state, event) => (event ? scanReducer(state, event) : state), INITIAL_SCAN_STATE);

/**
 * Has 15 characters, the full length, and splits into 050A0 and 0123456789 (5 + 10), the two parts
 * used below.
 */
const completeCode = "050A00123456789";
const idnumber = "RNLNNA84D52L781X";

// The second part is judged by the sum of both lengths: 5 + 9 = 14 is refused, while 5 + 10 and 14
// + 1 give 15 and pass. The row with a space has 16 raw characters, so it passes only if
// normalizeCode removes the space.
it.each<[string, ScanState, boolean]>([
  ["a code of 4 characters cannot be confirmed", getStateAfter(createTypedEvent("1234")), false],
  ["a code of 5 characters can be confirmed", getStateAfter(createTypedEvent("12345")), true],
  ["a complete code can be confirmed", getStateAfter(createTypedEvent(completeCode)), true],
  [
    "a complete code with a space and in small letters can be confirmed",
    getStateAfter(createTypedEvent("050a0 0123456789")),
    true,
  ],
  ["a code of 16 characters cannot be confirmed", getStateAfter(createTypedEvent(`${completeCode}0`)), false],
  [
    "the second part of a code cannot be confirmed if it is too short",
    getStateAfter(createTypedEvent("050A0"), confirm, createTypedEvent("012345678")),
    false,
  ],
  [
    "the second part of a code can be confirmed if it completes the code",
    getStateAfter(createTypedEvent("050A0"), confirm, createTypedEvent("0123456789")),
    true,
  ],
  [
    "the second part of a code can be confirmed if it is only the missing last character",
    getStateAfter(createTypedEvent(completeCode.slice(0, 14)), confirm, createTypedEvent("9")),
    true,
  ],
  [
    "an identity number without its first character cannot be confirmed",
    getStateAfter(createTypedEvent(completeCode), confirm, createTypedEvent(idnumber.slice(1))),
    false,
  ],
  [
    "a complete identity number can be confirmed",
    getStateAfter(createTypedEvent(completeCode), confirm, createTypedEvent(idnumber)),
    true,
  ],
])("%s", (_, state, isComplete) => expect(canConfirmInput(state)).toBe(isComplete));

// toMatchObject compares just the fields that a row names. Going back from the identity number
// stops at the second part first, because second is filled, and both parts are kept. Confirming a
// complete code after that must empty second, or getPrescriptionCode would join 15 + 10 = 25
// characters.
it.each<[string, ScanState, Partial<ScanState>]>([
  [
    "asks for the identity number after a complete code",
    getStateAfter(createDetectedEvent(completeCode), confirm),
    { step: "ID_NUMBER", input: "" },
  ],
  [
    "asks for the second part of an incomplete code",
    getStateAfter(createDetectedEvent("050A0"), confirm),
    { step: "NRE_DOUBLE_CODE", first: "050A0", input: "" },
  ],
  [
    "goes back to the first part of the code",
    getStateAfter(createDetectedEvent("050A0"), confirm, createDetectedEvent("0123456789"), confirm, back, back),
    { step: "NRE_SINGLE_CODE", input: "050A0", second: "0123456789" },
  ],
  [
    "clears the second part if the first one is a complete code",
    getStateAfter(
      createDetectedEvent("050A0"),
      confirm,
      createDetectedEvent("0123456789"),
      confirm,
      back,
      back,
      retry,
      createDetectedEvent(completeCode),
      confirm,
    ),
    { step: "ID_NUMBER", first: completeCode, second: "" },
  ],
  [
    "ignores the prescription's barcode in the step for the identity number",
    getStateAfter(createDetectedEvent(completeCode), confirm, createDetectedEvent(completeCode)),
    { step: "ID_NUMBER", input: "", isDetected: false },
  ],
  [
    "does not replace a typed text with a scanned code",
    getStateAfter(createTypedEvent("050"), createDetectedEvent("X1")),
    { input: "050", isDetected: false },
  ],
  [
    "scans again after the user has deleted the code",
    getStateAfter(createDetectedEvent(completeCode), createTypedEvent("")),
    { input: "", isDetected: false },
  ],
  [
    "scans again after a retry",
    getStateAfter(createDetectedEvent(completeCode), retry),
    { input: "", isDetected: false, step: "NRE_SINGLE_CODE" },
  ],
])("%s", (_, state, expected) => expect(state).toMatchObject(expected));
