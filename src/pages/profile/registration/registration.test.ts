/*
 * Runs the registration functions against a fake clinic, and checks which steps the user would see
 * and in which order. `createClinic` supplies one fixed response, a store and a form, and its
 * parts add their steps to a shared `events` list that many tests compare as a whole. The tests of
 * the invitation field and of a repeated registration need fewer platform methods, so they build a
 * small fake themselves.
 */
import Cookies from "js-cookie";
import { describe, expect, it, vi } from "vitest";
import { markPageAsLeft } from "../../../core/page/page-left-check.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { FormValues } from "../form/index.tsx";
import { selectCorrectVerificationField } from "../invitation/index.ts";
import { newProfile } from "./index.tsx";
import { findRecordOfPreviousAttempt } from "./registration-changes.ts";
import { registerAsOneTimeUser, registerExternalUser, saveNewUser } from "./save-registration.ts";

/** Creates a clinic that records in `events` what the user would see, in order. */
function createClinic(
  response: Partial<ResponseEnvelope> | undefined,
  { verifiesContacts = true, anchorPage = "" } = {},
) {
  const events: unknown[] = [];
  const createEventRecorder =
    (name: string) =>
    (...details: unknown[]) =>
      void events.push([name, ...details]);
  const storedValues: Record<string, unknown> = { anchorPage };
  // Without a response, the promise rejects with no reason. It is created only when `save` is
  // called, so an unused one cannot cause an unhandled rejection.
  const save = vi.fn(() => (response ? Promise.resolve(response) : Promise.reject()));
  const KIV = fakeKiv({
    TM: { blockLoading: () => {}, unblockLoading: () => {} },
    request: () => ({ save }),
    // The duplicate check goes through here and gets the same response as `save`. If that is
    // undefined, the check finds no known person, and the registration continues without a
    // question to the visitor.
    ajaxRest: async () => response,
    getDbName: () => "demo",
    getLoggedUserId: () => undefined,
    getSessionid: () => undefined,
    isLoggedIn: () => false,
    isKioskKiv: () => false,
    localStorage: {
      // A method instead of an arrow function, because `this` must be the storage itself. Values
      // of the user section thus land in `storedValues` too.
      findUserSection() {
        return this;
      },
      get: (key: string) => storedValues[key],
      has: (key: string) => storedValues[key] !== undefined,
      set: (key: string | object, value: unknown) =>
        Object.assign(storedValues, typeof key === "string" ? { [key]: value } : key),
      unset: (...keys: string[]) => {
        for (const key of keys) delete storedValues[key];
      },
    },
    config: {
      // Gives "en" for every key, so a form with the language "it" counts as a change of language.
      get: () => "en",
      getInstanceConfig: () => undefined,
      isPatientValidationConfigEnabled: () => verifiesContacts,
      isOtuPost: () => false,
    },
    LM: { doLogin: async (data: unknown) => createEventRecorder("sign in")(data) },
    setLastPage: () => {},
    // Leaves out the other user fields, because `validated` depends on the current time and would
    // break an exact comparison.
    setSession: (sessionid: string, user: Record<string, unknown>) =>
      events.push(["session", sessionid, user?.memberid]),
    isValidationEnabled: () => false,
    isLoggedUserValidated: () => true,
    changePage: createEventRecorder("page"),
  });
  const markSaved = () => Boolean(createEventRecorder("saved")());
  const form = {
    values: {},
    showErrors: createEventRecorder("errors"),
    markSaved,
    clearPassword: () => {},
    sendAgain: () => {},
  };
  KIV.commands.setHandler("KIV:alert", (alert) => events.push(["alert", alert?.msg]));
  return { KIV, events, storedValues, form };
}

const anaData: FormValues = { fname: "Ana", phone: "", email: "ana@x.example", password: "Secret-1", privacy: true };

describe("after the registration", () => {
  it("signs the user in at once if the clinic verifies contacts", async () => {
    const { KIV, events, storedValues, form } = createClinic({ result: "OK", return: "9" });
    await saveNewUser(KIV, anaData, form);
    expect(events).toEqual([
      ["saved"],
      ["sign in", { user: "ana@x.example", password: "Secret-1", wait_for_requested: 1 }],
    ]);
    expect(storedValues.fromRegister).toBe("ana@x.example");
  });

  // The second column is the stored `anchorPage`. If it is empty, the sign-in page gets the search
  // as its anchor. With "availabilities", no anchor is expected in the options.
  it.each([
    ["the search", "", { anchor: { page: "search" } }],
    ["the free slots that required the registration", "availabilities", {}],
  ])(
    "opens the sign-in and then %s, if the clinic does not verify contacts",
    async (_, anchorPage, expectedOptions) => {
      const { KIV, events, form } = createClinic(
        { result: "OK", return: "9" },
        { verifiesContacts: false, anchorPage },
      );
      await saveNewUser(KIV, { ...anaData, language: "it" }, form);
      expect(events).toEqual([["saved"], ["page", "login", null, { ...expectedOptions, language: "it" }]]);
    },
  );

  it("opens the session of a one-time user, or shows why there is none", async () => {
    const oneTimeData = { ...anaData, onetime_user: "1" };
    const acceptedClinic = createClinic({ result: "OK", return: { sessionid: "s1", memberid: "9" } });
    await registerAsOneTimeUser(acceptedClinic.KIV, oneTimeData, acceptedClinic.form);
    // The session opens before the page changes. The form is marked as saved last, once
    // `openOneTimeSessionAndLeavePage` has returned true.
    expect(acceptedClinic.events).toEqual([["session", "s1", "9"], ["page", "search"], ["saved"]]);
    // The result is "OK", but without `sessionid` and `memberid` it counts as a refusal: an alert
    // appears, and the form is not marked as saved.
    const refusedClinic = createClinic({ result: "OK", msg: "Not today", return: {} });
    await registerAsOneTimeUser(refusedClinic.KIV, oneTimeData, refusedClinic.form);
    expect(refusedClinic.events).toEqual([["alert", "Not today"]]);
  });

  it("opens no session if a one-time user has left the page, but shows an alert", async () => {
    const { KIV, events, form } = createClinic(undefined);
    const save = async () => {
      // Leaves the page during the request. If this happened earlier, `registerAsOneTimeUser`
      // would stop before sending the registration.
      markPageAsLeft();
      // The response sets a session cookie.
      Cookies.set("sessionid", "s1", { path: "/" });
      return { result: "OK", return: { sessionid: "s1", memberid: "9" } };
    };
    Object.assign(KIV, { request: () => ({ save }) });
    await registerAsOneTimeUser(KIV, { ...anaData, onetime_user: "1" }, form);
    // Requires the subject name in front of the text, so that a user on another page can tell whom
    // the alert concerns.
    expect(events).toEqual([["alert", expect.stringMatching(/^Ana: .*Left/)]]);
    expect(Cookies.get("sessionid")).toBeUndefined();
  });

  it("keeps the form after a refusal", async () => {
    const { KIV, form, events } = createClinic({ result: "ERROR", msg: "No" });
    await saveNewUser(KIV, anaData, form);
    expect(events).toEqual([["alert", "No"]]);
  });
});

// The first identity forces a page, so `fromRegister` stays unset. Without a forced page, the
// phone "123" from the response is stored, and the search opens with an undefined route.
it.each([
  [
    "the requested page",
    { user: {}, forcedPage: "dossier", forcedRoute: "dossier/5" },
    ["page", "dossier", "dossier/5"],
    undefined,
  ],
  ["the search if no page was requested", { user: {} }, ["page", "search", undefined], "123"],
])("after an external sign-in, opens %s", async (_, identity, page, fromRegister) => {
  const { KIV, events, storedValues, form } = createClinic({
    result: "OK",
    sessionid: "s1",
    return: { memberid: "9", phone: "123" },
  });
  await registerExternalUser(KIV, "token", anaData, identity, form);
  const alert = expect.objectContaining({ type: "success" });
  expect(events).toEqual([["saved"], ["session", "s1", "9"], [...page, { alert, replace: true }]]);
  expect(storedValues.fromRegister).toBe(fromRegister);
});

it("returns a one-time user to the free slots that required the registration", async () => {
  const { KIV, form } = createClinic(
    { result: "OK", return: { sessionid: "s1", memberid: "9" } },
    { anchorPage: "availabilities" },
  );
  const goToAnchorPage = vi.fn();
  // The stored "availabilities" makes `shouldReturn` true, so `goToAnchorPage` runs instead of a
  // change to the search.
  await registerAsOneTimeUser(Object.assign(KIV, { goToAnchorPage }), { ...anaData, onetime_user: "1" }, form);
  expect(goToAnchorPage).toHaveBeenCalledOnce();
});

// A forced page gives way to the return route only if both name the same page, as in the second
// row.
it.each([
  ["that requested no page", undefined],
  ["that requested the free slots", "availabilities"],
])("returns to the selected slot after an external sign-in %s", async (_, forcedPage) => {
  const { KIV, form, storedValues } = createClinic({ result: "OK", sessionid: "s1", return: {} });
  storedValues.anchorPage = "availabilities";
  const goToAnchorPage = vi.fn();
  await registerExternalUser(Object.assign(KIV, { goToAnchorPage }), "token", anaData, { user: {}, forcedPage }, form);
  expect(goToAnchorPage).toHaveBeenCalledOnce();
});

it("opens the sign-in page if an external sign-in has expired", async () => {
  const { KIV, events, form } = createClinic({ result: "ERROR", msg: "Expired" });
  await registerExternalUser(KIV, "token", anaData, { user: {} }, form);
  expect(events).toMatchObject([
    ["alert", "Expired"],
    ["page", "login", null, { alert: { type: "danger" } }],
  ]);
});

it("shows an error on the sign-in page if an external sign-in cannot be completed", async () => {
  const { KIV, events } = createClinic({ result: "ERROR" });
  const navigate = vi.fn();
  const redirect = await newProfile(Object.assign(KIV, { navigate }), { fromSpid: true, tokenid: "old" });
  expect(events).toEqual([]);
  expect(navigate).toHaveBeenCalledWith("profile/spid", { replace: true }, true);
  // `newProfile` returns the redirect instead of running it, so `events` is still empty above. If
  // it returned no function, the last expectation would fail.
  if (typeof redirect === "function") redirect();
  expect(events).toMatchObject([["page", "login", null, { alert: { type: "danger" } }]]);
});

// Field codes may be text or a number. In the first row, `idnumber` is empty, and `lname` is both
// asked for and checked. With the code "7", `lname` is asked for without a field to check.
it.each([
  ["2", { idnumber: "", lname: "Conti" }, "lname", "lname"],
  [1, { email: "rita@x.example" }, "email", undefined],
  ["7", { lname: "Conti" }, "lname", undefined],
])("an invitation with the field code %s and the record %o asks for '%s'", (fieldCode, record, name, fieldToCheck) => {
  const KIV = fakeKiv({
    config: { getInstanceConfig: () => undefined },
    getLoggedUserData: () => record,
    getLoggedUserDataField: () => undefined,
  });
  const field = selectCorrectVerificationField(KIV, fieldCode);
  expect([field.name, field.fieldToCheck]).toEqual([name, fieldToCheck]);
});

// The fake search finds record "4". If the stored id is "", that record is new and is returned. If
// the stored id is "4", the record was there before, so the result is undefined. Without a stored
// id, the function returns before it searches.
it.each([
  ["finds the record that the previous attempt has created", "", "4"],
  ["ignores a record that existed before the previous attempt", "4", undefined],
  ["ignores a record if it may have existed before the previous attempt", undefined, undefined],
])("when a one-time user registers again, %s", async (_, knownRecord, expectedRecord) => {
  const KIV = fakeKiv({ ajaxRest: async () => ({ result: "OK", return: "s###4" }) });
  expect(
    await findRecordOfPreviousAttempt(KIV, {
      person: { fname: "Ana" },
      ...(knownRecord !== undefined && { similarRecordId: knownRecord }),
    }),
  ).toBe(expectedRecord);
});
