import { beforeEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { healthRecordUser } from "../records/health-record-user.ts";
import { User } from "../records/user.ts";
import {
  type AccessState,
  type AccessStep,
  closeWhenOver,
  getDossierAuth,
  isDossierAccessValid,
  nextAccessStep,
  recordOwner,
} from "./access.ts";

const NOW = 1_780_000_000;
const open: AccessState = {
  isManaged: true,
  hasAcceptedTerms: true,
  hasProvedIdentity: true,
  asksForCode: true,
  isPhoneApp: false,
  codeConfirmed: NOW - 10,
  now: NOW,
};

it.each<[string, Partial<AccessState>, AccessStep | undefined]>([
  ["everything done", {}, undefined],
  ["somebody else's record", { isManaged: false }, "stranger"],
  ["no terms, whatever else is open", { hasAcceptedTerms: false, hasProvedIdentity: false }, "terms"],
  ["no proof of identity", { hasProvedIdentity: false }, "identity"],
  ["no code yet", { codeConfirmed: null }, "code"],
  ["the last second of a code", { codeConfirmed: NOW - 1799.5 }, undefined],
  ["a code of half an hour ago", { codeConfirmed: NOW - 1800 }, "code"],
  ["a password in place of the code", { codeConfirmed: null, isPhoneApp: true, passwordConfirmed: NOW }, "code"],
  ["a pass of the clinic's own system", { codeConfirmed: null, hasPass: true }, undefined],
  ["a pass without terms", { hasAcceptedTerms: false, hasPass: true }, "terms"],
  ["a browser at a clinic without codes", { asksForCode: false, codeConfirmed: null }, undefined],
  ["the phone app there", { asksForCode: false, isPhoneApp: true }, "password"],
  ["its password of an hour ago", { asksForCode: false, isPhoneApp: true, passwordConfirmed: NOW - 3600 }, "password"],
  ["its password a second before", { asksForCode: false, isPhoneApp: true, passwordConfirmed: NOW - 3599 }, undefined],
])("asks for the right thing next: %s", (_, differs, step) => {
  expect(nextAccessStep({ ...open, ...differs })).toBe(step);
});

describe("access of the signed-in user", () => {
  let stored: Record<string, unknown>;
  let enableBetaKivPage: object;
  const user = () => KIV.getLoggedUser();
  const KIV = fakeKiv({
    querystring: {},
    permanentLocalStorage: {
      get: (key: string) => stored[key],
      set: (key: string, value: unknown) => Object.assign(stored, { [key]: value }),
      has: (key: string) => key in stored,
      unset: (...keys: string[]) => {
        for (const key of keys) delete stored[key];
      },
    },
    config: {
      isMobileApp: () => false,
      getInstanceConfig: (name: string) => ({ dossierOTPVerification: 1, enableBetaKivPage })[name],
    },
  });

  beforeEach(() => {
    const done = { dossier_privacy: 1, dossier_strong_auth: 1 } as const;
    const relatives = { parents: { 30: "Eva" }, parents_info: { 30: { ...done, fname: "Eva" }, 31: done } };
    const signedIn = new User({ userid: 20, sessionid: "s", ...done, ...relatives }, { KIV });
    KIV.getLoggedUser = () => signedIn;
    KIV.getLoggedUserData = () => signedIn.getLoggedUserData() || undefined;
    KIV.getLoggedUserId = () => 20;
    enableBetaKivPage = {};
    stored = { dossierOTPVerification: Date.now() / 1000 };
  });

  it("holds for the own record and a relative's, and for no id that is only typed in", () => {
    expect(
      [20, "20", "30", "31", "99", "__proto__", "toString", "", undefined].map((id) => isDossierAccessValid(KIV, id)),
    ).toEqual([true, true, true, false, false, false, false, false, false]);
    expect(["30", "31", "99"].map((id) => recordOwner(KIV, id))).toEqual(["30", 20, 20]);
  });

  it("is kept by each front end for itself", () => {
    enableBetaKivPage = { dossier: 1 };
    expect(isDossierAccessValid(KIV, 20)).toBe(false);
    stored.dossierSubSession = 5;
    stored.dossierAuth = JSON.stringify({
      ...getDossierAuth(KIV),
      otp_expiration: Date.now() / 1000,
      subsession_expiration: 5,
    });
    expect(isDossierAccessValid(KIV, 20)).toBe(true);
    stored = {};
    expect(isDossierAccessValid(KIV, 20)).toBe(false);
  });

  it.each([
    ["an open document", "dossier/user/20/documents/9", 1800, true],
    ["a relative's record", "dossier/user/30", 1800, true],
    ["a document in time", "dossier/user/20/documents/9", 1700, false],
    ["a record that a pass has opened", "dossier/user/20", undefined, false],
    ["the page that asks already", "dossier/user/20/auth", 1800, false],
    ["what somebody else has shared", "dossier/sharedDocuments/9/shares/1", 1800, false],
  ])("asks again for %s only when its time is over", (_, route, ago, isOver) => {
    stored = ago ? { dossierOTPVerification: Date.now() / 1000 - ago } : {};
    KIV.getCurrentRoute = () => route;
    KIV.forceNavigate = vi.fn();
    expect(closeWhenOver(KIV)).toBe(isOver);
    expect(KIV.forceNavigate).toHaveBeenCalledTimes(isOver ? 1 : 0);
  });

  it("lets a relative's pass serve once, and leaves the rest of the entry", () => {
    stored = {};
    healthRecordUser(KIV)._setDossierTwoFactor({ userid: "30", dossier_strong_auth: 1 });
    expect([1, 2].map(() => isDossierAccessValid(KIV, "30"))).toEqual([true, false]);
    expect(user().get("parents_info")?.["30"]).toMatchObject({ fname: "Eva", dossier_strong_auth: 1 });
  });
});
