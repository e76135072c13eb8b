import Cookies from "js-cookie";
import { describe, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { noteLeftPage } from "../../../core/page/left-page.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { FormValues } from "../form/index.tsx";
import { selectCorrectVerificationField } from "../invitation/index.ts";
import { findOwnRecord } from "./changes.ts";
import { newProfile } from "./index.tsx";
import { saveNewUser, saveOneTimeUser, saveSpidUser } from "./save.ts";

/** What the person sees happen, in order. */
function clinic(answer: Partial<ResponseEnvelope> | undefined, { validates = true, anchorPage = "" } = {}) {
  const seen: unknown[] = [];
  const note =
    (name: string) =>
    (...details: unknown[]) =>
      void seen.push([name, ...details]);
  const stored: Record<string, unknown> = { anchorPage };
  const save = vi.fn(() => (answer ? Promise.resolve(answer) : Promise.reject()));
  const KIV = fakeKiv({
    TM: { blockLoading: () => {}, unblockLoading: () => {} },
    request: () => ({ save }),
    ajaxRest: async () => answer,
    getDbName: () => "demo",
    getLoggedUserId: () => undefined,
    getSessionid: () => undefined,
    isLoggedIn: () => false,
    isKioskKiv: () => false,
    localStorage: {
      of() {
        return this;
      },
      get: (key: string) => stored[key],
      has: (key: string) => stored[key] !== undefined,
      set: (key: string | object, value: unknown) =>
        Object.assign(stored, typeof key === "string" ? { [key]: value } : key),
      unset: (...keys: string[]) => {
        for (const key of keys) delete stored[key];
      },
    },
    config: {
      get: () => "en",
      getInstanceConfig: () => undefined,
      isPatientValidationConfigEnabled: () => validates,
      isOtuPost: () => false,
    },
    LM: { doLogin: async (data: unknown) => note("sign in")(data) },
    setLastPage: () => {},
    setSession: (sessionid: string, user: Record<string, unknown>) => seen.push(["session", sessionid, user?.memberid]),
    isValidationEnabled: () => false,
    isLoggedUserValidated: () => true,
    changePage: note("page"),
  });
  const markSaved = () => Boolean(note("saved")());
  const form = { showErrors: note("errors"), markSaved, clearPassword: () => {}, sendAgain: () => {} };
  KIV.commands.setHandler("KIV:alert", (alert) => seen.push(["alert", alert?.msg]));
  return { KIV, seen, stored, form };
}

const ana: FormValues = { fname: "Ana", phone: "", email: "ana@x.example", password: "Secret-1", privacy: true };

describe("after registering", () => {
  it("signs in at once, where a contact is confirmed", async () => {
    const { KIV, seen, stored, form } = clinic({ result: "OK", return: "9" });
    await saveNewUser(KIV, ana, form);
    expect(seen).toEqual([
      ["saved"],
      ["sign in", { user: "ana@x.example", password: "Secret-1", wait_for_requested: 1 }],
    ]);
    expect(stored.fromRegister).toBe("ana@x.example");
  });

  it.each([
    ["", { anchor: { page: "search" } }],
    ["availabilities", {}],
  ])("leads to the sign-in elsewhere, and from there to the search or back to %s", async (anchorPage, anchor) => {
    const { KIV, seen, form } = clinic({ result: "OK", return: "9" }, { validates: false, anchorPage });
    await saveNewUser(KIV, { ...ana, language: "it" }, form);
    expect(seen).toEqual([["saved"], ["page", "login", null, { ...anchor, language: "it" }]]);
  });

  it("opens the session of somebody who comes once, or says why there is none", async () => {
    const once = { ...ana, onetime_user: "1" };
    const opened = clinic({ result: "OK", return: { sessionid: "s1", memberid: "9" } });
    await saveOneTimeUser(opened.KIV, once, opened.form);
    expect(opened.seen).toEqual([["session", "s1", "9"], ["page", "search"], ["saved"]]);
    const refused = clinic({ result: "OK", msg: "Not today", return: {} });
    await saveOneTimeUser(refused.KIV, once, refused.form);
    expect(refused.seen).toEqual([["alert", "Not today"]]);
  });

  it("opens no session for a visitor who has gone on, and says so", async () => {
    const { KIV, seen, form } = clinic(undefined);
    const save = async () => {
      noteLeftPage();
      // The platform's answer brings one.
      Cookies.set("sessionid", "s1", { path: "/" });
      return { result: "OK", return: { sessionid: "s1", memberid: "9" } };
    };
    Object.assign(KIV, { request: () => ({ save }) });
    await saveOneTimeUser(KIV, { ...ana, onetime_user: "1" }, form);
    expect(seen).toEqual([["alert", expect.stringMatching(/^Ana: .*Left/)]]);
    expect(Cookies.get("sessionid")).toBeUndefined();
  });

  it("keeps the form after a refusal", async () => {
    const { KIV, form, seen } = clinic({ result: "ERROR", msg: "No" });
    await saveNewUser(KIV, ana, form);
    expect(seen).toEqual([["alert", "No"]]);
  });
});

it.each([
  [{ user: {}, forcedPage: "dossier", forcedRoute: "dossier/5" }, ["page", "dossier", "dossier/5"], undefined],
  [{ user: {} }, ["page", "search", undefined], "123"],
])("after a sign-on to %o the person goes on there", async (identity, page, fromRegister) => {
  const { KIV, seen, stored, form } = clinic({
    result: "OK",
    sessionid: "s1",
    return: { memberid: "9", phone: "123" },
  });
  await saveSpidUser(KIV, "token", ana, identity, form);
  const alert = expect.objectContaining({ type: "success" });
  expect(seen).toEqual([["saved"], ["session", "s1", "9"], [...page, { alert, replace: true }]]);
  expect(stored.fromRegister).toBe(fromRegister);
});

it("leads somebody who comes once back to the free times of their link", async () => {
  const { KIV, form } = clinic(
    { result: "OK", return: { sessionid: "s1", memberid: "9" } },
    { anchorPage: "availabilities" },
  );
  const goToAnchorPage = vi.fn();
  await saveOneTimeUser(Object.assign(KIV, { goToAnchorPage }), { ...ana, onetime_user: "1" }, form);
  expect(goToAnchorPage).toHaveBeenCalledOnce();
});

it.each([undefined, "availabilities"])("leads back to the chosen time after a sign-on for %s", async (forcedPage) => {
  const { KIV, form, stored } = clinic({ result: "OK", sessionid: "s1", return: {} });
  stored.anchorPage = "availabilities";
  const goToAnchorPage = vi.fn();
  await saveSpidUser(Object.assign(KIV, { goToAnchorPage }), "token", ana, { user: {}, forcedPage }, form);
  expect(goToAnchorPage).toHaveBeenCalledOnce();
});

it("leads somebody whose sign-on is used up back to its beginning", async () => {
  const { KIV, seen, form } = clinic({ result: "ERROR", msg: "Expired" });
  await saveSpidUser(KIV, "token", ana, { user: {} }, form);
  expect(seen).toMatchObject([
    ["alert", "Expired"],
    ["page", "login", null, { alert: { type: "danger" } }],
  ]);
});

it("says on the sign-in page that a sign-on cannot be finished", async () => {
  const { KIV, seen } = clinic({ result: "ERROR" });
  const navigate = vi.fn();
  const leave = await newProfile(Object.assign(KIV, { navigate }), { fromSpid: true, tokenid: "old" });
  expect(seen).toEqual([]);
  expect(navigate).toHaveBeenCalledWith("profile/spid", { replace: true }, true);
  if (typeof leave === "function") leave();
  expect(seen).toMatchObject([["page", "login", null, { alert: { type: "danger" } }]]);
});

it.each([
  ["2", { idnumber: "", lname: "Conti" }, "lname", "lname"],
  [1, { email: "rita@x.example" }, "email", undefined],
  ["7", { lname: "Conti" }, "lname", undefined],
])("an invitation that asks for datum %s of %o asks for %s", (setting, record, name, fieldToCheck) => {
  const KIV = fakeKiv({
    config: { getInstanceConfig: () => undefined },
    getLoggedUserData: () => record,
    getLoggedUserDataField: () => undefined,
  });
  const field = selectCorrectVerificationField(KIV, setting);
  expect([field.name, field.fieldToCheck]).toEqual([name, fieldToCheck]);
});

it.each([
  ["", "4"],
  ["4", undefined],
  [undefined, undefined],
])("gives somebody who comes once no record that was there before: known %o, found 4", async (known, own) => {
  const KIV = fakeKiv({ ajaxRest: async () => ({ result: "OK", return: "s###4" }) });
  expect(await findOwnRecord(KIV, { person: { fname: "Ana" }, ...(known !== undefined && { known }) })).toBe(own);
});
