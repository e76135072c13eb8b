/*
 * Tests how a clinic's rules are worded and how a typed password is judged by the platform's
 * answer. Fake timers control the typing delay, and `platform` holds each question open until the
 * test settles it, so a test can choose whether a key, a save or an answer comes first. `clinic`
 * supplies the rules, and `marks` shortens them to texts such as "upper ERROR".
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { extendPhrases } from "../../../phrases/translator.ts";
import { passwordRules } from "./rules.ts";
import { checkPassword } from "./strength.ts";

type Answer = Partial<ResponseEnvelope<Record<string, unknown>>>;

const clinic = (patient: Record<string, unknown>, ajaxRest = vi.fn()) =>
  fakeKiv({ config: { getInstanceConfig: () => ({ patient }) }, ajaxRest });

/** A platform that answers when the test says so. */
function platform() {
  const waiting: ((answer: Answer) => void)[] = [];
  const ajaxRest = vi.fn(
    (_request: { ajax: { data: { password: string } } }) => new Promise((settle) => waiting.push(settle)),
  );
  // `position` counts the questions from 0 in the order they were sent. Advancing by 0 ms lets the
  // promise callbacks run, so `check.state` is up to date afterwards.
  const answer = async (position: number, value: Answer) => {
    waiting[position]?.(value);
    await vi.advanceTimersByTimeAsync(0);
  };
  const asked = () => ajaxRest.mock.calls.map(([request]) => request.ajax.data.password);
  return { ajaxRest, answer, asked };
}

const marks = (rules: { name: string; check: string }[]) => rules.map(({ name, check }) => `${name} ${check}`);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("words the clinic's rules and leaves out what only the platform can test", () => {
  extendPhrases({ min_length: "At least %{0} characters" });
  // 0 leaves a rule out, and "1" switches one on just as 1 does. 8 is not 1, so `min_length` takes
  // the clinic's phrase, with 8 in place of `%{0}`.
  const rules = passwordRules(clinic({ upper: 1, numeric: 0, special: "1", reuse_limit: 3, min_length: 8 }), "patient");
  expect(rules.map(({ label }) => label)).toEqual([
    "Kiv Password Uppercase",
    "Kiv Password Special Character",
    "At least 8 characters",
  ]);
});

it("asks once, half a second after the last key, and marks the broken rules", async () => {
  const { ajaxRest, answer, asked } = platform();
  const check = checkPassword(clinic({ upper: 1, numeric: 1 }, ajaxRest), { role: "patient", onChange: vi.fn() });
  // Each key clears the timer of the one before, so only "ab1" is sent.
  for (const text of ["a", "ab", "ab1"]) check.type(text);
  await vi.advanceTimersByTimeAsync(499);
  expect(asked()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(asked()).toEqual(["ab1"]);
  await answer(0, { result: "ERROR", return: { upper: 1 } });
  expect(marks(check.state.rules)).toEqual(["upper ERROR", "numeric OK"]);
  expect(check.state.isAccepted).toBe(false);
});

it("tells whoever saves at once the same as the marks, with one question", async () => {
  const { ajaxRest, answer, asked } = platform();
  const check = checkPassword(clinic({ upper: 1 }, ajaxRest), { role: "patient", onChange: vi.fn() });
  check.type("Good1");
  // The first call asks at once and cancels the timer; the second gets the same pending promise.
  const saved = [check.verdict(), check.verdict()];
  // `reuse_limit` is not among the shown rules, so no mark is broken and the text is accepted
  // despite the "ERROR".
  await answer(0, { result: "ERROR", return: { reuse_limit: 3 } });
  await vi.advanceTimersByTimeAsync(1000);
  expect(await Promise.all([...saved, check.verdict()])).toEqual([check.state, check.state, check.state]);
  expect(check.state.isAccepted).toBe(true);
  expect(asked()).toEqual(["Good1"]);
});

it("lets an answer about an earlier text decide nothing", async () => {
  const { ajaxRest, answer } = platform();
  const check = checkPassword(clinic({ upper: 1 }, ajaxRest), { role: "patient", onChange: vi.fn() });
  check.type("Good1");
  await vi.advanceTimersByTimeAsync(500);
  // This key drops the pending question, so the "OK" for "Good1" changes nothing.
  check.type("bad");
  await answer(0, { result: "OK" });
  expect(check.state.isAccepted).toBe(false);
  await vi.advanceTimersByTimeAsync(500);
  await answer(1, { result: "OK" });
  expect(check.state.isAccepted).toBe(true);
});

it("needs no answer for an emptied field that may stay empty", async () => {
  const { ajaxRest, answer, asked } = platform();
  const options = { role: "patient" as const, mayBeEmpty: true, onChange: vi.fn() };
  const check = checkPassword(clinic({ upper: 1 }, ajaxRest), options);
  expect(check.state.isAccepted).toBe(true);
  check.type("bad");
  await vi.advanceTimersByTimeAsync(500);
  // Emptying the field restores the start state and sets no timer, so the late "ERROR" marks
  // nothing and no second question follows.
  check.type("");
  await answer(0, { result: "ERROR", return: { upper: 1 } });
  await vi.advanceTimersByTimeAsync(1000);
  expect(check.state.isAccepted).toBe(true);
  expect(marks(check.state.rules)).toEqual(["upper INIT"]);
  expect(asked()).toEqual(["bad"]);
});

it("accepts and blames nothing when the platform cannot be asked, and can ask again", async () => {
  const ajaxRest = vi.fn().mockRejectedValueOnce(undefined).mockResolvedValue({ result: "OK" });
  const check = checkPassword(clinic({ upper: 1, numeric: 1 }, ajaxRest), { role: "patient", onChange: vi.fn() });
  check.type("Good1");
  await vi.advanceTimersByTimeAsync(500);
  // A rejected request yields neither a strong verdict nor a list of broken rules, which is what
  // sets `isUnanswered`.
  expect(check.state).toMatchObject({ isAccepted: false, isChecking: false, isUnanswered: true });
  expect(marks(check.state.rules)).toEqual(["upper INIT", "numeric INIT"]);
  // Sends the same text again without the typing delay, so 0 ms are enough.
  void check.ask();
  await vi.advanceTimersByTimeAsync(0);
  expect(check.state).toMatchObject({ isAccepted: true, isUnanswered: false });
});
