import { beforeEach, expect, it, vi } from "vitest";
import { saveDraft } from "../core/memory/drafts.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { findUnfinishedWork } from "./confirm-draft-loss.ts";

const state = { route: "" };
const { KIV, signIn } = fakeKivWithSession();
Object.assign(KIV, { getCurrentRoute: () => state.route });
vi.useFakeTimers();

beforeEach(() => {
  vi.advanceTimersByTime(60_000);
  state.route = "agenda/7001/summary";
  if (KIV.isLoggedIn()) KIV.resetSession();
  signIn({ is_admin: 4 });
});

const write = (resid = "7001") =>
  saveDraft(KIV, `note-${resid}`, { text: "Half a tablet" }, undefined, {
    kind: "note",
    route: `agenda/${resid}/summary`,
  });

/** What browser storage contains after the user has typed something on a page. */
const work = { kind: "booking", route: "availabilities/query/activityid%3D1/summary/s1" } as const;
const typed = { fname: "Zeno" };
const form = { kind: "form", route: "profile/admin/new" } as const;

it.each<[what: string, begin: () => void, kinds: string[]]>([
  ["nothing", () => {}, []],
  ["a note", () => write(), ["note"]],
  ["a new patient", () => saveDraft(KIV, "patient-new1", typed, undefined, form), ["form"]],
  ["no form that is empty again", () => saveDraft(KIV, "patient-new1", { fname: "" }, undefined, form), []],
  ["no name that was typed to sign in", () => saveDraft(KIV, "login", { name: "Zeno" }), []],
  [
    "what staff have written for a patient",
    () => KIV.localStorage.set("written", { "booking 5 1": { work } }),
    ["booking"],
  ],
  [
    "a booking of an earlier phone call",
    () => KIV.localStorage.set("calls", { "1": { summaryBookingData: { work } as never } }),
    ["booking"],
  ],
  ["the time that staff have chosen just now", () => Object.assign(state, { route: work.route }), ["booking"]],
  [
    "what a page saves only when the user is about to leave",
    () => KIV.vent.once("signout:asked", () => KIV.localStorage.set("summaryBookingData", { work } as never)),
    ["booking"],
  ],
])("a sign-out asks about %s", (_, begin, kinds) => {
  begin();
  expect(findUnfinishedWork(KIV).map(({ kind }) => kind)).toEqual(kinds);
});

it("lists the latest note first", () => {
  const first = () => findUnfinishedWork(KIV)[0]?.route;
  write();
  expect(first()).toBe("agenda/7001/summary");
  write("7002");
  expect(first()).toBe("agenda/7002/summary");
});
