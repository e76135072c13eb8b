/*
 * Follows a deferred request from its start to the platform's answer with a fake KIV, which
 * records pages, alerts and form submissions instead of carrying them out. Tests of
 * `startDeferredRequest` look at the page it opens, its return value and the request it leaves in
 * storage. Tests of `sendDeferredRequestToPlatform` look at the data sent for each service and
 * patient, and at what happens if the page or the user changes while the patient loads. A test
 * that needs a certain patient puts one in the booking draft or passes one with the form values
 * before it sends.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { markPageAsLeft } from "../../core/page/page-left-check.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { createPhoneCallForms } from "../../staff/phone-call-forms.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { getBookingDraft, updateBookingDraftCriteria } from "../booking-draft.ts";
import { buildFallbackDeferredObject } from "../store/deferred-request.ts";
import { findUnsentForm, saveUnsentForm } from "../unsent-forms.ts";
import { getDeferredRequestAlert, sendDeferredRequestToPlatform } from "./send-request.ts";
import { startDeferredRequest } from "./start-request.ts";

/**
 * Shared by the tests and emptied in place before each one, so that a form submitted in one test
 * does not count in the next.
 */
const submittedUrls: string[] = [];
beforeEach(() => {
  submittedUrls.length = 0;
  // Records the target of the form instead of loading a page. This has to be a `function`, because
  // an arrow function would not receive the submitted form as `this`.
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    submittedUrls.push(this.action);
  });
});

const request = { activityid: "303" };
const requestWithClinicForm = {
  ...request,
  kivBookability: 3,
  kivBookabilityOptions: { deferredTarget: "clinic.example/form" },
};

const requestWithUnknownPrescription = { ...request, prescription_code: "050A1", user_idnumber: "X" };

/**
 * By default this is a signed-in patient with id 5, outside a kiosk, whose requests succeed. The
 * given members are spread last and replace whole members, so a test that passes `config` must
 * supply each setting function that its path through the code calls.
 */
function createRequestKiv(members: { [Name in keyof Kiv]?: unknown } = {}) {
  const openedPages: unknown[][] = [];
  const alerts: { type?: string; msg?: string }[] = [];
  const KIV = fakeKiv({
    localStorage: createTestWindowStore(),
    config: {
      isOtuPost: () => false,
      get: () => "en",
      getInstanceConfig: () => undefined,
      isMobile: () => false,
      isInIFrame: () => false,
    },
    log: () => {},
    navigate: () => {},
    getDbName: () => "demo",
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    isKioskKiv: () => false,
    getLoggedUserId: () => "5",
    getLoggedUserData: () => undefined,
    getSessionid: () => "s",
    checkAjaxResponse: () => undefined,
    getMainLoggedUserData: () => ({}),
    // Includes a part that the request page must not keep: `availabilities` becomes `deferred` and
    // `/forceQuery/b%3D2` is removed, which leaves `deferred/query/a%3D1`.
    getCurrentRoute: () => "availabilities/query/a%3D1/forceQuery/b%3D2",
    changePage: (...page: unknown[]) => openedPages.push(page),
    ajaxRest: async () => ({ result: "OK" }),
    ...members,
  });
  // Collects only alerts shown on the current page. An alert that is passed along with a page
  // change is found in `openedPages` instead.
  KIV.commands.setHandler("KIV:alert", (alert) => void alerts.push(alert as (typeof alerts)[number]));
  return { KIV, openedPages, alerts };
}

const visitor = { isLoggedIn: () => false };
/**
 * Has no `isOtuPost`, which is enough here because the user is signed in and so the choice between
 * sign-in and registration is not reached.
 */
const userWithFamily = {
  config: { get: () => "en", allowFamilies: () => true },
  isOneTimeUser: () => false,
  getLoggedUserDataField: () => "ANNA",
};
const summaryPage = ["availabilities", "deferred/query/a%3D1"];
/**
 * The anchor holds the page and route that are to open after the sign-in.
 */
const createSignInPage = (page: string, route: string) => ["login", null, { anchor: { page, route } }];

// Each row gives the KIV members, the request, the summary setting and the page expected to open.
// The setting occurs as text and as a number, and a missing one counts as "show the summary". With
// the setting 0, staff and the family still get the summary because the patient is not known,
// while a visitor signs in first and is sent to the search, which takes up the saved request.
test.each([
  ["the user sees a summary", {}, request, "1", summaryPage],
  ["the user sees a summary if the service has no setting for it", {}, request, undefined, summaryPage],
  [
    "a visitor signs in and then sees a summary",
    visitor,
    request,
    1,
    createSignInPage("availabilities", "deferred/query/a%3D1"),
  ],
  ["a visitor signs in", visitor, request, "0", createSignInPage("search", "deferred")],
  [
    "a visitor signs in, even if the clinic has its own form",
    visitor,
    requestWithClinicForm,
    0,
    createSignInPage("search", "deferred"),
  ],
  ["staff select the patient", { isAdminLoggedIn: () => true }, request, "0", summaryPage],
  [
    "staff select the patient, even if the clinic has its own form",
    { isAdminLoggedIn: () => true },
    requestWithClinicForm,
    0,
    summaryPage,
  ],
  [
    "the user selects the patient if the prescription belongs to nobody in the family",
    userWithFamily,
    requestWithUnknownPrescription,
    "0",
    summaryPage,
  ],
])("before a request is sent, %s", async (_, members, deferredObject, showSummary, expected) => {
  const { KIV, openedPages } = createRequestKiv(members);
  expect(await startDeferredRequest(KIV, { deferredObject, showSummary })).toBe(false);
  expect(openedPages).toEqual([expected]);
  // The stored request is a copy with the language added. The fake `config.get` returns "en" for
  // any setting.
  expect(KIV.localStorage.get("deferredObject")).toEqual({ ...deferredObject, lang: "en" });
  expect(submittedUrls).toEqual([]);
});

test.each([
  ["is kept for patients", false],
  ["is deleted for staff, because it may belong to an earlier caller", true],
])("when a request starts, a draft that names no patient %s", async (_, isStaff) => {
  const { KIV } = createRequestKiv({ isAdminLoggedIn: () => isStaff });
  if (isStaff) KIV.localStorage.set("phoneCallId", "1");
  // Set in both rows, because the start function calls `deleteWithoutPatient` for patients too.
  // The rows differ only in the staff sign-in and the phone call id, so these must decide whether
  // the draft is deleted.
  KIV.phoneCallForms = createPhoneCallForms(KIV);
  saveUnsentForm(KIV, "request", undefined, { activityid: "303", patientId: undefined, values: {} }, []);
  // The summary has to be on, since drafts without a patient are deleted only on the way to the
  // summary page.
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 1 });
  expect(findUnsentForm(KIV, "request") !== undefined).toBe(!isStaff);
});

test("opens the clinic's own form at once for signed-in users", async () => {
  const { KIV } = createRequestKiv();
  // Returns an object as if the window had opened. A browser that blocks the window returns null.
  vi.spyOn(window, "open").mockReturnValue({} as Window);
  expect(await startDeferredRequest(KIV, { deferredObject: requestWithClinicForm, showSummary: 0 })).toBe(true);
  expect(submittedUrls).toEqual(["https://clinic.example/form"]);
});

test("opens the clinic's own form with the patient's data, and only if these could be loaded", async () => {
  const sentNames: (string | undefined)[] = [];
  // Replaces the implementation that is set before each test, so here the patient's first name is
  // recorded and `submittedUrls` stays empty.
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    sentNames.push(this.querySelector<HTMLInputElement>("[name=requested_for_fname]")?.value);
  });
  vi.spyOn(window, "open").mockReturnValue({} as Window);
  const { KIV } = createRequestKiv({ getLoggedUserData: () => ({ fname: "Anna", parents: { 8: "Leo" } }) });
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid: "8" } });
  // Each attempt to load the patient takes the next response. The first one fails, so no form may
  // be submitted. The second one succeeds, and the form must name Leo, the chosen patient, and not
  // Anna, who is signed in.
  const responses = [{ result: "ERROR", msg: "Busy" }, { result: "OK" }];
  const familyMember = { get: (name: string) => (name === "fname" ? "Leo" : ""), fetch: async () => responses.shift() };
  KIV.reqres.setHandlers({ "user:entity:new": () => familyMember as never });
  expect(await startDeferredRequest(KIV, { deferredObject: requestWithClinicForm, showSummary: 0 })).toBe(false);
  expect(sentNames).toEqual([]);
  expect(await startDeferredRequest(KIV, { deferredObject: requestWithClinicForm, showSummary: 0 })).toBe(true);
  expect(sentNames).toEqual(["Leo"]);
});

// Each row gives the platform's response, the expected return value and the types of the alerts.
// An empty response counts as sent. A missing answer returns false like a refusal, but gives a
// warning instead of an error.
test.each([
  ["shows success if the clinic accepts the request", async () => ({ result: "OK" }), true, ["success"]],
  ["shows success if the response is empty", async () => undefined, true, ["success"]],
  ["shows an error if the clinic refuses the request", async () => ({ result: "ERROR", msg: "No" }), false, ["danger"]],
  [
    "shows a warning if there is no response",
    async () => ({ result: "ERROR", exception: "NO_ANSWER" }),
    false,
    ["warning"],
  ],
  [
    "shows an error if the clinic's system fails",
    async () => ({ result: "EXCEPTION", exception: "PROVIDER_X" }),
    false,
    ["danger"],
  ],
  ["shows no alert if the session has expired", async () => ({ exception: "VELQUIN_NOT_LOGGED_IN" }), false, []],
])("after sending a request, %s", async (_, ajaxRest, expected, expectedAlertTypes) => {
  const { KIV, alerts, openedPages } = createRequestKiv({ ajaxRest });
  expect(await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 })).toBe(expected);
  expect(alerts.map(({ type }) => type)).toEqual(expectedAlertTypes);
  // Outside a kiosk and without `endsSearch` the user stays on the page, whatever the result.
  expect(openedPages).toEqual([]);
});

test("ends the kiosk session after a request, unless the clinic has refused it", async () => {
  // Refuses the first request and accepts those after it.
  const ajaxRest = vi.fn().mockResolvedValueOnce({ result: "ERROR", msg: "No" }).mockResolvedValue({ result: "OK" });
  const { KIV, openedPages } = createRequestKiv({ isKioskKiv: () => "7", ajaxRest });
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 });
  expect(openedPages).toEqual([]);
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 });
  // The match also checks the length of the list, so the refused request has added no page. The
  // success alert travels with the page change, because the page that sent the request is left.
  expect(openedPages).toMatchObject([["availabilities", "kiosk/request", { alert: { type: "success" } }]]);
});

test("sends one request for each service, and retries only those that have failed", async () => {
  const sentRequests: [string | undefined, Record<string, unknown>][] = [];
  let isBusy = true;
  const patient = { fname: "Ugo", lname: "Sartori", birthday_formatted: "14/02/1983" };
  // Loading the patient is answered but not recorded. Each accepted request gets the number of
  // requests recorded so far as its id, which is why the second attempt below returns the ids 2
  // and 3 after service 303 has received 1.
  const ajaxRest = async ({ searchPath, ajax }: RequestOptions) => {
    if (searchPath === "users/1001") return { result: "OK", return: patient };
    if (isBusy && searchPath?.includes("305")) return { result: "ERROR", msg: "Busy" };
    sentRequests.push([searchPath, ajax?.data as Record<string, unknown>]);
    return { result: "OK", return: sentRequests.length };
  };
  const { KIV } = createRequestKiv({ ajaxRest, isAdminLoggedIn: () => true });
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid: "1001" } });
  // Only the main service has a location. The check at the end expects it in the requests for the
  // other two as well.
  const requestForServices = {
    activityid: "303",
    activityTitle: "Visit",
    areaid: "1",
    others: [
      { activityid: "305", activityTitle: "Laser" },
      { activityid: "306", activityTitle: "Check" },
    ],
  };
  const formValues = { activityTitle: "Visit", custom_0: "Yes" };
  const filledForm = { formValues, patientId: "1001" };
  // Service 303 is accepted and 305 is refused. Sending stops there: 306 would have been accepted
  // and recorded now, but it appears only after the retry.
  const result = await sendDeferredRequestToPlatform(KIV, requestForServices, filledForm);
  expect(result).toMatchObject({ kind: "refused", msg: "Busy" });
  // The message names both services. Otherwise the user might request the first one again.
  expect(getDeferredRequestAlert(result)?.msg).toBe("Ugo Sartori (14/02/1983): Kiv Request Partly Sent Busy");
  // Changes only the kind of the result. The text then says that the answer is missing, and leaves
  // out "Busy" although the result still contains it.
  expect(getDeferredRequestAlert({ ...result, kind: "unknown" })).toMatchObject({
    msg: "Ugo Sartori (14/02/1983): Kiv Request Partly Unanswered",
  });
  // The accepted service is remembered in the draft, apart from the part that is still to be sent.
  expect(getBookingDraft(KIV, "receivedServiceIds")).toEqual(["303"]);
  isBusy = false;
  const { missingPart } = result as { missingPart: typeof requestForServices };
  expect(await sendDeferredRequestToPlatform(KIV, missingPart, filledForm)).toMatchObject({
    kind: "sent",
    id: 2,
    otherIds: [3],
  });
  // Each service keeps its own title, even though the form values contain "Visit". Service 303
  // occurs once, so the retry has not sent it again.
  expect(sentRequests.map(([path, data]) => [path, data.activityTitle])).toEqual([
    ["activities/303/_apprequest", "Visit"],
    ["activities/305/_apprequest", "Laser"],
    ["activities/306/_apprequest", "Check"],
  ]);
  for (const [, data] of sentRequests)
    expect(data).toMatchObject({ custom_0: "Yes", areaid: "1", requested_for_userid: "1001" });
});

// Each row gives the search criteria and the fields expected from them. A single location takes
// precedence over the province, and a list counts as a location only if it has exactly one entry.
test.each([
  ["a location in a list", { areaid: ["1"], areaTitle: "Centro" }, { areaid: "1", areaTitle: "Centro" }],
  ["a single location", { areaid: "1", province: "Verona" }, { areaid: "1" }],
  ["no location if there are several", { areaid: ["1", "2"] }, {}],
  ["a province", { areaid: "", province: "Verona" }, { areaProvince: "Verona" }],
  ["a doctor", { resourceid: "3", resourceName: "Dr. Rossi" }, { resourceid: "3", resourceName: "Dr. Rossi" }],
  ["a prescription", { prescription_code: "050A1", user_idnumber: "X" }, { prescription_code: "050A1" }],
])("the request contains the search criteria: %s", (_, criteria, expected) => {
  const deferredRequest = buildFallbackDeferredObject(createRequestKiv().KIV, {
    querystring: { activityid: "303", ...criteria },
  });
  const names = ["areaid", "areaTitle", "areaProvince", "resourceid", "resourceName", "prescription_code"] as const;
  // Drops empty values, so a field may be missing or blank where a row does not list it. Fields
  // outside `names` are not compared.
  const nonEmptyFields = Object.entries(pickKeys(deferredRequest, names)).filter(([, value]) => value);
  expect(Object.fromEntries(nonEmptyFields)).toEqual(expected);
});

test("sends a prescription only for its own patient", async () => {
  const sentRequests: unknown[] = [];
  const { KIV } = createRequestKiv({
    config: { get: () => "en", allowFamilies: () => true, getInstanceConfig: () => undefined },
    isOneTimeUser: () => false,
    getLoggedUserDataField: () => "ANNA",
    getLoggedUserData: () => ({ fname: "Anna", parents: { 8: "Leo" }, parents_info: { 8: { idnumber: "LEO" } } }),
    ajaxRest: async ({ ajax }: RequestOptions) => {
      const { requested_for_userid, prescription_code } = (ajax?.data ?? {}) as Record<string, unknown>;
      sentRequests.push([requested_for_userid, prescription_code]);
      return { result: "OK" };
    },
  });
  // The id number is that of relative 8. Without form values the request therefore goes out for
  // patient 8 with the prescription. With patient 5 chosen in the form, the prescription code has
  // to be left out.
  const requestWithPrescription = { ...request, prescription_code: "050A1", user_idnumber: "LEO" };
  await sendDeferredRequestToPlatform(KIV, requestWithPrescription);
  await sendDeferredRequestToPlatform(KIV, requestWithPrescription, { formValues: {}, patientId: "5" });
  expect(sentRequests).toEqual([
    ["8", "050A1"],
    ["5", undefined],
  ]);
});

test("reports that the user has left while the patient was loading, so that no other page opens", async () => {
  const ajaxRest = async ({ searchPath }: RequestOptions) => {
    // The page is left while the patient loads, before the request goes out. The request is still
    // sent, and `isStillOnPage` tells the caller not to change the page the user is on now.
    if (searchPath === "users/1001") markPageAsLeft();
    return { result: "OK" };
  };
  const { KIV } = createRequestKiv({ ajaxRest, isAdminLoggedIn: () => true });
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid: "1001" } });
  const { kind, requestContext } = await sendDeferredRequestToPlatform(KIV, request);
  expect([kind, requestContext?.isStillOnPage()]).toEqual(["sent", false]);
});

test("sends no request if another user has signed in meanwhile", async () => {
  const sentRequests: unknown[] = [];
  let userid = "5";
  const ajaxRest = async ({ searchPath, ajax }: RequestOptions) => {
    // `getLoggedUserId` reads this variable at each call, so user 5 starts the request and user 6
    // is signed in once the patient has loaded.
    if (searchPath === "users/1001") userid = "6";
    if (ajax?.options?.method === "POST") sentRequests.push(searchPath);
    return { result: "OK" };
  };
  const { KIV, alerts } = createRequestKiv({ ajaxRest, isAdminLoggedIn: () => true, getLoggedUserId: () => userid });
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid: "1001" } });
  expect([await sendDeferredRequestToPlatform(KIV, request), sentRequests, alerts]).toEqual([
    { kind: "handled" },
    [],
    [],
  ]);
});

test("uses a separate subject for the same request for another patient", async () => {
  const { KIV } = createRequestKiv({ ajaxRest: async () => ({ result: "ERROR", exception: "NO_ANSWER" }) });
  const changeSubjects: string[] = [];
  KIV.on("change:begins", (subject) => void changeSubjects.push(subject));
  for (const patientId of ["5", "8", "5"])
    await sendDeferredRequestToPlatform(KIV, request, { formValues: {}, patientId });
  // Patient 5 comes up twice and must give the same subject both times, while patient 8 gives
  // another. This makes two different subjects.
  expect(new Set(changeSubjects).size).toBe(2);
});
