/*
 * Runs the start and the sending of a deferred request against a fake `Kiv`, and checks what comes
 * out: page changes, alerts, submitted forms, REST calls and stored visit data. `open` builds that
 * instance for a signed-in patient, and a test overrides the members on which its case turns.
 * Outcomes are checked along with the side effects, because `startDeferredRequest` returns false
 * both when it leads to another page and when the sending fails.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { noteLeftPage } from "../../core/page/left-page.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { buildFallbackDeferredObject } from "../store/deferred.ts";
import { noteAnswer, readVisit } from "../visit.ts";
import { alertOf, sendRequest } from "./sending.ts";
import { startDeferredRequest } from "./starting.ts";

/**
 * Shared by the tests and emptied in place before each, so that a form posted in one does not
 * count in the next.
 */
const posted: string[] = [];
beforeEach(() => {
  posted.length = 0;
  // Needs a regular function, since the submitted form can be reached only as `this`.
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    posted.push(this.action);
  });
});

const request = { activityid: "303" };
/**
 * With `kivBookability: 3` the request takes the `hasOwnForm` branch. The target has no scheme
 * here, and the form is expected to post to it under https.
 */
const ownForm = { ...request, kivBookability: 3, kivBookabilityOptions: { deferredTarget: "clinic.example/form" } };

/**
 * The id number "X" differs from the "ANNA" of `withFamily`, so the prescription belongs to nobody
 * known and the person has to be asked for.
 */
const strangers = { ...request, prescription_code: "050A1", user_idnumber: "X" };

/**
 * `members` is spread last and replaces whole members: a case that passes its own `config` loses
 * the default `isOtuPost` and the rest, and must bring what its path calls. `visits` and `alerts`
 * fill while the code runs, so read them after awaiting it.
 */
function open(members: { [Name in keyof Kiv]?: unknown } = {}) {
  const visits: unknown[][] = [];
  const alerts: { type?: string; msg?: string }[] = [];
  const KIV = fakeKiv({
    localStorage: windowStore(),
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
    // `requestPage` turns this into "deferred/query/a%3D1": the leading "availabilities" becomes
    // "deferred", and the `forceQuery` pair is dropped. `toPage` relies on it.
    getCurrentRoute: () => "availabilities/query/a%3D1/forceQuery/b%3D2",
    changePage: (...visit: unknown[]) => visits.push(visit),
    ajaxRest: async () => ({ result: "OK" }),
    ...members,
  });
  KIV.commands.setHandler("KIV:alert", (alert) => void alerts.push(alert as (typeof alerts)[number]));
  return { KIV, visits, alerts };
}

const visitor = { isLoggedIn: () => false };
const withFamily = {
  config: { get: () => "en", allowFamilies: () => true },
  isOneTimeUser: () => false,
  getLoggedUserDataField: () => "ANNA",
};
const toPage = ["availabilities", "deferred/query/a%3D1"];
/**
 * The anchor holds the page to go on to after signing in, which depends on whether the summary was
 * due or the request was ready to go.
 */
const signIn = (page: string, route: string) => ["login", null, { anchor: { page, route } }];

// "1" and undefined both count as not 0 and lead to the summary; "0" and 0 do not. The last three
// rows pass 0 and still get there, because it is not yet known for whom the request is.
test.each([
  ["over the summary", {}, request, "1", toPage],
  ["over the summary where nothing is said of it", {}, request, undefined, toPage],
  ["a visitor signs in before the summary", visitor, request, 1, signIn("availabilities", "deferred/query/a%3D1")],
  ["a visitor signs in before it is sent", visitor, request, "0", signIn("search", "deferred")],
  ["a visitor signs in before the clinic's form", visitor, ownForm, 0, signIn("search", "deferred")],
  ["staff say for whom first", { isAdminLoggedIn: () => true }, request, "0", toPage],
  ["staff say for whom before the clinic's form", { isAdminLoggedIn: () => true }, ownForm, 0, toPage],
  ["whoever has a prescription of nobody in the family says whose", withFamily, strangers, "0", toPage],
])("a request starts: %s", async (_, members, deferredObject, showSummary, expected) => {
  const { KIV, visits } = open(members);
  expect(await startDeferredRequest(KIV, { deferredObject, showSummary })).toBe(false);
  expect(visits).toEqual([expected]);
  // The stored request gains `lang`; the fake `config.get` answers "en" whatever name it is asked
  // for.
  expect(KIV.localStorage.get("deferredObject")).toEqual({ ...deferredObject, lang: "en" });
  expect(posted).toEqual([]);
});

test.each([
  ["a patient has written waits for them", false],
  ["staff have written must not reach the next caller", true],
])("a request for nobody yet: what %s", async (_, isStaff) => {
  const { KIV } = open({ isAdminLoggedIn: () => isStaff });
  // With `requestedFor` undefined the form belongs to nobody. `startDeferredRequest` then clears
  // it when staff are signed in, and leaves it for a patient.
  KIV.localStorage.set("deferredAnswers", { activityid: "303", requestedFor: undefined, answers: {} });
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 1 });
  expect(KIV.localStorage.has("deferredAnswers")).toBe(!isStaff);
});

test("the clinic's own form opens at once for whoever is signed in", async () => {
  const { KIV } = open();
  vi.spyOn(window, "open").mockReturnValue({} as Window);
  expect(await startDeferredRequest(KIV, { deferredObject: ownForm, showSummary: 0 })).toBe(true);
  expect(posted).toEqual(["https://clinic.example/form"]);
});

test("the clinic's own form learns for whom it is, or does not open", async () => {
  const fields: (string | undefined)[] = [];
  // Replaces the shared mock for this test, to record a field of the form instead of its address.
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    fields.push(this.querySelector<HTMLInputElement>("[name=requested_for_fname]")?.value);
  });
  vi.spyOn(window, "open").mockReturnValue({} as Window);
  const { KIV } = open({ getLoggedUserData: () => ({ fname: "Anna", parents: { 8: "Leo" } }) });
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid: "8" } });
  const answers = [{ result: "ERROR", msg: "Busy" }, { result: "OK" }];
  // The record fails on its first fetch and succeeds on the second. So the first start posts
  // nothing and returns false, and the second posts the form with "Leo".
  const leo = { get: (name: string) => (name === "fname" ? "Leo" : ""), fetch: async () => answers.shift() };
  KIV.reqres.setHandlers({ "user:entity:new": () => leo as never });
  expect(await startDeferredRequest(KIV, { deferredObject: ownForm, showSummary: 0 })).toBe(false);
  expect(fields).toEqual([]);
  expect(await startDeferredRequest(KIV, { deferredObject: ownForm, showSummary: 0 })).toBe(true);
  expect(fields).toEqual(["Leo"]);
});

// The last two columns are the returned value and the alert types. No answer body at all counts as
// accepted, `NO_ANSWER` warns where a refusal gives danger, and a session that is over returns
// false without an alert from here.
test.each([
  ["accepted", async () => ({ result: "OK" }), true, ["success"]],
  ["taken without a word", async () => undefined, true, ["success"]],
  ["refused", async () => ({ result: "ERROR", msg: "No" }), false, ["danger"]],
  ["lost", async () => ({ result: "ERROR", exception: "NO_ANSWER" }), false, ["warning"]],
  ["refused by an exception", async () => ({ result: "EXCEPTION", exception: "PROVIDER_X" }), false, ["danger"]],
  ["sent in a session that is over", async () => ({ exception: "VELQUIN_NOT_LOGGED_IN" }), false, []],
])("a request that is sent at once: %s", async (_, ajaxRest, expected, types) => {
  const { KIV, alerts, visits } = open({ ajaxRest });
  expect(await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 })).toBe(expected);
  expect(alerts.map(({ type }) => type)).toEqual(types);
  // Without a kiosk or `endsSearch` the outcome is told in place, so no page change is expected
  // even on success.
  expect(visits).toEqual([]);
});

test("on a kiosk a person's turn ends with the request, unless the clinic has refused it", async () => {
  // The first call is refused, so `isSent` is false and the person stays on the page. The later
  // one is accepted and goes through `goOnAfterRequest`, which takes the alert along to the next
  // page.
  const ajaxRest = vi.fn().mockResolvedValueOnce({ result: "ERROR", msg: "No" }).mockResolvedValue({ result: "OK" });
  const { KIV, visits } = open({ isKioskKiv: () => "7", ajaxRest });
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 });
  expect(visits).toEqual([]);
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 });
  expect(visits).toMatchObject([["availabilities", "kiosk/request", { alert: { type: "success" } }]]);
});

test("several services are asked for one by one, for the chosen patient, and only the rest once more", async () => {
  const sent: [string | undefined, Record<string, unknown>][] = [];
  let isBusy = true;
  const patient = { fname: "Ugo", lname: "Sartori", birthday_formatted: "14/02/1983" };
  // The patient lookup returns early and a refusal is not recorded, so `sent` holds accepted
  // requests only. Its length serves as the id: 303 gets 1, then 305 gets 2 and 306 gets 3.
  const ajaxRest = async ({ searchPath, ajax }: RequestOptions) => {
    if (searchPath === "users/1001") return { result: "OK", return: patient };
    if (isBusy && searchPath?.includes("305")) return { result: "ERROR", msg: "Busy" };
    sent.push([searchPath, ajax?.data as Record<string, unknown>]);
    return { result: "OK", return: sent.length };
  };
  const { KIV } = open({ ajaxRest, isAdminLoggedIn: () => true });
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid: "1001" } });
  const several = {
    activityid: "303",
    activityTitle: "Visit",
    areaid: "1",
    others: [
      { activityid: "305", activityTitle: "Laser" },
      { activityid: "306", activityTitle: "Check" },
    ],
  };
  const answers = { activityTitle: "Visit", custom_0: "Yes" };
  const filledIn = { answers, requestedFor: "1001" };
  // 303 is accepted and 305 refused, which ends the round before 306 is tried. Were 306 tried as
  // well, it would stand before 305 in `sent`.
  const outcome = await sendRequest(KIV, several, filledIn);
  expect(outcome).toMatchObject({ kind: "refused", msg: "Busy" });
  // Both are named, so that nobody asks twice for what the clinic has.
  expect(alertOf(outcome)?.msg).toBe("Ugo Sartori (14/02/1983): Kiv Request Partly Sent Busy");
  // The outcome still carries "Busy", but an unanswered one is told without it.
  expect(alertOf({ ...outcome, kind: "unanswered" })).toMatchObject({
    msg: "Ugo Sartori (14/02/1983): Kiv Request Partly Unanswered",
  });
  expect(readVisit(KIV, "asked")).toEqual(["303"]);
  isBusy = false;
  const { left } = outcome as { left: typeof several };
  // `left` holds 305 and 306, so sending it does not ask for 303 again. The first of the rest
  // gives `id`, the others `otherIds`.
  expect(await sendRequest(KIV, left, filledIn)).toMatchObject({ kind: "sent", id: 2, otherIds: [3] });
  expect(sent.map(([path, data]) => [path, data.activityTitle])).toEqual([
    ["activities/303/_apprequest", "Visit"],
    ["activities/305/_apprequest", "Laser"],
    ["activities/306/_apprequest", "Check"],
  ]);
  // `areaid` stands only on the first service and the answers are given once, yet both go with
  // every request. The title does not: 305 is sent as "Laser", although the answers say "Visit".
  for (const [, data] of sent)
    expect(data).toMatchObject({ custom_0: "Yes", areaid: "1", requested_for_userid: "1001" });
});

// A list of one place counts as that place, and two places name none. A province is passed on only
// where no place is given.
test.each([
  ["a place in a list", { areaid: ["1"], areaTitle: "Centro" }, { areaid: "1", areaTitle: "Centro" }],
  ["a place alone", { areaid: "1", province: "Verona" }, { areaid: "1" }],
  ["several places", { areaid: ["1", "2"] }, {}],
  ["a province", { areaid: "", province: "Verona" }, { areaProvince: "Verona" }],
  ["a doctor", { resourceid: "3", resourceName: "Dr. Rossi" }, { resourceid: "3", resourceName: "Dr. Rossi" }],
  ["a prescription", { prescription_code: "050A1", user_idnumber: "X" }, { prescription_code: "050A1" }],
])("the clinic hears that a search was for %s", (_, criteria, expected) => {
  const asked = buildFallbackDeferredObject(open().KIV, { querystring: { activityid: "303", ...criteria } });
  const names = ["areaid", "areaTitle", "areaProvince", "resourceid", "resourceName", "prescription_code"] as const;
  // Empty values are dropped, so a row does not tell a field left out from one left blank.
  const told = Object.entries(pickKeys(asked, names)).filter(([, value]) => value);
  expect(Object.fromEntries(told)).toEqual(expected);
});

test("a prescription is for its own patient, and does not go along for another one", async () => {
  const sent: unknown[] = [];
  const { KIV } = open({
    config: { get: () => "en", allowFamilies: () => true, getInstanceConfig: () => undefined },
    isOneTimeUser: () => false,
    getLoggedUserDataField: () => "ANNA",
    // The prescription's "LEO" matches the id number of family member 8, so without a chosen
    // person the request goes out for "8" with its code. Once "5" is chosen, the code is left out.
    getLoggedUserData: () => ({ fname: "Anna", parents: { 8: "Leo" }, parents_info: { 8: { idnumber: "LEO" } } }),
    ajaxRest: async ({ ajax }: RequestOptions) => {
      const { requested_for_userid, prescription_code } = (ajax?.data ?? {}) as Record<string, unknown>;
      sent.push([requested_for_userid, prescription_code]);
      return { result: "OK" };
    },
  });
  const prescribed = { ...request, prescription_code: "050A1", user_idnumber: "LEO" };
  await sendRequest(KIV, prescribed);
  await sendRequest(KIV, prescribed, { answers: {}, requestedFor: "5" });
  expect(sent).toEqual([
    ["8", "050A1"],
    ["5", undefined],
  ]);
});

test("whoever leaves while the patient is being looked up is not led away by the answer", async () => {
  const ajaxRest = async ({ searchPath }: RequestOptions) => {
    // The page is left during the lookup, before the request goes out. It is still sent, but
    // `isHere()` is false, by which a caller can tell not to change the page.
    if (searchPath === "users/1001") noteLeftPage();
    return { result: "OK" };
  };
  const { KIV } = open({ ajaxRest, isAdminLoggedIn: () => true });
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid: "1001" } });
  const { kind, sender } = await sendRequest(KIV, request);
  expect([kind, sender?.isHere()]).toEqual(["sent", false]);
});

test("nothing is asked for in the name of whoever has signed in meanwhile", async () => {
  const sent: unknown[] = [];
  let userid = "5";
  const ajaxRest = async ({ searchPath, ajax }: RequestOptions) => {
    // The signed-in user changes from "5" to "6" in the middle of the lookup. `getLoggedUserId`
    // reads the variable at each call, so the code can notice before it posts.
    if (searchPath === "users/1001") userid = "6";
    // Only a POST is recorded, so the lookup itself does not count as a request.
    if (ajax?.options?.method === "POST") sent.push(searchPath);
    return { result: "OK" };
  };
  const { KIV, alerts } = open({ ajaxRest, isAdminLoggedIn: () => true, getLoggedUserId: () => userid });
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid: "1001" } });
  expect([await sendRequest(KIV, request), sent, alerts]).toEqual([{ kind: "told" }, [], []]);
});

test("the same request for another person leaves what was said of the first", async () => {
  const { KIV } = open({ ajaxRest: async () => ({ result: "ERROR", exception: "NO_ANSWER" }) });
  const begun: string[] = [];
  KIV.on("change:begins", (matter) => void begun.push(matter));
  // The first and third sendings are for the same person and share a matter, while "8" has its
  // own: three sendings, two different matters.
  for (const requestedFor of ["5", "8", "5"]) await sendRequest(KIV, request, { answers: {}, requestedFor });
  expect(new Set(begun).size).toBe(2);
});
