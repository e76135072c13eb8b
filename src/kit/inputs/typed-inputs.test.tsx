/*
 * Checks how typed, pasted and deleted text turns into the values that the inputs show and report.
 * The date formatter is called directly with a pattern, while the components are rendered and
 * driven with input, paste and blur events. Expectations read both the field's own value and the
 * arguments collected by mock callbacks. Time is faked, so the pause before a password is reported
 * passes only when a test calls `wait`.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NumericTextField } from "../classic-inputs/classic-inputs.tsx";
import { UiCodeInput } from "./code-input.tsx";
import { UiDateInput } from "./date-input.tsx";
import { UiPasswordRulesInput } from "./password-rules-input.tsx";
import { type DatePatternLetter, formatTypedDate } from "./typed-date.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
// Unmounts while the timers are still fake, so that timers cleared during unmounting belong to the
// same clock that created them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));
/**
 * Replaces the whole value in one input event, so `value` is the complete text after the edit and
 * not a single key.
 */
const type = (element: Element, value: string) => fireEvent.input(element, { target: { value } });

// "1" stays open because it could still become 10 to 19, while "13" is a complete day and gets its
// separator. In "492020", 49 is no day, so the 4 becomes "04" and the 9 becomes "09". Digits
// beyond the pattern are dropped, as in "20209".
test.each<[string, DatePatternLetter[], string]>([
  ["1", ["d", "m", "Y"], "1"],
  ["13", ["d", "m", "Y"], "13/"],
  ["13092020", ["d", "m", "Y"], "13/09/2020"],
  ["492020", ["d", "m", "Y"], "04/09/2020"],
  ["4-9-2020", ["d", "m", "Y"], "04/09/2020"],
  ["12312020", ["m", "d", "Y"], "12/31/2020"],
  ["20201231", ["Y", "m", "d"], "2020/12/31"],
  ["102020", ["m", "Y"], "10/2020"],
  ["20209", ["Y"], "2020"],
])("typing %o into a date field with the pattern %s shows %o", (typedText, pattern, expected) => {
  expect(formatTypedDate(typedText, pattern)).toBe(expected);
});

test("the separators of a date can be deleted, and a new value from the caller replaces the typed text", () => {
  const { rerender } = render(<UiDateInput />);
  const field = screen.getByRole<HTMLInputElement>("textbox");
  type(field, "13");
  expect(field.value).toBe("13/");
  // The field shows "13/" here, so this event stands for deleting the slash. Adding it again at
  // once would make it impossible to delete.
  type(field, "13");
  expect(field.value).toBe("13");
  rerender(<UiDateInput value="01/02/2003" />);
  expect(field.value).toBe("01/02/2003");
  type(field, "4-9-2020");
  expect(field.value).toBe("04/09/2020");
});

test("a code can be typed digit by digit, pasted as a whole, and corrected", () => {
  const onChange = vi.fn();
  const ref = { current: null as HTMLInputElement | null };
  render(<UiCodeInput ref={ref} length={4} onChange={onChange} />);
  const getDigitInput = (index: number) => screen.getAllByRole("textbox")[index] as HTMLElement;
  type(getDigitInput(0), "a");
  expect(onChange).not.toHaveBeenCalled();
  type(getDigitInput(0), "1");
  expect(document.activeElement).toBe(getDigitInput(1));
  // The pasted digits start at the second input: 2, 3 and 4 fill the remaining places after the 1,
  // the spaces are skipped, and the 5 exceeds the length of 4.
  fireEvent.paste(getDigitInput(1), { clipboardData: { getData: () => " 2 34 5" } });
  expect(onChange).toHaveBeenLastCalledWith("1234");
  expect(document.activeElement).not.toBe(getDigitInput(3));
  getDigitInput(2).focus();
  // Typing the same digit again also moves to the next input.
  getDigitInput(1).focus();
  type(getDigitInput(1), "2");
  expect(document.activeElement).toBe(getDigitInput(2));
  getDigitInput(2).focus();
  // Emptying the third input takes the 3 out of "1234". The focus stays there, so the correct
  // digit can be typed next.
  type(getDigitInput(2), "");
  expect(onChange).toHaveBeenLastCalledWith("124");
  expect([document.activeElement, ref.current?.value]).toEqual([getDigitInput(2), "124"]);
});

test("a password is reported after a pause, and resetRules is called when it is shortened or deleted", () => {
  const [onChange, resetRules, onEdit] = [vi.fn(), vi.fn(), vi.fn()];
  render(<UiPasswordRulesInput placeholder="New password" {...{ onChange, resetRules, onEdit }} />);
  const field = screen.getByLabelText("New password");
  const getCalls = () => [onChange.mock.calls.flat(), resetRules.mock.calls.length];
  type(field, "a");
  type(field, "ab");
  wait(1000);
  expect(getCalls()).toEqual([[], 0]);
  expect(onEdit).toHaveBeenCalledTimes(2);
  type(field, "abc");
  // The two waits add up to 998 ms, but "abcd" restarts the pause of 500 ms. One more millisecond
  // completes it, and "abc" is never reported.
  wait(499);
  type(field, "abcd");
  wait(499);
  expect(getCalls()).toEqual([[], 0]);
  wait(1);
  expect(getCalls()).toEqual([["abcd"], 0]);
  type(field, "abcde");
  fireEvent.blur(field);
  expect(getCalls()).toEqual([["abcd", "abcde"], 0]);
  type(field, "ab");
  expect(getCalls()).toEqual([["abcd", "abcde"], 1]);
  // "abc" is replaced before its pause ends, so it is not reported, and going back to "ab" does
  // not reset the rules a second time.
  type(field, "abc");
  type(field, "ab");
  wait(1000);
  expect(getCalls()).toEqual([["abcd", "abcde"], 1]);
  type(field, "");
  wait(500);
  expect(getCalls()).toEqual([["abcd", "abcde"], 2]);
});

test("a numeric field rejects letters and too many digits, and can be emptied", () => {
  const onChange = vi.fn();
  render(<NumericTextField placeholder="Code" onlyNumbers charsLimit="5" onChange={onChange} _value="123" />);
  const field = screen.getByLabelText("Code");
  // "12a" and the six digits of "123456" are rejected without a call. "123 45" is reported without
  // its space, which leaves five digits.
  for (const text of ["12a", "123456", "123 45", ""]) type(field, text);
  expect(onChange.mock.calls.flat()).toEqual(["12345", ""]);
});
