/*
 * Runs watchReturns on a fake clock and counts how often its readings are called. `open` builds a
 * KIV whose page reading answers from a script, and the tests then fire visibility, focus, network
 * and data events and let seconds pass. The faked visibility outlives a test, so tests turn the
 * page visible before a step depends on it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { View } from "../../screen/index.ts";
import { pause } from "../../utilities/pending.ts";
import { fakeKiv } from "../testing.ts";
import type { PageReading, Reading } from "./readings.ts";
import { watchReturns } from "./returns.ts";

const turn = (to: DocumentVisibilityState) => {
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(to);
  document.dispatchEvent(new Event("visibilitychange"));
};
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** Each letter in `answers` is one reading: "y" has worked. */
function open(answers = "y") {
  // The last letter is never used up: "nnny" fails three times and then works for good.
  const left = [...answers];
  const reading = vi.fn<Reading>(async () => (left.length > 1 ? left.shift() : left[0]) === "y");
  const [page, other] = [{ currentView: new View() as View | undefined, reading: reading as PageReading }, {}];
  const KIV = fakeKiv({
    mainRegion: page,
    mainTransitionRegion: other,
    clearResponseCacheItemsByJsonFn: () => true,
    log: () => {},
  });
  watchReturns(KIV);
  const comeBack = async (after: number) => {
    turn("hidden");
    await pass(after);
    turn("visible");
    // The second event clears the timers that the first has set, so both together count as one
    // return.
    window.dispatchEvent(new Event("focus"));
    await pass(1);
  };
  return { KIV, page, reading, comeBack };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  turn("hidden");
  // Drops the interval and any waiting retry, which watchReturns itself never stops.
  vi.clearAllTimers();
  vi.useRealTimers();
});

it("has the page read at each return, and once for somebody who works in two windows", async () => {
  const { KIV, reading, comeBack } = open();
  const part = vi.fn<Reading>(async () => true);
  const seen = vi.fn();
  KIV.readings.add(part);
  KIV.on("app:seen", seen);
  await comeBack(20);
  expect([reading, part, seen].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  // The last read was at about 20 s, so the returns at 22, 25 and 27 s keep one read waiting until
  // 30 s, while `app:seen` follows each of them after 50 ms.
  for (const after of [1, 2, 1]) await comeBack(after);
  expect([reading, part, seen].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 4]);
  // What has changed in between is not missed either.
  await pass(10);
  expect(reading).toHaveBeenCalledTimes(2);
  await pass(600);
  expect(reading).toHaveBeenCalledTimes(2);
});

it("asks until it has worked: at once when there is a network, and never where nobody looks or the page has gone", async () => {
  const { KIV, page, reading, comeBack } = open("nnny");
  const part = vi.fn<Reading>(async () => true);
  KIV.readings.add(part);
  await comeBack(60);
  await pass(2);
  expect(reading).toHaveBeenCalledTimes(2);
  // Going online sets the tries back to zero, so the third failure is followed by a retry after 2
  // s instead of 15 s.
  window.dispatchEvent(new Event("online"));
  await pass(0);
  expect(reading).toHaveBeenCalledTimes(3);
  await pass(600);
  expect(reading).toHaveBeenCalledTimes(4);
  expect(part).toHaveBeenCalledTimes(1);

  // A rejection counts as a failure. Its retry comes while the page is hidden, so it reads nothing
  // and the reading stays due.
  reading.mockRejectedValue(new Error("no network"));
  await comeBack(60);
  turn("hidden");
  reading.mockClear();
  await pass(3600);
  expect(reading).not.toHaveBeenCalled();
  await comeBack(60);
  expect(reading).toHaveBeenCalledTimes(1);
  page.reading = "never ages";
  await pass(600);
  expect(reading).toHaveBeenCalledTimes(1);
});

it("has the page read once for all that a change touches, also where nobody looks, and no older answer shown", async () => {
  const { KIV, reading, comeBack } = open("nyy");
  KIV.trigger("data:changed", "appointments");
  KIV.trigger("data:changed", "documents");
  KIV.trigger("data:changed", "family");
  await pass(1);
  expect(reading).toHaveBeenCalledTimes(1);
  // It has failed, and is asked for again.
  await comeBack(0);
  // Lets the read of this return, held back until 10 s, pass before the count starts again.
  await pass(15);
  reading.mockClear();
  reading.mockImplementationOnce(() => pause(5000).then(() => false));
  KIV.trigger("data:changed", "appointments");
  await pass(0);
  KIV.trigger("data:changed", "appointments");
  await pass(0);
  expect(reading.mock.calls.map(([isLatest]) => isLatest())).toEqual([false, true]);
  // The slow first reading fails after 5 s, but it is no longer the latest, so no retry follows.
  await pass(600);
  expect(reading).toHaveBeenCalledTimes(2);
});

it("has a page that shows what was kept read at once, and until that has worked", async () => {
  const { KIV, reading } = open("yny");
  turn("visible");
  await pass(11);
  reading.mockClear();
  KIV.trigger("page:kept");
  expect(reading).toHaveBeenCalledTimes(1);
  await pass(600);
  expect(reading).toHaveBeenCalledTimes(2);
});

it("has a page that staff leave open read now and then, as long as somebody can see it", async () => {
  const { page, reading } = open();
  turn("visible");
  await pass(11);
  reading.mockClear();
  await pass(300);
  expect(reading).not.toHaveBeenCalled();
  Object.assign(page, { isWatched: true });
  // 300 s at one reading every 30 s make 10.
  await pass(300);
  expect(reading).toHaveBeenCalledTimes(10);
  turn("hidden");
  await pass(300);
  expect(reading).toHaveBeenCalledTimes(10);
});
