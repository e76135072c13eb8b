/*
 * Drives `Pollinger` with fake timers to pin down when it checks, when its promise settles and
 * what ends the checks. Each test starts `run` before it advances the clock, as the checks happen
 * while the clock moves.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Pollinger } from "./poller.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const timeoutError = { type: "maxExecutionTime" };

it("checks at each interval until a response is accepted", async () => {
  // The third response would be taken only by a check after the accepted one.
  const responses = ["waiting", "ready", "never asked"];
  const record = { check: vi.fn(async () => responses.shift()) };
  const poller = Pollinger({
    pollingFunction: record.check,
    stopFunction: (response) => response === "ready",
    timeout: 0,
  });
  const result = poller.run(record);
  await vi.advanceTimersByTimeAsync(4999);
  expect(record.check).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200_000);
  expect(await result).toBe("ready");
  expect(record.check).toHaveBeenCalledTimes(2);
  // `pollingFunction` was passed without its object, so `run` has to supply `record` as `this`.
  expect(record.check.mock.contexts[0]).toBe(record);
});

it("rejects after a failed check and continues to check", async () => {
  const check = vi.fn().mockRejectedValue("offline");
  const result = Pollinger({ pollingFunction: check, stopFunction: () => true }).run();
  // Attached before the clock moves, because the promise is rejected during the advance and would
  // otherwise be unhandled.
  const failure = expect(result).rejects.toBe("offline");
  await vi.advanceTimersByTimeAsync(10_000);
  await failure;
  expect(check).toHaveBeenCalledTimes(2);
});

it.each([
  ["it was halted", (poller: { halt(): void }) => poller.halt(), 0],
  ["the user has left the page", () => window.dispatchEvent(new Event("hashchange")), 0],
  ["no response is accepted", () => {}, 23],
])("rejects after the maximum time if %s", async (_name, interrupt, minChecks) => {
  const check = vi.fn(() => "waiting");
  const poller = Pollinger({ pollingFunction: check, stopFunction: () => false, stopOnWindowsChange: true });
  const result = expect(poller.run()).rejects.toEqual(timeoutError);
  await vi.advanceTimersByTimeAsync(1);
  interrupt(poller);
  await vi.advanceTimersByTimeAsync(120_000);
  await result;
  expect(check.mock.calls.length).toBeGreaterThanOrEqual(minChecks);
  // With a minimum of 0 the maximum is 0 too, so interrupted runs make no check. Otherwise 120
  // seconds at one check per 5 make 24, and the last may coincide with the timeout, hence 23 or
  // 24.
  expect(check.mock.calls.length).toBeLessThanOrEqual(minChecks && 24);
});

it("throws if a parameter is not a function", () => {
  expect(() => Pollinger({ pollingFunction: 1 as never, stopFunction: () => true })).toThrow(
    'The "pollingFunction" parameter has to be a function.',
  );
});
