/*
 * Checks that each kind of change can be found again by name, and that its result can be read from
 * the platform's record when the response to the change got lost. The first test compares the
 * loaders with the kinds that the source files export. The others submit a change whose sending
 * gets no answer, while `platformRecord` decides what later reads return. They then compare the
 * reported state, the alerts and the changes still pending. Fake timers drive the waiting between
 * the checks.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type ChangeKind, submitChange } from "../core/page/change-tracker.ts";
import { pendingChanges } from "../core/page/pending-changes.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { changeKindLoaders } from "./changes.ts";

// Keeps the real translator but skips the loading of page translations, which the loaders with a
// page would otherwise wait for.
vi.mock("../translations/translator.ts", async (load) => ({
  ...(await load<object>()),
  loadPageTranslations: async () => {},
}));

it("lists every kind of change under its own name", async () => {
  const kindNames = await Promise.all(
    Object.entries(changeKindLoaders).map(async ([name, load]) => [name, (await load()).name]),
  );
  // Compares the mismatched pairs with an empty list instead of counting them, so a failure shows
  // the wrong names.
  expect(kindNames.filter(([name, kindName]) => name !== kindName)).toEqual([]);

  // Reads the source files as text, without running them. Tests and the tracker are left out,
  // because they mention `ChangeKind` without defining a kind for the app.
  const sources = import.meta.glob<string>(["../**/*.ts", "!../**/*.test.ts", "!../core/page/change-tracker.ts"], {
    query: "?raw",
    import: "default",
    eager: true,
  });
  // Finds files that mention `ChangeKind<` and, anywhere after it, also on later lines, `check(`
  // or `check:`. This only narrows down which files are imported. Whether an export is a kind is
  // decided below.
  const filesWithKinds = Object.keys(sources).filter((file) =>
    /ChangeKind<[\s\S]*\bcheck[(:]/.test(sources[file] ?? ""),
  );
  const modules = await Promise.all(filesWithKinds.map((file) => import(/* @vite-ignore */ file) as Promise<object>));
  // A kind is recognized by its `check` function. The optional chaining lets exports that are null
  // or undefined pass through as "not a kind".
  const isChangeKind = (value: unknown): value is ChangeKind<never> =>
    typeof (value as ChangeKind<never>)?.check === "function";
  const exportedNames = modules.flatMap((module) => Object.values(module).filter(isChangeKind)).map(({ name }) => name);
  expect(exportedNames.filter((name) => !(name in changeKindLoaders))).toEqual([]);
  // Guards the search itself. If the pattern matched no files, the list of names would be empty
  // and the expectation above would pass without having checked anything.
  expect(exportedNames.length).toBeGreaterThanOrEqual(Object.keys(changeKindLoaders).length);
});

/**
 * The ids are numbers here, while some cases below pass them as text, such as `id: "4"` for
 * `policy_subscriptionid: 4`. A kind must treat both as the same card.
 */
const insuranceCard = { policy_subscriptionid: 4, insuranceid: 5, number: "12" };
const createCardList = (...results: object[]) => ({ results });

const appointment = { start_date: "09/02/2026", startTime: "09:00", activityid: 12, resourceid: 301 };
/**
 * Changes only the time: "10:00" gives an appointment that does not match the requested one at
 * "09:00", although the day, activity and doctor are the same.
 */
const createAppointmentList = (startTime: string) => ({
  results: [{ ...appointment, startTime, memberid: 7, is_pending: 0 }],
});

const createListWithAppointment = (fields: object) => ({ results: [{ resid: 5, ...fields }] });

/** Two conversations with a doctor: the first has this status, the second is closed. */
const createConversationList = (status: string) => ({
  results: [
    { id: 4, resourceid: 301, status },
    { id: 5, resourceid: 301, status: "0" },
  ],
});

/** Each case contains the kind, its data, and the platform's record without and with the change. */
const changeCases: [string, object, object | string, object | string][] = [
  [
    "ownDataChange",
    { userid: 7, fields: { city: "Roma", privacy_review: true } },
    { city: "" },
    { city: "Roma", privacy_review: 1 },
  ],
  ["ownDataChange", { userid: 7, fields: { privacy_promotions: "0", email: "" } }, { privacy_promotions: "1" }, {}],
  ["familyMemberDataChange", { userid: 8, fields: { lname: "Neri" } }, { lname: "Verdi" }, { lname: "Neri" }],
  [
    "patientDataChange",
    { userid: 9, fields: { cp: "null", city: "Pisa" } },
    { cp: "1", city: "" },
    { cp: "", city: "Pisa" },
  ],
  ["expiredPasswordChange", {}, { pwd_expired: 1 }, { pwd_expired: "0" }],
  ["invitationChange", {}, { pwd_expired: 0, privacy: 0 }, { privacy: "1", validated: 5 }],
  [
    "privacyPolicyChange",
    { before: "3" },
    { privacy_history: '{"privacy":{"modified":3}}' },
    { privacy_history: '{"privacy":{"modified":4}}' },
  ],
  ["newAccountChange", { person: { fname: "Ana" } }, "s###4", "s###4|Known"],
  ["removalRequestChange", { removal: "partial" }, { hide_history: 0 }, { hide_history: "1" }],
  [
    "favouriteChange",
    { resourceid: "301", shouldBeFavourite: true },
    { favorite_resources: ["302"] },
    { favorite_resources: [301] },
  ],
  ["favouriteChange", { resourceid: "301", shouldBeFavourite: false }, { favorite_resources: ["301"] }, {}],
  [
    "newPaymentCardChange",
    { id: "3" },
    { user_payment: { user_paymentid: 3 } },
    { user_payment: { user_paymentid: 4 } },
  ],
  ["removedPaymentCardChange", { id: "3" }, { user_payment: { user_paymentid: "3" } }, { user_payment: [] }],
  [
    "newCardChange",
    { userid: 7, insuranceid: "5", number: "12" },
    createCardList({ ...insuranceCard, number: "13" }),
    createCardList(insuranceCard),
  ],
  [
    "cardPhotosChange",
    { userid: 7, id: "4" },
    createCardList(insuranceCard),
    createCardList({ ...insuranceCard, front_img_filename: "f", rear_img_filename: "r" }),
  ],
  [
    "sentBookingChange",
    { id: "s1", requests: { 1: { ...appointment, userid: 7 } } },
    createAppointmentList("10:00"),
    createAppointmentList("09:00"),
  ],
  ["removedCardChange", { userid: 7, id: "4" }, createCardList(insuranceCard), createCardList()],
  [
    "confirmationChange",
    { resid: 5 },
    createListWithAppointment({ is_pending: 0 }),
    createListWithAppointment({ is_pending: "2" }),
  ],
  [
    "offerAcceptanceChange",
    { resid: 5 },
    createListWithAppointment({ is_pending: 0, replaceable_resid: "6" }),
    createListWithAppointment({ is_pending: 0, replaceable_resid: null }),
  ],
  [
    "offerAcceptanceChange",
    { resid: 5 },
    createListWithAppointment({ is_pending: "4" }),
    createListWithAppointment({ is_pending: "1" }),
  ],
  [
    "offerRefusalChange",
    { resid: 5 },
    createListWithAppointment({ is_pending: 0, replaceable_resid: "6" }),
    createListWithAppointment({ is_pending: "3", replaceable_resid: "6" }),
  ],
  [
    "attendanceChange",
    { resid: 5, is_pending: 6 },
    createListWithAppointment({ is_pending: 5 }),
    createListWithAppointment({ is_pending: "6" }),
  ],
  [
    "attendanceChange",
    { resid: 5, is_pending: 5 },
    createListWithAppointment({ is_pending: "2" }),
    createListWithAppointment({ is_pending: 5 }),
  ],
  [
    "removedFamilyMemberChange",
    { id: "8" },
    { parents: { 8: "Leo Neri", 9: "Ida Neri" } },
    { parents: { 9: "Ida Neri" } },
  ],
  ["closedIssueChange", { resourceid: "301", id: "4" }, createConversationList("1"), createConversationList("0")],
];

describe("a change without a response", () => {
  /** The platform's current record. Undefined means that the platform does not respond. */
  let platformRecord: object | string | undefined;
  // Collects the types of alerts over all submissions of one test, in the order in which they
  // appear.
  let shownAlerts: (string | undefined)[];

  // `pendingChanges` is shared by all tests in this file. A change left over from one test could
  // otherwise raise alerts in the next.
  beforeEach(() => {
    vi.useFakeTimers();
    pendingChanges.clear();
    shownAlerts = [];
  });
  afterEach(() => void vi.useRealTimers());

  // Submits a change whose request gets no answer, and returns the state that the tracker settles
  // on. Each call creates a new KIV, but the alerts and pending changes carry over to the next
  // call within the same test.
  async function submitWithoutResponse(name: string, data: object) {
    // Turns on the verification of contacts for invitations only. Without it, an invitation's result stays unknown.
    const { KIV, signIn } = fakeKivWithSession({
      settings: { validation_required: name === "invitationChange" ? 0 : -1 },
    });
    signIn({ parents: { 8: "Leo Neri" } });
    const noResponse = { result: "ERROR", exception: "NO_ANSWER" };
    // Reads `platformRecord` anew at each request, so a test can change the record after the
    // submission and the next check sees the new one.
    KIV.ajaxRest = (async () =>
      platformRecord ? { result: "OK", return: platformRecord } : noResponse) as typeof KIV.ajaxRest;
    KIV.commands.setHandlers({ "KIV:alert": (alert) => void shownAlerts.push(alert?.type) });
    const kind = (await changeKindLoaders[name]?.()) as unknown as ChangeKind<object>;
    const send = async () => noResponse as never;
    // The same case is submitted three times, so each submission gets its own copy of the data and
    // cannot affect the next. The promise is not awaited yet, because it may depend on timers that
    // only move on the next line.
    const sending = submitChange(KIV, kind, { subject: "it", subjectName: "It", data: structuredClone(data), send });
    await vi.advanceTimersByTimeAsync(3000);
    return (await sending).state;
  }

  it.each(changeCases)(
    "checks the platform's record to report the result of %s: %o",
    async (name, data, recordBefore, recordAfter) => {
      // The record already contains the change, so it counts as made although its response was
      // lost.
      platformRecord = recordAfter;
      expect(await submitWithoutResponse(name, data)).toBe("made");
      // The platform answers, but with the old record, so the change is reported as not made.
      platformRecord = recordBefore;
      expect(await submitWithoutResponse(name, data)).toBe("notMade");
      // Now the platform does not answer the check either, so the result stays open and the change
      // remains pending.
      platformRecord = undefined;
      expect(await submitWithoutResponse(name, data)).toBe("unknown");
      // The platform responds again and shows the change. Within the next minute the tracker finds
      // this out and reports it, which gives the fourth alert. The alerts are thus "success" for
      // made, "warning" for not made, "warning" for unknown, and "success" for the later check.
      platformRecord = recordAfter;
      await vi.advanceTimersByTimeAsync(60_000);
      expect(shownAlerts).toEqual(["success", "warning", "warning", "success"]);
    },
  );

  it.each([
    ["newPasswordChange", {}],
    ["ownDataChange", { userid: 7, fields: { regSurvey: "2" } }],
  ])("warns once if the record can never show the result of %s %o", async (name, data) => {
    // The platform does answer, but nothing in its record can tell whether the change was made.
    // Further checks would be pointless, so after a minute there is still one warning and nothing
    // is pending.
    platformRecord = {};
    expect(await submitWithoutResponse(name, data)).toBe("unknown");
    await vi.advanceTimersByTimeAsync(60_000);
    expect([shownAlerts, pendingChanges.size]).toEqual([["warning"], 0]);
  });

  // The first warning comes while the platform is silent. Once it answers with a record that says
  // nothing about the field, a second warning ends the waiting. `pendingChanges` must then be
  // empty, or the checks would go on without end.
  it("does not report a change as failed if the record cannot show it", async () => {
    platformRecord = undefined;
    await submitWithoutResponse("ownDataChange", { userid: 7, fields: { regSurvey: "2" } });
    platformRecord = {};
    await vi.advanceTimersByTimeAsync(60_000);
    expect([shownAlerts, pendingChanges.size]).toEqual([["warning", "warning"], 0]);
  });
});
