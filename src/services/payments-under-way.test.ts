/*
 * Follows attempts to pay through their life in browser storage: begun, replaced by a further
 * step, called off, paid or expired. Fake timers drive everything, because an attempt's start time
 * serves both as its identity and as the measure of its age.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import {
  callOffUnderWay,
  endUnderWay,
  findUnderWay,
  forgetUnderWay,
  isLeftToProvider,
  rememberUnderWay,
  type UnderWay,
} from "./payments-under-way.ts";

const KEY = "reservation/5";
const MINUTE = 60_000;

function browser() {
  const stored = new Map<string, unknown>();
  const permanentLocalStorage = {
    get: (name: string) => stored.get(name),
    set: (name: string, value: unknown) => stored.set(name, value),
    unset: (name: string) => stored.delete(name),
  };
  const KIV = fakeKiv({ getLoggedUserId: () => "7", permanentLocalStorage });
  /** Begins one attempt after the other. */
  const begin = (...ways: UnderWay["by"][]) =>
    ways.map((by) => {
      // Gives each attempt its own `at`; with equal times, replacing or forgetting one would also
      // hit the others.
      vi.advanceTimersByTime(1000);
      return rememberUnderWay(KIV, KEY, by);
    });
  return { KIV, stored, begin, by: () => findUnderWay(KIV, KEY)?.by };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each<[left: UnderWay["by"] | undefined, begun: UnderWay["by"][]]>([
  [undefined, ["provider"]],
  ["provider", ["provider", "provider"]],
  ["paid", ["paid", "provider"]],
  ["paid", ["provider", "paid"]],
  ["sent", ["sent", "provider"]],
])("an attempt that is called off leaves %s of %j", (left, begun) => {
  const { KIV, begin, by } = browser();
  begin(...begun);
  // Removes only the latest attempt at the provider or in the phone's browser, so of two
  // "provider" attempts one remains.
  endUnderWay(KIV, KEY, false);
  expect(by()).toBe(left);
});

it("whoever says that they have not paid is believed, unless the provider or the platform may know better", () => {
  const { KIV, begin, by } = browser();
  begin("provider", "provider");
  // Unlike `endUnderWay`, this removes both provider attempts at once.
  callOffUnderWay(KIV, KEY);
  expect(by()).toBeUndefined();
  begin("paid", "provider");
  callOffUnderWay(KIV, KEY);
  expect(by()).toBe("paid");
});

it("a further step belongs to its attempt, and ends with it", () => {
  const { KIV, begin, by } = browser();
  const [first] = begin("provider", "sent");
  vi.advanceTimersByTime(1000);
  // Passing `first` replaces that step. The "sent" attempt stays and still outranks the newer one.
  const next = rememberUnderWay(KIV, KEY, "provider", first);
  expect([by(), findUnderWay(KIV, KEY, isLeftToProvider)?.at]).toEqual(["sent", next]);
  forgetUnderWay(KIV, KEY, ({ at }) => at === next);
  expect([by(), findUnderWay(KIV, KEY, isLeftToProvider)]).toEqual(["sent", undefined]);
  forgetUnderWay(KIV, KEY);
  expect(by()).toBeUndefined();
});

it("what the provider calls paid stays a caution until the clinic has heard of it; anything else ends", () => {
  const { KIV, stored, begin, by } = browser();
  begin("provider");
  endUnderWay(KIV, KEY, true);
  rememberUnderWay(KIV, "document/6", "provider");
  // Just under the 30 minutes for which an attempt is fresh, counted from its beginning and not
  // from the provider's answer.
  vi.advanceTimersByTime(29 * MINUTE);
  expect(by()).toBe("paid");
  vi.advanceTimersByTime(24 * 60 * MINUTE);
  expect([by(), findUnderWay(KIV, "document/6")]).toEqual(["unheard", undefined]);
  forgetUnderWay(KIV, KEY);
  // The expired "document/6" is dropped on reading, so nothing remains and the whole entry is
  // removed.
  expect(stored.size).toBe(0);
});
