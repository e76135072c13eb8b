/*
 * Checks how the phone app keeps its login data and uses it to replace an ended session. The first
 * tests call the renewal directly and compare its results and the data left behind. The next ones
 * let a renewal overlap with a sign-out or another sign-in, where the later user must win. The
 * last group follows the login data itself: the password goes to the protected storage under a key
 * for each clinic, everything else to the web storage, and reading joins the two again.
 */
import { describe, expect, it, test, vi } from "vitest";
import { StorageModel } from "../storage/key-value-store.ts";
import type { SharedValues } from "../storage/stored-values.ts";
import { updateSavedLoginContact } from "./login-contact.ts";
import { renewSession } from "./renew-session.ts";
import { fakeKivWithSession } from "./session-testing.ts";

const credentials = { user: "ana", password: "secret" };
const acceptedResponse = { result: "OK", sessionid: "s2", return: { userid: 7 } } as const;

// Each row gives the platform's response, the result of each renewal in turn, and whether login
// data is left at the end. A refusal deletes the data, but a missing response keeps it for another
// try.
test.each([
  [
    "renews a session with the stored password, but not twice in a minute",
    true,
    credentials,
    acceptedResponse,
    ["s2", undefined],
    true,
  ],
  ["does not renew a session from a link", true, { ots_token: "t" }, acceptedResponse, [undefined], true],
  ["does not renew a session in a browser", false, credentials, acceptedResponse, [undefined], false],
  [
    "deletes the login data if the password was refused",
    true,
    credentials,
    { result: "ERROR" } as const,
    [undefined],
    false,
  ],
  [
    "tries again at the next request if there was no response",
    true,
    credentials,
    undefined,
    ["failed", "failed"],
    true,
  ],
])("%s", async (_, isPhoneApp, loginData, response, expectedResults, hasLoginData) => {
  // Without a response the option is undefined, so the default of no responses applies and the
  // login request fails.
  const { KIV, signIn } = fakeKivWithSession({ isPhoneApp, responses: response && { login: response } });
  // The id contains the test's title because the latest renewal is kept in a module variable,
  // which outlives a test. With a repeated id, `renewSession` would return the earlier test's
  // promise.
  signIn({ userid: 7 }, `first of ${_}`);
  KIV.setLoginData({ ...loginData, sessionid: KIV.getSessionid() });
  KIV.localStorage.set("last_availability_summary", "My allergy");
  // Each round passes the current id. After a renewal the second round ends "s2", which starts a
  // new attempt, but less than 60 seconds have passed, so the result is undefined.
  for (const expectedResult of expectedResults) {
    expect(await renewSession(KIV, KIV.getSessionid() ?? "").catch(() => "failed")).toBe(expectedResult);
  }
  expect(KIV.getLoginData() !== undefined).toBe(hasLoginData);
  expect(KIV.localStorage.get("last_availability_summary")).toBe("My allergy");
});

test.each([
  ["the user signs out while the session is being renewed", undefined, false],
  ["the session is renewed while the user is signing out", undefined, true],
  ["a link signs in another user while the session is being renewed", 8, false],
  ["the session is renewed while a link is signing in another user", 8, true],
])("the phone app does not sign in the previous user again if %s", async (_case, nextUserid, changesUserFirst) => {
  const { KIV, signIn } = fakeKivWithSession({ isPhoneApp: true });
  // Must differ in each case, for the same reason as above: an id that was already renewed would
  // not be renewed again.
  const endedSessionid = `${_case} ${changesUserFirst}`;
  signIn({ userid: 7 }, endedSessionid);
  KIV.setLoginData({ ...credentials, sessionid: endedSessionid });
  const waitIntervals = (count: number) => new Promise((resolve) => setTimeout(resolve, 20 * count));
  // Only the renewal sends a password, which tells it from the other requests. It takes 60 ms and
  // the others 40 ms. If the user changes first, that answer comes at 40 ms, while a renewal begun
  // at 20 ms would be answered at 80 ms and could bring back user 7.
  KIV.ajaxRest = vi.fn(async ({ fetch_fn, ajax }) => {
    const isRenewal = Boolean(ajax?.data?.password);
    await waitIntervals(isRenewal ? 3 : 2);
    if (fetch_fn === "logout") return { result: "OK" };
    return isRenewal ? acceptedResponse : { result: "OK", sessionid: "s3", return: { userid: nextUserid } };
  }) as unknown as typeof KIV.ajaxRest;
  const changeUser = () =>
    nextUserid ? KIV.LM.doLogin({ ots_token: "t" }, null, null, true, true) : KIV.LM.doLogout(true);
  const actions = [() => renewSession(KIV, endedSessionid), changeUser];
  const [first, second] = changesUserFirst ? actions.reverse() : actions;
  const firstResult = first?.();
  // Starts the second action 20 ms after the first, while the first still waits for its answer.
  await waitIntervals(1);
  await Promise.all([firstResult, second?.()]);
  expect(KIV.getLoggedUserId()).toBe(nextUserid);
});

describe("login data", () => {
  const loginData = { user: "ana", password: "secret-1", sessionid: "s1" };

  it("is only stored in the phone app", () => {
    const { KIV } = fakeKivWithSession();
    expect(KIV.setLoginData(loginData)).toBe(false);
    expect(KIV.getLoginData()).toBeUndefined();
  });

  it("contains no password in web storage, and no password of another user", async () => {
    const { KIV } = fakeKivWithSession({ isPhoneApp: true });
    expect(KIV.setLoginData(loginData)).toBe(true);
    expect(KIV.getLoginData()).toEqual({ user: "ana", sessionid: "s1" });
    expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret-1");
    expect(await KIV.getLoginDataWithPassword()).toEqual(loginData);
    // The account at another clinic of the app has its own password.
    const { getDbName } = KIV;
    // Only the name changes, not the store, so `login_data` is overwritten and then deleted, while
    // the passwords have separate keys. The reset removes only the password of "other". Back at
    // the first clinic, data set without a password finds "secret-1" again.
    KIV.getDbName = () => "other";
    KIV.setLoginData({ user: "ana", password: "secret-2" });
    KIV.resetLoginData();
    KIV.getDbName = getDbName;
    KIV.setLoginData({ user: "ana", sessionid: "s1" });
    expect(await KIV.getLoginDataWithPassword()).toEqual(loginData);
    // The sign-out applies to all clinics of the app, because the next user may open any of them.
    KIV.setSession("s1", { userid: 7 });
    // The id needs the prefix "KIV.permanent.", which `resetLoginData` strips to get the clinic's
    // name for the password's key. The reset must remove the session and login data here, but keep
    // `firstAccessApp`, which belongs to no user.
    const padovaStore = new StorageModel<SharedValues>({ id: "KIV.permanent.padova", type: "localStorage" });
    padovaStore.set({ login_data: { user: "ana" }, sessionid: "s9", firstAccessApp: 1 });
    await KIV.bridge.credentials.set("login_password.padova", "secret-3");
    KIV.resetSession({ isForAllClinics: true });
    expect([padovaStore.attributes, await KIV.bridge.credentials.get("login_password.padova")]).toEqual([
      { firstAccessApp: 1 },
      undefined,
    ]);
    // Another user signs in on another site, without a password.
    KIV.setSession("s2", { userid: 8 }, { sessionid: "s2" });
    // Login data without a password does not overwrite a stored one, so "secret-1" would show up
    // here if the reset had left it.
    expect(await KIV.getLoginDataWithPassword()).toEqual({ sessionid: "s2" });
    KIV.setLoginData(loginData);
    KIV.resetLoginData();
    expect(await KIV.getLoginDataWithPassword()).toBeUndefined();
  });

  // The saved name follows the contact only if both are the same despite spaces, a missing country
  // prefix or capitals. A name of another kind stays, and so does the old one if the new contact
  // is empty.
  it.each([
    ["320 555 1001", "+393205551001", "+39320", "+39320"],
    ["Ana@x.example", "ana@x.example", "new@x.example", "new@x.example"],
    ["RNLNNA84", "+393205551001", "+39320", "RNLNNA84"],
    ["ana@x.example", "ana@x.example", "", "ana@x.example"],
  ])(
    "with the login name %s, a change of the contact from %s to %s saves the login name %s",
    async (user, previousContact, newContact, savedLoginName) => {
      const { KIV } = fakeKivWithSession({ isPhoneApp: true });
      KIV.setLoginData({ ...loginData, user });
      updateSavedLoginContact(KIV, previousContact, newContact);
      expect(await KIV.getLoginDataWithPassword()).toEqual({ ...loginData, user: savedLoginName });
    },
  );
});
