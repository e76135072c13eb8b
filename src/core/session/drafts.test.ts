/*
 * Checks who finds unsent form values again, and for how long. Each call to `visit` makes a new
 * fake KIV, so a draft that one of them finds after another kept it must have come from the drafts
 * module or from storage. For that reason the state is emptied after each case.
 */
import { afterEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { forgetDrafts, handDraftsOver, keepDraft, readDraft, UNWRITTEN } from "./drafts.ts";

const visit = (userid: string, isKiosk: string | false = false) =>
  fakeKiv({ getDbName: () => "demo", getLoggedUserId: () => userid, isKioskKiv: () => isKiosk });

afterEach(() => {
  vi.useRealTimers();
  forgetDrafts();
});

it("keeps a form for who filled it in, and for an hour", () => {
  vi.useFakeTimers({ now: 0 });
  keepDraft(visit("5"), "relative", { fname: "Leo" });
  expect(readDraft(visit("6"), "relative")).toEqual({});
  expect(readDraft(visit("5"), "other")).toEqual({});
  // Time is counted from the draft kept at 0. At 3,599 seconds it is still found, and at exactly
  // 3,600 it is gone, so the limit itself no longer counts.
  vi.setSystemTime(3_599_000);
  expect(readDraft(visit("5"), "relative")).toEqual({ fname: "Leo" });
  vi.setSystemTime(3_600_000);
  expect(readDraft(visit("5"), "relative")).toEqual({});
});

it("keeps nothing after a sign-out, nor on a kiosk", () => {
  keepDraft(visit("5"), "relative", { fname: "Leo" });
  forgetDrafts();
  expect(readDraft(visit("5"), "relative")).toEqual({});
  keepDraft(visit("", "1"), "registration", { fname: "Ana" });
  expect(readDraft(visit("", "1"), "registration")).toEqual({});
});

it("hands over to the next start what is written to no store otherwise, and leaves nothing behind", async () => {
  keepDraft(visit("5"), `${UNWRITTEN}support`, { text: "It hurts" });
  expect(sessionStorage).toHaveLength(0);
  handDraftsOver();
  // Makes the import below evaluate the module anew, as a reload would. Otherwise it would return
  // the same instance, which still has the draft in memory.
  vi.resetModules();
  const next = await import("./drafts.ts");
  expect(sessionStorage).toHaveLength(0);
  expect(next.readDraft(visit("6"), `${UNWRITTEN}support`)).toEqual({});
  expect(next.readDraft(visit("5"), `${UNWRITTEN}support`)).toEqual({ text: "It hurts" });
});

it("forgets what another window's sign-out leaves in this one", () => {
  // Records the key that a sign-out writes last, so that the event below can repeat it without
  // naming it here.
  const told = vi.spyOn(Storage.prototype, "setItem");
  forgetDrafts();
  const [key = ""] = told.mock.lastCall ?? [];
  told.mockRestore();
  keepDraft(visit("5"), "relative", { fname: "Leo" });
  window.dispatchEvent(new StorageEvent("storage", { key: "KIV.permanent.demo" }));
  expect(readDraft(visit("5"), "relative")).toEqual({ fname: "Leo" });
  window.dispatchEvent(new StorageEvent("storage", { key }));
  expect(sessionStorage).toHaveLength(0);
});
