/*
 * Checks which kinds of work findUnfinishedWork reports, and in which order, for a signed-in
 * session. All tests share one fake KIV and one mutable route, which beforeEach brings back to a
 * known start. Each row of the table first prepares its work in storage, in the route or as an
 * event handler, and only then is the search run.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { saveDraft } from "../core/memory/drafts.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { findUnfinishedWork } from "./confirm-draft-loss.ts";

/**
 * getCurrentRoute reads this object at each call, so a case can move the user to another page by
 * assigning a new route.
 */
const state = { route: "" };
const { KIV, signIn } = fakeKivWithSession();
Object.assign(KIV, { getCurrentRoute: () => state.route });
vi.useFakeTimers();

beforeEach(() => {
  // The fake clock also drives Date, so each test starts at a later time than the one before.
  // Timers that fall due in this minute run while the previous session is still open.
  vi.advanceTimersByTime(60_000);
  state.route = "agenda/7001/summary";
  // The session of the previous test is still open here, except before the first test. It has to
  // end before signIn starts the next one.
  if (KIV.isLoggedIn()) KIV.resetSession();
  signIn({ is_admin: 4 });
});

const saveNoteDraft = (resid = "7001") =>
  saveDraft(KIV, `note-${resid}`, { text: "Half a tablet" }, undefined, {
    kind: "note",
    route: `agenda/${resid}/summary`,
  });

/** Kind of an unfinished booking, and the route that opens it again. The app stores both with the booking. */
const work = { kind: "booking", route: "availabilities/query/activityid%3D1/summary/s1" } as const;
const typedFields = { fname: "Zeno" };
const formInfo = { kind: "form", route: "profile/admin/new" } as const;

it.each<[case_: string, startWork: () => void, kinds: string[]]>([
  ["nothing if there is neither a draft nor a booking", () => {}, []],
  ["an unsent note", () => saveNoteDraft(), ["note"]],
  ["the form of a new patient", () => saveDraft(KIV, "patient-new1", typedFields, undefined, formInfo), ["form"]],
  [
    "no form whose fields are empty again",
    () => saveDraft(KIV, "patient-new1", { fname: "" }, undefined, formInfo),
    [],
  ],
  ["no name that was typed to sign in", () => saveDraft(KIV, "login", { name: "Zeno" }), []],
  [
    "a booking that is saved among the drafts for a patient",
    () => KIV.localStorage.set("written", { "booking 5 1": { work } }),
    ["booking"],
  ],
  [
    "a booking of an earlier phone call",
    () => KIV.localStorage.set("calls", { "1": { summaryBookingData: { work } as never } }),
    ["booking"],
  ],
  ["a booking for which staff have just chosen a slot", () => Object.assign(state, { route: work.route }), ["booking"]],
  [
    "a booking that the page saves only when the user signs out",
    () => KIV.vent.once("signout:asked", () => KIV.localStorage.set("summaryBookingData", { work } as never)),
    ["booking"],
  ],
])("the work that a sign-out would delete contains %s", (_, startWork, kinds) => {
  startWork();
  // Compares the whole list, so an additional item fails a case as much as a missing one.
  expect(findUnfinishedWork(KIV).map(({ kind }) => kind)).toEqual(kinds);
});

it("lists the latest note first", () => {
  const getFirstRoute = () => findUnfinishedWork(KIV)[0]?.route;
  saveNoteDraft();
  expect(getFirstRoute()).toBe("agenda/7001/summary");
  saveNoteDraft("7002");
  expect(getFirstRoute()).toBe("agenda/7002/summary");
});
