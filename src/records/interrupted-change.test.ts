/*
 * Checks what the user is told about a change whose page was loaded anew before an answer came.
 * The fake platform answers from `now`, a plain object serves as local storage, and alerts collect
 * in `told`. `reload` starts a move, signals that the page goes away and runs the follow-up, while
 * fake timers carry it through its waits.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import { fakeKiv } from "../core/testing.ts";
import { followInterruptedChange } from "./interrupted-change.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { whileSent } from "./while-sent.ts";

const visit = { resid: "5", activityTitle: "Follow-up visit", start_date: "20/03/2026", startTime: "10:00" };
const to = { start_date: "21/03/2026", startTime: "09:00" };
const ABOUT = /^Follow-up visit, .+, 10:00: /;

let session: Record<string, unknown>;
let now: ReservationFields | undefined;
let told: unknown[];
let KIV: Kiv;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-03-10T09:00:00") });
  session = {};
  told = [];
  KIV = fakeKiv({
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    getLoggedUserId: () => "1",
    clearResponseCacheItemsByJsonFn: () => {},
    setLocalStorageDisposable: () => {},
    config: { getInstanceConfig: () => undefined, isPortalInstance: () => false },
    ajaxRest: async () => (now ? { result: "OK", return: now } : { result: "ERROR", exception: "NO_ANSWER" }),
    localStorage: {
      get: (key: string) => session[key],
      set: (key: string, value: unknown) => void Object.assign(session, { [key]: value }),
      unset: (key: string) => void delete session[key],
    },
  });
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void told.push(alert?.msg) });
});
afterEach(() => void vi.useRealTimers());

/** A move is being sent when the page is loaded anew. */
async function reload(): Promise<void> {
  // This request never settles, so awaiting it would hang the test, and the move is still under
  // way at `pagehide`.
  void whileSent(KIV, visit, () => new Promise(() => {}), to);
  window.dispatchEvent(new Event("pagehide"));
  void followInterruptedChange(KIV);
  await vi.advanceTimersByTimeAsync(20_000);
}

it("tells after a reload what has become of a move", async () => {
  now = { ...visit, ...to };
  await reload();
  expect(told).toEqual(["Follow-up visit: Kiv Move Arrived Kiv Move New Time"]);

  now = visit;
  await reload();
  expect(told.at(-1)).toMatch(ABOUT);
  expect(told.at(-1)).toMatch(/Kiv Change Not Made$/);

  now = undefined;
  await reload();
  expect(told.at(-1)).toMatch(/Kiv Change Unknown$/);
  // Neither the old time, 20/03 at 10:00, nor the target, 21/03 at 09:00, so the message is a
  // third one. It comes only because the unanswered follow-up waits for `online`.
  now = { ...visit, startTime: "11:00" };
  window.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told.at(-1)).toMatch(/Kiv Move Elsewhere$/);
  expect(session).toEqual({});
});

it("leaves it to a later change of the appointment to speak", async () => {
  now = undefined;
  await reload();
  const before = told.length;
  // A second change of the same appointment ends the earlier follow-up, so `online` must bring no
  // message although the platform answers again.
  await whileSent(KIV, visit, async () => {});
  now = { ...visit, startTime: "11:00" };
  window.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toHaveLength(before);
});
