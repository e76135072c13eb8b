/*
 * Checks which people's health records count as open, how the opening steps change the user's data
 * and the stored times, and how polling waits for the clinic's system. The fake `KIV` reads the
 * module-level variables at each call, so a test can change settings, device or storage midway by
 * assigning them. `beforeEach` resets those variables, freezes the clock and builds a new user.
 * Requests end in the `ajaxRest` mock, so what a test passes to `mockResponse` is what the tested
 * methods receive as the platform's answer.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { fakeKiv } from "../core/testing.ts";
import { getLoggedHealthRecordUser, type HealthRecordUser } from "./health-record-user.ts";
import { User, type UserFields } from "./user.ts";

/**
 * In seconds, like the stored times and `dossier_syncd`; the fake clock takes milliseconds, hence
 * the factors of 1000 below.
 */
const NOW_S = 1_780_000_000;
let settings: Record<string, unknown>;
let stored: Map<string, unknown>;
let isMobileApp: boolean;
let isClinicSystemConnected: boolean;
let loggedUser: User;
let user: HealthRecordUser;
const ajaxRest = vi.fn();
const checkPasswordStored = vi.fn();
const changePage = vi.fn();
const doLogout = vi.fn(async () => true);
const KIV = fakeKiv({
  ajaxRest,
  changePage,
  getLoggedUser: () => loggedUser,
  getCurrentPage: () => "dossier",
  getCurrentRoute: () => "dossier/all",
  LM: { checkPasswordStored, doLogout },
  permanentLocalStorage: {
    get: (key: string) => stored.get(key),
    set: (key: string, value: unknown) => stored.set(key, value),
  },
  config: {
    getInstanceConfig: (name: string) => settings[name],
    isMobileApp: () => isMobileApp,
    isDossierIntegrated: () => isClinicSystemConnected,
  },
});

beforeEach(() => {
  vi.useFakeTimers({ now: NOW_S * 1000 });
  settings = {};
  stored = new Map();
  isMobileApp = false;
  isClinicSystemConnected = true;
  // Removes the previous test's answer and call count. The other mocks keep theirs, so the count
  // of `doLogout` runs over the whole file.
  ajaxRest.mockReset();
  // The user has accepted the terms but lacks strong authentication. Relative 31 has both, 30 has
  // neither, and 32 is listed in `parents` without any data in `parents_info`.
  const fields: UserFields = {
    userid: 20,
    sessionid: "s",
    fname: "Ana",
    dossier_privacy: 1,
    parents: { "31": "Leo", "30": "Eva", "32": "Unknown" },
    parents_info: {
      "30": { fname: "Eva", lname_2: "Gil", dossier_privacy: 0, dossier_syncd: NOW_S - 3600 },
      "31": { fname: "Leo", dossier_privacy: 1, dossier_strong_auth: 1, results_privacy_denied: "0" },
    },
  };
  // A plain `User` is enough: importing `health-record-user.ts` copies the health record's methods
  // to `User.prototype`, and `getLoggedHealthRecordUser` only changes the type.
  loggedUser = new User(fields, { KIV });
  user = getLoggedHealthRecordUser(KIV);
});
afterEach(() => void vi.useRealTimers());

const mockResponse = (response: ResponseEnvelope) => ajaxRest.mockResolvedValue(response);
const getFamilyMember = (id: string) => user.get("parents_info")?.[id];

describe("access to the health record", () => {
  it("depends on the data of the chosen person, and is denied for people outside of the family", () => {
    // No id and 20 both mean the user; relatives are found by number or string; 99 is nobody's id.
    const ids = [undefined, 20, 30, "31", 99];
    // For 99 the two field checks answer with the user's own values, here true and then false.
    // What keeps strangers out is `isDossierActive`, which needs data of that very person.
    expect(ids.map((id) => user.isDossierPrivacyValid(id))).toEqual([true, true, false, true, true]);
    expect(ids.map((id) => user.isDossierTwoFactorValid(id))).toEqual([false, false, false, true, false]);
    expect(ids.map((id) => user.isDossierActive(id))).toEqual([true, true, true, true, false]);
  });

  it("is enabled even if only a family member's record is activated", () => {
    expect(user.isDossierEnabled()).toBe(true);
    user.set({ parents_info: {} });
    expect(user.isDossierEnabled()).toBe(false);
  });

  // Columns: name, phone app, code setting, stored times, expected result. A time counts while
  // time + lifetime > now: 3599 seconds ago leaves one second of the hour, 3600 leaves none. The
  // last row also stores a fresh password time, which must not replace an expired code.
  it.each([
    ["needs no confirmation in a browser if the clinic uses no codes", false, "", {}, true],
    [
      "is valid in the phone app within an hour after the password was confirmed",
      true,
      "",
      { dossierSubSession: NOW_S - 3599 },
      true,
    ],
    [
      "is not valid in the phone app an hour after the password was confirmed",
      true,
      "",
      { dossierSubSession: NOW_S - 3600 },
      false,
    ],
    ["is valid within half an hour after a code was entered", true, 1, { dossierOTPVerification: NOW_S - 1799 }, true],
    [
      "is not valid half an hour after a code was entered",
      false,
      1,
      { dossierOTPVerification: NOW_S - 1800, dossierSubSession: NOW_S },
      false,
    ],
  ])("%s", (_, isInPhoneApp, dossierOTPVerification, storedValues, isValid) => {
    isMobileApp = isInPhoneApp;
    settings = { dossierOTPVerification };
    stored = new Map(Object.entries(storedValues));
    expect(user.isDossierAuthValid("31")).toBe(isValid);
    // Relative 30 has not accepted the terms, so no confirmation time can help.
    expect(user.isDossierAuthValid("30")).toBe(false);
  });

  it("needs new documents an hour after the last synchronisation, or never if the clinic has not connected its own system", () => {
    // Relative 30 was synchronised exactly 3600 seconds ago, which still counts; one second later
    // it does not. 31 has no time at all.
    expect([30, 31, 99].map((id) => user.isDossierSynced(id))).toEqual([true, false, false]);
    vi.setSystemTime((NOW_S + 1) * 1000);
    expect(user.isDossierSynced(30)).toBe(false);
    isClinicSystemConnected = false;
    expect(user.isDossierSynced(31)).toBe(true);
  });

  it("is offered for the user first, and then for family members whose data is loaded", () => {
    // Integer-like keys are enumerated in ascending order, so 30 comes before 31 although
    // `parents` names 31 first. 32 drops out for lack of data.
    expect(user._getDossierUsers()).toMatchObject([{ id: 20 }, { id: "30", lname2: "Gil" }, { id: "31" }]);
    expect(user._getDossierUserInfo(99)).toBeNull();
  });
});

describe("opening the health record", () => {
  it("saves accepted terms and confirmed identities only for the chosen person", async () => {
    // Carries more than a relative may take over: `fname` must never replace "Eva", and
    // `dossier_strong_auth` counts only once one-step activation is on.
    mockResponse({ result: "OK", return: { dossier_privacy: 1, dossier_strong_auth: 1, fname: "Other" } });
    await user.confirmDossierPrivacy(30);
    expect(getFamilyMember("30")).toMatchObject({ fname: "Eva", dossier_privacy: 1 });
    expect(getFamilyMember("30")?.dossier_strong_auth).toBeUndefined();
    settings = { enableLightDossierActivation: "1" };
    expect(await user._confirmDossierPrivacy(30)).toBe(30);
    expect(getFamilyMember("30")?.dossier_strong_auth).toBe(1);
    expect(user.get("dossier_strong_auth")).toBeUndefined();
    await user._confirmDossierTwoFactor(20, "x", "e1");
    expect(user.get("dossier_strong_auth")).toBe(1);
  });

  it("keeps the auth mode of a session that a link has opened", async () => {
    user.set({ auth_mode: "from_payment" });
    mockResponse({ result: "OK", return: { dossier_privacy: 1, auth_mode: "" } });
    await user.confirmDossierPrivacy(20);
    await user.updateDossierLastAccess();
    expect(user.get("auth_mode")).toBe("from_payment");
  });

  it("changes nothing when a step is refused", async () => {
    // The refusal carries changed data too, so the test would notice a step that applied the
    // answer before checking its result.
    const refusal = { result: "ERROR", msg: "No", return: { dossier_privacy: 0, dossier_strong_auth: 1 } } as const;
    mockResponse(refusal);
    stored.set("dossierAuth", '{"otp_expiration":5}');
    const previousData = user.toJSON();
    const steps = [
      user.confirmDossierPrivacy(20),
      user._confirmDossierPrivacy(30),
      user.confirmDossierTwoFactor({ episode_legacyid: 1 }, 20),
      user._confirmDossierTwoFactor(30, "x", "e1"),
      user._confirmOTPVerification(20, "123"),
      user.updateDossierLastAccess(),
    ];
    for (const step of steps) await expect(step).rejects.toBe(refusal);
    expect(user.toJSON()).toEqual(previousData);
    expect(stored.get("dossierAuth")).toBe('{"otp_expiration":5}');
  });

  it("saves the time of a confirmed code without changing other access data", async () => {
    mockResponse({ result: "OK" });
    stored.set("dossierAuth", '{"otp_expiration":5,"biometrics_active":1}');
    await user._confirmOTPVerification(20, "123");
    expect(JSON.parse(String(stored.get("dossierAuth")))).toEqual({ otp_expiration: NOW_S, biometrics_active: 1 });
  });

  it("compares the password with the stored one, and opens the sign-in page if none is stored", async () => {
    // Used up in call order: a matching password, a wrong one, and none stored, which is reported
    // by rejecting.
    checkPasswordStored.mockResolvedValueOnce(true).mockResolvedValueOnce(false).mockRejectedValueOnce(new Error());
    expect(await user._confirmSubSessionPassword({ password: "a" })).toBe(true);
    // Nothing was stored before, so `otp` comes from the default access data.
    expect(JSON.parse(String(stored.get("dossierAuth")))).toMatchObject({ subsession_expiration: NOW_S, otp: false });
    await expect(user._confirmSubSessionPassword({ password: "b" })).rejects.toEqual({
      msg: "Passwords do not match.",
    });
    // Not awaited, because this promise never settles once the user is sent to sign in.
    user.confirmSubSessionPassword({ password: "c" });
    await vi.waitFor(() =>
      expect(changePage).toHaveBeenCalledWith("login", null, {
        anchor: { page: "dossier", route: "dossier/all" },
        alert: { type: "info", msg: "Dossier Needs Password Sign In" },
      }),
    );
    expect(doLogout).toHaveBeenCalledOnce();
  });
});

describe("waiting for the clinic's system", () => {
  // The async variant also lets promises settle between timers, which each polling round needs.
  const advanceSeconds = async (seconds: number) => void (await vi.advanceTimersByTimeAsync(seconds * 1000));

  it("polls every ten seconds until a family member's documents have arrived", async () => {
    // The user's own documents are fresh but the relative's are 9000 seconds old, so waiting must
    // go on.
    mockResponse({
      result: "OK",
      return: { dossier_syncd: NOW_S, parents_info: { "31": { dossier_syncd: NOW_S - 9000 } } },
    });
    const onSynced = vi.fn();
    user._confirmDossierSyncronization("31").then(onSynced);
    await advanceSeconds(20);
    expect(ajaxRest).toHaveBeenCalledTimes(2);
    expect(ajaxRest).toHaveBeenCalledWith(expect.objectContaining({ background: true, loading: { enabled: false } }));
    expect(onSynced).not.toHaveBeenCalled();
    mockResponse({ result: "OK", return: { parents_info: { "31": { dossier_syncd: NOW_S + 15 } } } });
    await advanceSeconds(10);
    expect(onSynced).toHaveBeenCalled();
    // Only the time is merged into the relative's data; the name, absent from the answer, stays.
    expect(getFamilyMember("31")).toMatchObject({ fname: "Leo", dossier_syncd: NOW_S + 15 });
  });

  it("stops waiting for appointments after two minutes", async () => {
    mockResponse({ result: "OK", return: { reservations_syncd: NOW_S - 9000 } });
    const onFailed = vi.fn();
    // The handler is attached before time advances, so the rejection is caught when it happens.
    user.notifyOnReservationsSynced().catch(onFailed);
    await advanceSeconds(120);
    expect(onFailed).toHaveBeenCalledWith({ type: "maxExecutionTime" });
    expect(user.isReservationsSynced()).toBe(false);
  });
});
