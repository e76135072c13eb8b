/*
 * Tests the password rules and the check that runs while the user types, with a fake clock and a
 * fake platform call. Most tests type a text, move the clock past the delay, answer the request by
 * its position and then read `check.state`. Because the responses are held back, a test can change
 * the text while a request is still open.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { extendPhrases } from "../../../translations/translator.ts";
import { createPasswordCheck } from "./password-check.ts";
import { getPasswordRules } from "./password-rules.ts";

type CheckResponse = Partial<ResponseEnvelope<Record<string, unknown>>>;

/**
 * Gives the same rules whichever setting is read, and only for the role "patient".
 */
const createClinic = (patientRules: Record<string, unknown>, ajaxRest = vi.fn()) =>
  fakeKiv({ config: { getInstanceConfig: () => ({ patient: patientRules }) }, ajaxRest });

/** Creates a platform whose responses arrive when the test calls `respond`. */
function createPlatform() {
  // Kept in the order of the requests, so `respond(0, …)` answers the first one.
  const pendingResponses: ((response: CheckResponse) => void)[] = [];
  const ajaxRest = vi.fn(
    (_request: { ajax: { data: { password: string } } }) => new Promise((resolve) => pendingResponses.push(resolve)),
  );
  const respond = async (position: number, value: CheckResponse) => {
    pendingResponses[position]?.(value);
    // Moving the clock by 0 ms lets the waiting promise callbacks run, so the check has handled
    // the response before the test reads its state.
    await vi.advanceTimersByTimeAsync(0);
  };
  const getCheckedPasswords = () => ajaxRest.mock.calls.map(([request]) => request.ajax.data.password);
  return { ajaxRest, respond, getCheckedPasswords };
}

const getRuleResults = (rules: { name: string; check: string }[]) => rules.map(({ name, check }) => `${name} ${check}`);

// The check waits with `setTimeout`, so the tests need a clock that they can move by exact steps.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("names the clinic's rules, without those that only the platform can check", () => {
  extendPhrases({ min_length: "At least %{0} characters" });
  // `numeric` is dropped because 0 counts as empty, and `reuse_limit` because of its name. The
  // string "1" counts as 1, so `special` gets its fixed label, whereas 8 is filled into the phrase
  // for `min_length`.
  const rules = getPasswordRules(
    createClinic({ upper: 1, numeric: 0, special: "1", reuse_limit: 3, min_length: 8 }),
    "patient",
  );
  expect(rules.map(({ label }) => label)).toEqual([
    "Kiv Password Uppercase",
    "Kiv Password Special Character",
    "At least 8 characters",
  ]);
});

it("checks half a second after the last key, and marks the broken rules", async () => {
  const { ajaxRest, respond, getCheckedPasswords } = createPlatform();
  const check = createPasswordCheck(createClinic({ upper: 1, numeric: 1 }, ajaxRest), {
    role: "patient",
    onChange: vi.fn(),
  });
  // Each call cancels the timer of the one before, so only "ab1" is sent.
  for (const text of ["a", "ab", "ab1"]) check.setPassword(text);
  // One millisecond short of the delay of 500 ms, which the next step completes.
  await vi.advanceTimersByTimeAsync(499);
  expect(getCheckedPasswords()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(getCheckedPasswords()).toEqual(["ab1"]);
  // The response names only `upper` as broken, so `numeric` is marked as met.
  await respond(0, { result: "ERROR", return: { upper: 1 } });
  expect(getRuleResults(check.state.rules)).toEqual(["upper ERROR", "numeric OK"]);
  expect(check.state.isAccepted).toBe(false);
});

it("sends a single request even if the result is needed several times before the check begins", async () => {
  const { ajaxRest, respond, getCheckedPasswords } = createPlatform();
  const check = createPasswordCheck(createClinic({ upper: 1 }, ajaxRest), { role: "patient", onChange: vi.fn() });
  check.setPassword("Good1");
  // The first call cancels the timer and starts the check at once. The second finds that check
  // under way and gets the same promise.
  const results = [check.getResult(), check.getResult()];
  // The broken rule is not among the shown ones, so `upper` is marked "OK" and the password is
  // accepted despite the "ERROR".
  await respond(0, { result: "ERROR", return: { reuse_limit: 3 } });
  // Passes the delay after typing, to prove that no timer is left that would send a second
  // request.
  await vi.advanceTimersByTimeAsync(1000);
  expect(await Promise.all([...results, check.getResult()])).toEqual([check.state, check.state, check.state]);
  expect(check.state.isAccepted).toBe(true);
  expect(getCheckedPasswords()).toEqual(["Good1"]);
});

it("ignores the response for a previous text", async () => {
  const { ajaxRest, respond } = createPlatform();
  const check = createPasswordCheck(createClinic({ upper: 1 }, ajaxRest), { role: "patient", onChange: vi.fn() });
  check.setPassword("Good1");
  await vi.advanceTimersByTimeAsync(500);
  // Discards the open check of "Good1", so its "OK" below must not make "bad" accepted.
  check.setPassword("bad");
  await respond(0, { result: "OK" });
  expect(check.state.isAccepted).toBe(false);
  await vi.advanceTimersByTimeAsync(500);
  await respond(1, { result: "OK" });
  expect(check.state.isAccepted).toBe(true);
});

it("accepts an optional field that was cleared, without a request", async () => {
  const { ajaxRest, respond, getCheckedPasswords } = createPlatform();
  const options = { role: "patient" as const, isOptional: true, onChange: vi.fn() };
  const check = createPasswordCheck(createClinic({ upper: 1 }, ajaxRest), options);
  expect(check.state.isAccepted).toBe(true);
  check.setPassword("bad");
  await vi.advanceTimersByTimeAsync(500);
  // Clearing the field goes back to the initial state while the request for "bad" is still open.
  // Its late "ERROR" must mark no rule.
  check.setPassword("");
  await respond(0, { result: "ERROR", return: { upper: 1 } });
  await vi.advanceTimersByTimeAsync(1000);
  expect(check.state.isAccepted).toBe(true);
  expect(getRuleResults(check.state.rules)).toEqual(["upper INIT"]);
  expect(getCheckedPasswords()).toEqual(["bad"]);
});

it("neither accepts nor rejects a password if the request fails, and can check again", async () => {
  // The first request fails and later ones succeed.
  const ajaxRest = vi.fn().mockRejectedValueOnce(undefined).mockResolvedValue({ result: "OK" });
  const check = createPasswordCheck(createClinic({ upper: 1, numeric: 1 }, ajaxRest), {
    role: "patient",
    onChange: vi.fn(),
  });
  check.setPassword("Good1");
  await vi.advanceTimersByTimeAsync(500);
  expect(check.state).toMatchObject({ isAccepted: false, isChecking: false, hasCheckFailed: true });
  // The rules stay unmarked, because a failed request says nothing about which are broken.
  expect(getRuleResults(check.state.rules)).toEqual(["upper INIT", "numeric INIT"]);
  void check.checkNow();
  await vi.advanceTimersByTimeAsync(0);
  expect(check.state).toMatchObject({ isAccepted: true, hasCheckFailed: false });
});
