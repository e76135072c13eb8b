import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Pollinger } from "./poller.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const tooLate = { type: "maxExecutionTime" };

it("asks at the interval until an answer is accepted", async () => {
  const answers = ["waiting", "ready", "never asked"];
  const record = { check: vi.fn(async () => answers.shift()) };
  const poller = Pollinger({ pollingFunction: record.check, stopFunction: (answer) => answer === "ready", timeout: 0 });
  const outcome = poller.run(record);
  await vi.advanceTimersByTimeAsync(4999);
  expect(record.check).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200_000);
  expect(await outcome).toBe("ready");
  expect(record.check).toHaveBeenCalledTimes(2);
  expect(record.check.mock.contexts[0]).toBe(record);
});

it("reports a failed check at once and goes on asking", async () => {
  const check = vi.fn().mockRejectedValue("offline");
  const outcome = Pollinger({ pollingFunction: check, stopFunction: () => true }).run();
  const failure = expect(outcome).rejects.toBe("offline");
  await vi.advanceTimersByTimeAsync(10_000);
  await failure;
  expect(check).toHaveBeenCalledTimes(2);
});

it.each([
  ["halted", (poller: { halt(): void }) => poller.halt(), 0],
  ["left", () => window.dispatchEvent(new Event("hashchange")), 0],
  ["never satisfied", () => {}, 23],
])("gives up after the longest time when %s", async (_name, disturb, checks) => {
  const check = vi.fn(() => "waiting");
  const poller = Pollinger({ pollingFunction: check, stopFunction: () => false, stopOnWindowsChange: true });
  const outcome = expect(poller.run()).rejects.toEqual(tooLate);
  await vi.advanceTimersByTimeAsync(1);
  disturb(poller);
  await vi.advanceTimersByTimeAsync(120_000);
  await outcome;
  expect(check.mock.calls.length).toBeGreaterThanOrEqual(checks);
  expect(check.mock.calls.length).toBeLessThanOrEqual(checks && 24);
});

it("refuses what it cannot call", () => {
  expect(() => Pollinger({ pollingFunction: 1 as never, stopFunction: () => true })).toThrow(
    'The "pollingFunction" parameter has to be a function.',
  );
});
