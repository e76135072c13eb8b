import { expect, it } from "vitest";
import { isCodeComplete, noScan, type ScanEvent, type ScanState, scanReducer } from "./scan-steps.ts";

const typed = (text: string): ScanEvent => ({ type: "typed", text });
const read = (code: string): ScanEvent => ({ type: "detected", code });
const [confirm, back, retry]: ScanEvent[] = [{ type: "confirm" }, { type: "back" }, { type: "retry" }];
const after = (...events: (ScanEvent | undefined)[]): ScanState =>
  events.reduce<ScanState>((state, event) => (event ? scanReducer(state, event) : state), noScan);

const whole = "050A00123456789";
const idnumber = "RNLNNA84D52L781X";

it.each<[string, ScanState, boolean]>([
  ["4 characters", after(typed("1234")), false],
  ["5 characters", after(typed("12345")), true],
  ["a whole code", after(typed(whole)), true],
  ["a whole code as it is printed, or typed in small letters", after(typed("050a0 0123456789")), true],
  ["16 characters", after(typed(`${whole}0`)), false],
  ["a second part that is too short", after(typed("050A0"), confirm, typed("012345678")), false],
  ["a second part that fits", after(typed("050A0"), confirm, typed("0123456789")), true],
  ["one missing character", after(typed(whole.slice(0, 14)), confirm, typed("9")), true],
  ["15 characters of an identity number", after(typed(whole), confirm, typed(idnumber.slice(1))), false],
  ["an identity number", after(typed(whole), confirm, typed(idnumber)), true],
])("knows whether %s can be confirmed", (_, state, isComplete) => expect(isCodeComplete(state)).toBe(isComplete));

it.each<[string, ScanState, Partial<ScanState>]>([
  ["asks for the number after a whole code", after(read(whole), confirm), { step: "ID_NUMBER", input: "" }],
  ["asks for a second part", after(read("050A0"), confirm), { step: "NRE_DOUBLE_CODE", first: "050A0", input: "" }],
  [
    "goes back through both parts",
    after(read("050A0"), confirm, read("0123456789"), confirm, back, back),
    { step: "NRE_SINGLE_CODE", input: "050A0", second: "0123456789" },
  ],
  [
    "forgets the second part when the first one is complete",
    after(read("050A0"), confirm, read("0123456789"), confirm, back, back, retry, read(whole), confirm),
    { step: "ID_NUMBER", first: whole, second: "" },
  ],
  [
    "does not take the prescription for the health card",
    after(read(whole), confirm, read(whole)),
    { step: "ID_NUMBER", input: "", isDetected: false },
  ],
  ["does not write over what is being typed", after(typed("050"), read("X1")), { input: "050", isDetected: false }],
  ["lets go of a code that is wiped out", after(read(whole), typed("")), { input: "", isDetected: false }],
  ["reads again", after(read(whole), retry), { input: "", isDetected: false, step: "NRE_SINGLE_CODE" }],
])("%s", (_, state, expected) => expect(state).toMatchObject(expected));
