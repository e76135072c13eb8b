/*
 * Checks when a health record opens, which step is required otherwise, and when an open record
 * locks again. The table tests pass plain state objects with a fixed time to `getNextAccessStep`.
 * The second suite runs the functions that build this state from a fake `KIV`, so it uses the real
 * clock. Its storage, settings and signed-in user are set up again before each test, because tests
 * replace or change them.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { getLoggedHealthRecordUser } from "../records/health-record-user.ts";
import { User } from "../records/user.ts";
import {
  getDossierAuth,
  getNextAccessStep,
  getRecordOwnerId,
  type HealthRecordAccessState,
  type HealthRecordAccessStep,
  isDossierAccessValid,
  lockExpiredRecord,
} from "./access.ts";

const NOW = 1_780_000_000;
/**
 * Opens the record as it stands, so each row below changes only what it tests. It has no
 * `passwordConfirmedAt`, which the row without a password relies on.
 */
const completedState: HealthRecordAccessState = {
  isOfUserOrFamilyMember: true,
  hasAcceptedTerms: true,
  hasVerifiedIdentity: true,
  requiresCode: true,
  isPhoneApp: false,
  codeConfirmedAt: NOW - 10,
  now: NOW,
};

// The limits are exclusive: a code from NOW - 1799.5 is valid until NOW + 0.5, but one from NOW -
// 1800 ends exactly at NOW and no longer counts. Rows that lack two things pin the order of the
// steps, such as terms before identity.
it.each<[string, Partial<HealthRecordAccessState>, HealthRecordAccessStep | undefined]>([
  ["all steps completed", {}, undefined],
  ["the record of a person outside of the family", { isOfUserOrFamilyMember: false }, "stranger"],
  ["neither terms nor identity confirmed", { hasAcceptedTerms: false, hasVerifiedIdentity: false }, "terms"],
  ["no proof of identity", { hasVerifiedIdentity: false }, "identity"],
  ["no code yet", { codeConfirmedAt: null }, "code"],
  ["a code confirmed less than half an hour ago", { codeConfirmedAt: NOW - 1799.5 }, undefined],
  ["a code confirmed half an hour ago", { codeConfirmedAt: NOW - 1800 }, "code"],
  ["a password instead of the code", { codeConfirmedAt: null, isPhoneApp: true, passwordConfirmedAt: NOW }, "code"],
  ["a one-time pass from the clinic's own system", { codeConfirmedAt: null, hasOneTimePass: true }, undefined],
  ["a one-time pass, but no accepted terms", { hasAcceptedTerms: false, hasOneTimePass: true }, "terms"],
  ["no code in a browser, at a clinic that requires none", { requiresCode: false, codeConfirmedAt: null }, undefined],
  [
    "no password in the phone app, at a clinic that requires no code",
    { requiresCode: false, isPhoneApp: true },
    "password",
  ],
  [
    "a password confirmed an hour ago",
    { requiresCode: false, isPhoneApp: true, passwordConfirmedAt: NOW - 3600 },
    "password",
  ],
  [
    "a password confirmed less than an hour ago",
    { requiresCode: false, isPhoneApp: true, passwordConfirmedAt: NOW - 3599 },
    undefined,
  ],
])("with %s, getNextAccessStep returns $2", (_, changedState, step) => {
  expect(getNextAccessStep({ ...completedState, ...changedState })).toBe(step);
});

describe("the access check", () => {
  // The fake storage and settings read these variables at each call, so a test can assign a new
  // object after `KIV` was created.
  let stored: Record<string, unknown>;
  let enableBetaKivPage: object;
  const getUser = () => KIV.getLoggedUser();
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
      // With false here, a missing password never blocks a record in this suite.
      isMobileApp: () => false,
      getInstanceConfig: (name: string) => ({ dossierOTPVerification: 1, enableBetaKivPage })[name],
    },
  });

  beforeEach(() => {
    const activatedRecord = { dossier_privacy: 1, dossier_strong_auth: 1 } as const;
    // Person 31 has activated data but is missing from `parents`. Access depends on the keys of
    // `parents`, so 31 must be refused.
    const relatives = {
      parents: { 30: "Eva" },
      parents_info: { 30: { ...activatedRecord, fname: "Eva" }, 31: activatedRecord },
    };
    const signedInUser = new User({ userid: 20, sessionid: "s", ...activatedRecord, ...relatives }, { KIV });
    KIV.getLoggedUser = () => signedInUser;
    KIV.getLoggedUserData = () => signedInUser.getLoggedUserData() || undefined;
    KIV.getLoggedUserId = () => 20;
    enableBetaKivPage = {};
    // Confirmation times are in seconds, while `Date.now()` returns milliseconds.
    stored = { dossierOTPVerification: Date.now() / 1000 };
  });

  it("allows the user's own record and a family member's, but no other ids", () => {
    // "__proto__" and "toString" exist on every plain object by inheritance, so they would pass if
    // the lookup did not check for own keys.
    expect(
      [20, "20", "30", "31", "99", "__proto__", "toString", "", undefined].map((id) => isDossierAccessValid(KIV, id)),
    ).toEqual([true, true, true, false, false, false, false, false, false]);
    expect(["30", "31", "99"].map((id) => getRecordOwnerId(KIV, id))).toEqual(["30", 20, 20]);
  });

  it("does not accept a code for the newer pages that was confirmed on the older ones", () => {
    enableBetaKivPage = { dossier: 1 };
    expect(isDossierAccessValid(KIV, 20)).toBe(false);
    stored.dossierSubSession = 5;
    // Despite its name, `otp_expiration` holds the time of confirmation, to which the check adds
    // 1800 seconds.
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
    [
      "asks for the code again after the confirmation has expired while a document is shown",
      "dossier/user/20/documents/9",
      1800,
      true,
    ],
    [
      "asks for the code again after the confirmation has expired while a family member's record is shown",
      "dossier/user/30",
      1800,
      true,
    ],
    ["does not ask for the code again before the confirmation expires", "dossier/user/20/documents/9", 1700, false],
    [
      "does not ask for the code while a record is shown that was opened with a one-time pass",
      "dossier/user/20",
      undefined,
      false,
    ],
    ["does not ask for the code again on the page that already asks for it", "dossier/user/20/auth", 1800, false],
    ["does not ask for the code while a shared document is shown", "dossier/sharedDocuments/9/shares/1", 1800, false],
  ])("%s", (_, route, secondsAgo, isLocked) => {
    // Without a time the store stays empty. The next step is then also "code", but nothing has
    // expired, so the record stays open.
    stored = secondsAgo ? { dossierOTPVerification: Date.now() / 1000 - secondsAgo } : {};
    KIV.getCurrentRoute = () => route;
    KIV.forceNavigate = vi.fn();
    expect(lockExpiredRecord(KIV)).toBe(isLocked);
    expect(KIV.forceNavigate).toHaveBeenCalledTimes(isLocked ? 1 : 0);
  });

  it("accepts a one-time pass for a family member's record only once, and keeps the member's other data", () => {
    stored = {};
    getLoggedHealthRecordUser(KIV)._setDossierTwoFactor({ userid: "30", dossier_strong_auth: 1 });
    // The first call reads the pass before marking it as used, so it returns true. The second
    // finds neither a pass nor a code.
    expect([1, 2].map(() => isDossierAccessValid(KIV, "30"))).toEqual([true, false]);
    // Using up the pass writes `parents_info` anew, which must not drop the relative's other
    // fields.
    expect(getUser().get("parents_info")?.["30"]).toMatchObject({ fname: "Eva", dossier_strong_auth: 1 });
  });
});
