/*
 * Checks that each call runs the action exactly once, with or without the lock, and passes on its
 * result or error.
 */
import { afterEach, expect, test, vi } from "vitest";
import { runWithWindowLock } from "./window-lock.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

type LockedAction = () => Promise<unknown>;
const stubLocks = (request: (name: string, options: LockOptions, run: LockedAction) => Promise<unknown>) =>
  vi.stubGlobal("navigator", { locks: { request } });

test.each<[string, Parameters<typeof stubLocks>[0]]>([
  ["gets the lock", async (_name, _options, run) => run()],
  ["cannot use locks in its frame", () => Promise.reject(new DOMException("denied", "SecurityError"))],
  [
    "has waited too long for a sleeping window",
    (_name, { signal }) => new Promise((_, reject) => signal?.addEventListener("abort", () => reject(signal.reason))),
  ],
])("runs the action once and returns its result if the window %s", async (_, request) => {
  vi.useFakeTimers();
  stubLocks(request);
  const error = new Error("refused");
  const run = vi.fn().mockResolvedValueOnce("booked").mockRejectedValueOnce(error);
  const firstResult = runWithWindowLock("booking", run, 20_000);
  // Reaches the timeout, which aborts the waiting request of the third case; the action then runs
  // without the lock.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await firstResult).toBe("booked");
  // Catches at once, because the action can reject while the timers advance, before the result is
  // awaited.
  const secondResult = runWithWindowLock("booking", run, 20_000).catch((failure) => failure);
  await vi.advanceTimersByTimeAsync(20_000);
  // Two calls for two runs: an action that failed under the lock is not repeated afterwards.
  expect([await secondResult, run.mock.calls.length]).toEqual([error, 2]);
});
