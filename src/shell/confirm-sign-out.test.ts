/*
 * Checks what findUnfinishedWork collects from drafts and unsent forms, and how it orders and
 * thins out the result. The tests share one fake KIV, whose session and route are renewed before
 * each test. Work is saved through the storage functions or by a handler of "signout:asked", then
 * read back through findUnfinishedWork.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { savePendingChange } from "../core/page/pending-change-storage.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { saveDraft } from "../core/storage/drafts.ts";
import { saveUnsentForm } from "../scheduling/unsent-forms.ts";
import { findUnfinishedWork } from "./confirm-sign-out.ts";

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

const saveNoteDraft = (resid = "7001") =>
  saveDraft(KIV, `note-${resid}`, { text: "Half a tablet" }, undefined, {
    kind: "note",
    route: `agenda/${resid}/summary`,
  });

/**
 * The patient serves as storage argument, route and subjectName at once, so the expected names
 * show which form survived. The route differs from the current page, so these items keep their
 * stored order.
 */
const saveTestForm = (patient: string, call: string, kind: "booking" | "request" = "booking", subject?: string) => {
  const work = { kind, route: `availabilities/${patient}`, subject, subjectName: patient };
  saveUnsentForm(KIV, kind, patient, { phoneCallId: call, work } as never, []);
};
/**
 * One filled value is enough for getUnsavedForms to list the form. With fname "" no value is
 * truthy, and the form is left out.
 */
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
    "a booking that the page saves only when the user signs out",
    () => KIV.vent.once("signout:asked", () => saveTestForm("5", "1")),
    ["booking"],
  ],
])("the work that a sign-out would delete contains %s", (_, startWork, kinds) => {
  // For the last row this only registers a handler. It still counts, because findUnfinishedWork
  // triggers "signout:asked" before it reads the storage.
  startWork();
  expect(findUnfinishedWork(KIV).map(({ kind }) => kind)).toEqual(kinds);
});

it("lists the latest booking and request of each phone call, unless their result is unknown", () => {
  KIV.localStorage.set("phoneCallId", "1");
  saveTestForm("wrong patient", "1");
  saveTestForm("Ana", "1");
  saveTestForm("Ana", "1", "request");
  saveTestForm("Leo", "2");
  saveTestForm("Mia", "3", "booking", "booking:Mia");
  const sentBooking = { kind: "sentBookingChange", subjectName: "", ownerid: 7, data: {}, state: "unknown" } as const;
  // Has the same subject as Mia's form, so hasPendingChange excludes that form from the list.
  savePendingChange(KIV, { ...sentBooking, subject: "booking:Mia", sentAt: Date.now() });
  const getNames = () => findUnfinishedWork(KIV).map((work) => `${work.kind} ${Reflect.get(work, "subjectName")}`);
  // Drafts are keyed by kind and call. "wrong patient" and the first Ana form share "booking 1",
  // so the later one replaces the earlier. "request 1" and "booking 2" have keys of their own.
  expect(getNames()).toEqual(["booking Ana", "request Ana", "booking Leo"]);
});

it("lists the latest note first", () => {
  const getFirstRoute = () => findUnfinishedWork(KIV)[0]?.route;
  saveNoteDraft();
  expect(getFirstRoute()).toBe("agenda/7001/summary");
  saveNoteDraft("7002");
  // The current page is still that of 7001, and findUnfinishedWork moves items of the current page
  // to the end.
  expect(getFirstRoute()).toBe("agenda/7002/summary");
});
