/*
 * Runs `inOneWindow` against a stubbed `navigator.locks` that grants the lock, refuses it or keeps
 * it waiting, and expects the same each time: one run per call, with its value or its failure.
 */
import { afterEach, expect, test, vi } from "vitest";
import { inOneWindow } from "./one-window.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

type Run = () => Promise<unknown>;
const browser = (request: (name: string, options: LockOptions, run: Run) => Promise<unknown>) =>
  vi.stubGlobal("navigator", { locks: { request } });

test.each<[string, Parameters<typeof browser>[0]]>([
  ["has its turn", async (_name, _options, run) => run()],
  ["may keep no locks in this frame", () => Promise.reject(new DOMException("denied", "SecurityError"))],
  [
    "waits for a window that sleeps",
    (_name, { signal }) => new Promise((_, fail) => signal?.addEventListener("abort", () => fail(signal.reason))),
  ],
])("whoever %s does it once, and hears what has become of it", async (_, request) => {
  vi.useFakeTimers();
  browser(request);
  const refusal = new Error("refused");
  const run = vi.fn().mockResolvedValueOnce("booked").mockRejectedValueOnce(refusal);
  const first = inOneWindow("booking", run, 20_000);
  // Reaches the patience of 20 seconds, when a request that still waits is aborted and the work
  // runs without the lock.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await first).toBe("booked");
  // The failure is caught before the clock moves, since the rejection comes during the advance and
  // would count as unhandled.
  const second = inOneWindow("booking", run, 20_000).catch((failure) => failure);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([await second, run.mock.calls.length]).toEqual([refusal, 2]);
});
