/*
 * Checks how a sign-in and a sign-out run through `KIV.LM`, from the request to the page that
 * opens and the data left on the device. The tests build a fake session with settings and prepared
 * responses, which are keyed by request name such as "login" or "users/7/children". They then call
 * `doLogin` or `doLogout` and compare the opened page, the user's record and the stores. `doLogin`
 * stays pending after a visible refusal if nobody is signed in, so those tests wait for the effect
 * and not for the promise.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { View } from "../../framework/index.ts";
import type { UserFields } from "../../records/user.ts";
import { pendingChanges } from "../page/pending-changes.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../requests/requests.ts";
import { loadDraft, NEW_FAMILY_MEMBER_DRAFT_NAME, saveDraft } from "../storage/drafts.ts";
import { fakeKivWithSession } from "./session-testing.ts";
// Imported in advance, because the app loads this code on demand, and on a busy machine a test would time out.
import "../../pages/profile/relatives/add-pending-family-member.ts";

const credentials = { user: "ana", password: "secret" };
/**
 * Builds a response that `doLogin` accepts: it needs the result OK and a session id that is not
 * empty. The fields of `user` come last, so a test can override the defaults, for example
 * `is_admin`.
 */
const createLoginResponse = (user: Partial<UserFields> = {}) => ({
  login: { result: "OK" as const, sessionid: "s1", return: { userid: 7, is_admin: 0, ...user } },
});

// `pendingChanges` is a module-level object that the tests of this file share, so it is emptied
// before each one. `window.alert` is replaced because `doLogout` uses it to show a refusal.
beforeEach(() => {
  window.KIV_globals = {};
  pendingChanges.clear();
  vi.spyOn(window, "alert").mockImplementation(() => {});
});

describe("the sign-in opens", () => {
  const loginCodeSettings = { externalUserOTPValidation: { enabled: 1 } };

  // The columns are the settings, the fields of the user, the opened page with its route, and
  // whether the one-time code is still pending. The rows depend on the order of the rules in
  // `createLandingAction`. With an expired password and a required code, the code page wins. With
  // an unconfirmed contact and a required code, "login vcode" wins, but the code stays pending.
  test.each<[string, Record<string, unknown>, Partial<UserFields>, string, boolean]>([
    ["the first active page", {}, {}, "search", false],
    ["the page for a new password", {}, { pwd_expired: 1 }, "profile profile/expired", false],
    ["the one-time code before the new password", loginCodeSettings, { pwd_expired: 1 }, "login otp", true],
    ["the confirmation of a contact", { validation_required: 0 }, {}, "login vcode", false],
    [
      "the confirmation of a contact before the one-time code",
      { ...loginCodeSettings, validation_required: 0 },
      {},
      "login vcode",
      true,
    ],
    ["the one-time code", loginCodeSettings, { validated: 5 }, "login otp", true],
    ["the patients, for an operator", loginCodeSettings, { is_admin: 4 }, "patients query/&", false],
  ])("%s", async (_case, settings, user, expected, needsLoginCode) => {
    const { KIV, getOpenedPage } = fakeKivWithSession({ settings, responses: createLoginResponse(user) });
    await KIV.LM.doLogin(credentials);
    expect(getOpenedPage()).toBe(expected);
    expect(KIV.isLoginCodePending()).toBe(needsLoginCode);
    // Ending the session must also remove the mark for the pending code, or the next user would
    // inherit it.
    KIV.resetSession();
    expect(KIV.isLoginCodePending()).toBe(false);
  });

  test("the appointments instead of the advanced options, and ignores an old return route", async () => {
    const { KIV, getOpenedPage } = fakeKivWithSession({ responses: createLoginResponse() });
    // Coming from this route without a return route makes the landing action save "reservations"
    // as the page to return to. The leftover route "print/5" has no `anchorPage` beside it, so it
    // must not count as a return route.
    KIV.setLastPage("profile", "profile/advanced_options");
    KIV.localStorage.set("anchorPageRoute", "print/5");
    await KIV.LM.doLogin(credentials);
    expect(getOpenedPage()).toBe("reservations");
  });

  test.each([0, 4])("the page that the user has chosen during the sign-in (is_admin %i)", async (is_admin) => {
    const { KIV, getOpenedPage } = fakeKivWithSession({ responses: createLoginResponse({ is_admin }) });
    // Not awaited yet, because `doLogin` notes at once that the user is on the sign-in page and
    // then waits for the response. The next line acts as the user who opens the agenda in the
    // meantime.
    const signingIn = KIV.LM.doLogin(credentials);
    // `isPageOpening` stands for a page whose code is still loading, so `openedPage` is used and
    // not the URL. This rule comes before the landing page for staff, so patients and operators
    // both get the agenda.
    Object.assign(KIV, { isPageOpening: true, openedPage: { page: "agenda", route: "agenda/day" } });
    await signingIn;
    expect(getOpenedPage()).toBe("agenda agenda/day");
  });
});

describe("a person who registers with an account holder's contact", () => {
  // The phone number has a country code and spaces, while the accounts below store "3334445556".
  // The tests therefore also cover the comparison of numbers that are written differently.
  const familyMember = { fname: "Leo", lname: "Ruiz", privacy: 1, phone: "+39 333 444 5556" } as const;
  // The 7 in the request name is the `userid` from `createLoginResponse`, so both have to change
  // together.
  const createChildrenResponse = (response: ResponseEnvelope) => ({ "users/7/children": response });
  const addedResponse = createChildrenResponse({ result: "OK", return: { memberid: 12 } });

  async function signIn(user: Partial<UserFields>, responses: object, settings = {}) {
    const session = fakeKivWithSession({ settings, responses: { ...createLoginResponse(user), ...responses } });
    await session.KIV.LM.doLogin(credentials, null, familyMember);
    // `doLogin` does not wait for the landing action, which first loads the code for the family
    // member. The page may therefore change after `doLogin` has resolved.
    await vi.waitFor(() => expect(session.changePage).toHaveBeenCalled());
    return { ...session, alert: session.changePage.mock.lastCall?.[2]?.alert };
  }

  test("is added to the account holder's family", async () => {
    const { KIV, getOpenedPage, alert } = await signIn({ phone: "3334445556" }, addedResponse);
    expect(KIV.getLoggedUserDataField("parents")).toEqual({ 12: "Leo Ruiz" });
    // The phone number is not copied, because it belongs to the account holder, who may change it.
    expect(KIV.getLoggedUserDataField("parents_info")?.[12]).not.toHaveProperty("phone");
    expect([getOpenedPage(), alert?.type]).toEqual(["profile", "success"]);
  });

  const familyMemberWithBirthday = { ...familyMember, birthday: "03/05/2001" };
  const family = { parents: { 5: "Leo Ruiz" } };
  test.each<[string, Partial<UserFields>, string | undefined, boolean, string]>([
    [
      "is not added if the account holder has the same name and no other birthday",
      { fname: "LEO", lname: "Ruiz" },
      undefined,
      false,
      "search",
    ],
    [
      "is not added if the user confirms to be the account holder in spite of another birthday",
      { fname: "Leo", lname: "Ruiz", birthday: "05/03/2001" },
      "same",
      false,
      "search",
    ],
    [
      "is added if the user says that the account holder is another person",
      { fname: "Leo", lname: "Ruiz", birthday: "01/02/1960" },
      "other",
      true,
      "profile",
    ],
    ["is not added if the user confirms that the person is in the family already", family, "same", false, "profile"],
    [
      "is added if the user says that the family member of this name is another person",
      family,
      "other",
      true,
      "profile",
    ],
    [
      "is put into the form for a new family member if the user closes the dialog",
      family,
      undefined,
      false,
      "profile profile/family/new",
    ],
  ])("%s", async (_, user, dialogAnswer, isAdded, page) => {
    // The user's fields follow the default phone number, so each row has a matching contact and
    // differs in the name, the birthday or the family.
    const responses = { ...createLoginResponse({ phone: "3334445556", ...user }), ...(addedResponse as object) };
    const { KIV, changePage, getOpenedPage } = fakeKivWithSession({ responses });
    let dialog: View | undefined;
    // Stands in for the user: the dialog is answered as soon as it is shown, or destroyed if the
    // row has no answer, which counts as closing it.
    KIV.commands.setHandlers({
      "KIV:dialog:show": (view) => {
        dialog = view as View;
        if (dialogAnswer) dialog.trigger("answer", dialogAnswer);
        else dialog.destroy();
      },
      "KIV:dialog:destroy": () => {},
    });
    await KIV.LM.doLogin(credentials, null, familyMemberWithBirthday);
    await vi.waitFor(() => expect(changePage).toHaveBeenCalled());
    // Looks for the id 12 from the response, because the family in some rows already has a "Leo
    // Ruiz" with the id 5.
    expect([Object.keys(KIV.getLoggedUserDataField("parents") ?? {}).includes("12"), getOpenedPage()]).toEqual([
      isAdded,
      page,
    ]);
    // The row with "LEO" is the one that needs no question: the name is the same apart from
    // capital letters, and the account has no birthday that could contradict it.
    expect(dialog !== undefined).toBe(!(user.fname === "LEO"));
  });

  test.each([
    ["another patient", { phone: "3339998887", email: "ana@clinic.example" }],
    ["a patient without contacts", {}],
    ["an operator", { phone: "3334445556", is_admin: 4 }],
  ])("is not added to the family of %s", async (_case, user) => {
    const { KIV } = await signIn(user, addedResponse);
    expect(KIV.getLoggedUserDataField("parents")).toEqual({});
    // The person's data must not stay in the window either, for example as a draft, because this
    // account is not theirs to join.
    expect(JSON.stringify({ ...sessionStorage })).not.toContain("Leo");
  });

  // Without a response nobody knows whether the platform has added the person, so the alert
  // differs from the one after a refusal. In the last row the request would succeed, but the
  // family stays empty while the code is pending.
  test.each<[string, ResponseEnvelope, object, string, string | undefined]>([
    [
      "without a response",
      { result: "ERROR", exception: NO_RESPONSE_EXCEPTION, msg: "Not reachable" },
      {},
      "profile profile/family/new",
      "Kiv Change Unknown",
    ],
    ["after a refusal", { result: "ERROR", msg: "Known already" }, {}, "profile profile/family/new", "Known already"],
    [
      "until the login code is entered",
      addedResponse["users/7/children"],
      { externalUserOTPValidation: { enabled: 1 } },
      "login otp",
      undefined,
    ],
  ])("is saved as a draft %s", async (_case, response, settings, page, msg) => {
    const { KIV, getOpenedPage, alert } = await signIn(
      { phone: "3334445556" },
      createChildrenResponse(response),
      settings,
    );
    expect([getOpenedPage(), alert?.msg]).toEqual([page, msg]);
    expect(loadDraft(KIV, NEW_FAMILY_MEMBER_DRAFT_NAME)).toMatchObject({ fname: "Leo" });
    expect(KIV.getLoggedUserDataField("parents")).toEqual({});
  });
});

// The rights and `session` stand beside `return` in the response, not inside it. `getUserFields`
// merges them into the record, and a right that is not in `STAFF_RIGHT_FIELDS` would be lost.
test("adds the rights from the response to the user's record", async () => {
  const response = {
    ...createLoginResponse({ is_admin: 4 }).login,
    is_allowed_to_create_patient: 1,
    session: { idle_expiration: 5 },
  };
  const { KIV } = fakeKivWithSession({ responses: { login: response } });
  await KIV.LM.doLogin(credentials);
  expect(KIV.getLoggedUserData()).toMatchObject({ is_allowed_to_create_patient: 1, session: { idle_expiration: 5 } });
});

test("deletes the chosen slot of a user whom the clinic does not trust yet", async () => {
  const settings = { trustabilityMinThreshold: "10" };
  // The threshold itself is enough: 10 keeps the slot and 9 does not. Both values are strings, and
  // as text "9" would sort after "10", so this also shows that they are compared as numbers.
  for (const [trustability, isKept] of [
    ["9", false],
    ["10", true],
  ] as const) {
    const { KIV } = fakeKivWithSession({ settings, responses: createLoginResponse({ trustability }) });
    // An empty list is enough, because `openSession` checks whether the key exists and not what it
    // contains.
    KIV.localStorage.set("last_availabilities_searched", []);
    await KIV.LM.doLogin(credentials);
    expect(KIV.localStorage.has("last_availabilities_searched")).toBe(isKept);
  }
});

describe("a refused sign-in", () => {
  const refused = { login: { result: "ERROR" as const, msg: "Wrong password" } };

  test("is shown on the form", async () => {
    const { KIV, changePage } = fakeKivWithSession({ responses: refused });
    const form = new View();
    const onInvalidData = vi.fn();
    form.on("form:data:invalid", onInvalidData);
    // Not awaited, because the promise stays pending after this refusal and the test would hang.
    KIV.LM.doLogin(credentials, form);
    await vi.waitFor(() => expect(onInvalidData.mock.lastCall).toMatchObject([{ msg: "Wrong password" }]));
    expect(changePage).not.toHaveBeenCalled();
  });

  // For the result EXCEPTION the alert takes its text from `getExceptionMessage`, so "Timeout"
  // from the response must not appear.
  const failedLogin = { login: { result: "EXCEPTION" as const, exception: "PROVIDER_EXCEPTION", msg: "Timeout" } };
  test.each([
    ["Wrong password", refused],
    ["Kiv not allowed", failedLogin],
  ])(
    "is shown on the sign-in page as the alert '%s' if the sign-in did not come from a form",
    async (msg, responses) => {
      const { KIV, changePage } = fakeKivWithSession({ responses });
      KIV.LM.doLogin(credentials, null, null, true);
      await vi.waitFor(() => expect(changePage.mock.lastCall?.[2]).toEqual({ alert: { type: "danger", msg } }));
    },
  );

  test("resolves to false for automatic logins, also without a response", async () => {
    // The empty object leaves the login without a response. Nobody is signed in here, so `doLogin`
    // returns false and does not offer a retry.
    for (const responses of [refused, {}]) {
      expect(await fakeKivWithSession({ responses }).KIV.LM.doLogin(credentials, null, null, true, true)).toBe(false);
    }
  });
});

test("the phone app signs in automatically, and still asks for a pending login code", async () => {
  const settings = { externalUserOTPValidation: { enabled: 1 } };
  const { KIV, sentLogins } = fakeKivWithSession({ settings, responses: createLoginResponse(), isPhoneApp: true });
  await KIV.LM.doLogin(credentials);
  // Read before `resetSession`, which removes the stored password. The record also carries
  // `loginCodePending`, which the automatic sign-in below needs.
  const loginData = await KIV.getLoginDataWithPassword();
  expect(JSON.stringify(localStorage)).not.toContain("secret");
  expect(await KIV.LM.checkPasswordStored("secret")).toBe(true);
  expect(await KIV.LM.checkPasswordStored("other")).toBe(false);
  const { get } = KIV.bridge.credentials;
  // A failed read must reject and not resolve to false, or the caller would take it for a wrong
  // password.
  KIV.bridge.credentials.get = () => Promise.reject(new Error("The device's keys have changed"));
  await expect(KIV.LM.checkPasswordStored("secret")).rejects.toThrow();
  KIV.bridge.credentials.get = get;

  KIV.resetSession();
  await expect(KIV.LM.checkPasswordStored("secret")).rejects.toThrow();
  expect(await KIV.LM.doLogin(loginData ?? {}, null, null, true, true)).toBe(true);
  expect(sentLogins[1]).toMatchObject({ user: "ana", password: "secret" });
  // The mark is meant for the app itself, so `getLoginRequestData` takes it out of the request.
  expect(sentLogins[1]).not.toHaveProperty("loginCodePending");
  // A hidden login does not open the code page and takes the pending state from the stored login
  // data, not from the settings.
  expect(KIV.isLoginCodePending()).toBe(true);

  KIV.completeLoginCode();
  expect((await KIV.getLoginDataWithPassword())?.loginCodePending).toBeUndefined();
});

test("a link that signs in another user removes the previous user's values", async () => {
  const { KIV, signIn, getOpenedPage } = fakeKivWithSession({ responses: createLoginResponse(), isPhoneApp: true });
  const { startSubApp, mainRegion } = KIV;
  signIn({ userid: 99 }, "s0");
  KIV.localStorage.set({ anchorPage: "availabilities", searchObjects: [{ activityTitle: "Fertility advice" }] });
  // A hidden login with a session id and no password is not a renewal, even though user 99 is
  // signed in. It opens no page itself, so the opened page stays undefined.
  expect(await KIV.LM.doLogin({ sessionid: "s1" }, null, null, true, true)).toBe(true);
  expect([KIV.getLoggedUserId(), KIV.localStorage.has("searchObjects"), getOpenedPage()]).toEqual([
    7,
    false,
    undefined,
  ]);
  // Each mock was called exactly once and without arguments, which clears the previous user's
  // page.
  expect([startSubApp, mainRegion.reset].map((mock) => vi.mocked(mock).mock.calls)).toEqual([[[]], [[]]]);

  // The same user signs in again, so the page must stay: the count of resets is still one.
  await KIV.LM.doLogin({ sessionid: "s1" }, null, null, true, true);
  expect(mainRegion.reset).toHaveBeenCalledOnce();
});

test("hides the previous user's page until the login by a link has a response", async () => {
  // Kept in a variable because the test adds the response to this object later, before the retry.
  const sessionOptions: Parameters<typeof fakeKivWithSession>[0] = { responses: {} };
  const { KIV, signIn } = fakeKivWithSession(sessionOptions);
  const retryCallbacks: (() => void)[] = [];
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void (alert?.retry && retryCallbacks.push(alert.retry)) });
  signIn({ userid: 99 }, "s0");
  // Not awaited, because `doLogin` now waits in `waitForRetry` until the alert's `retry` is
  // called.
  const login = KIV.LM.doLogin({ sessionid: "s1" }, null, null, true);
  await vi.waitFor(() => expect(retryCallbacks).toHaveLength(1));
  expect(KIV.mainRegion.reset).toHaveBeenCalled();
  Object.assign(sessionOptions.responses ?? {}, createLoginResponse());
  // Resolves the wait, after which `doLogin` calls itself with the same arguments and finds the
  // response added above. The first promise then resolves with the result of the second attempt.
  retryCallbacks[0]?.();
  expect([await login, KIV.getLoggedUserId()]).toEqual([true, 7]);
});

test("a late response to a sign-out does not sign out the next user", async () => {
  const { KIV, signIn } = fakeKivWithSession({ responses: { logout: { result: "OK" } } });
  signIn({ userid: 99 }, "s0");
  // `doLogout` notes user 99 before it first waits, so the sign-in on the next line happens while
  // the sign-out is under way. The sign-out must notice the other user and leave the new session
  // alone.
  const logout = KIV.LM.doLogout();
  signIn({ userid: 7 }, "s1");
  await logout;
  expect(KIV.getLoggedUserId()).toBe(7);
});

test("the sign-out opens the sign-in page, and a refusal keeps the session", async () => {
  const signedOut = fakeKivWithSession({ responses: { logout: { result: "OK" } } });
  signedOut.signIn();
  signedOut.KIV.setLastPage("search", "search");
  signedOut.KIV.localStorage.set({ anchorPage: "availabilities", anchorPageRoute: "query/activityid=5/summary/9" });
  signedOut.KIV.localStorage.set("last_availabilities_searched", []);
  saveDraft(signedOut.KIV, "contact", { message: "My allergy" });
  expect(await signedOut.KIV.LM.doLogout(false, { type: "info" })).toBe(true);
  // `force` is true because an alert was passed and the sign-in page is already the current one.
  // Otherwise the page would not open again to show the alert.
  expect(signedOut.changePage.mock.lastCall).toEqual(["login", null, { alert: { type: "info" }, force: true }]);
  expect([signedOut.KIV.isLoggedIn(), signedOut.KIV.getLastPage()]).toEqual([false, ""]);
  // The next user must not see what the previous user was about to book.
  for (const key of ["anchorPage", "anchorPageRoute", "last_availabilities_searched"] as const) {
    expect(signedOut.KIV.localStorage.has(key)).toBe(false);
  }
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("allergy");

  // A sign-out also succeeds if the session has already expired.
  const expired = fakeKivWithSession({
    responses: { logout: { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" } },
  });
  expired.signIn();
  expired.KIV.localStorage.set("anchorPage", "availabilities");
  expect(await expired.KIV.LM.doLogout(false, { type: "info" })).toBe(true);
  expect(expired.changePage.mock.lastCall?.[2]).toMatchObject({ alert: { type: "info" } });
  expect([expired.KIV.isLoggedIn(), expired.KIV.localStorage.has("anchorPage")]).toEqual([false, false]);

  // A sign-out without a connection also removes the user's data from the device.
  const offline = fakeKivWithSession({
    responses: { logout: { result: "ERROR", exception: NO_RESPONSE_EXCEPTION, msg: "No connection" } },
  });
  offline.signIn();
  // biome-ignore lint/suspicious/noDocumentCookie: sets the cookie like the platform
  document.cookie = "sessionid=s1; path=/";
  // `NO_RESPONSE_EXCEPTION` does not count as a refusal, so the session, the page and the cookie
  // are cleared as after a normal sign-out.
  expect(await offline.KIV.LM.doLogout()).toBe(true);
  expect([offline.KIV.isLoggedIn(), offline.getOpenedPage(), document.cookie]).toEqual([false, "login", ""]);

  const refused = fakeKivWithSession({ responses: { logout: { result: "ERROR", msg: "Not now, it&#39;s late" } } });
  refused.signIn();
  expect(await refused.KIV.LM.doLogout()).toBe(false);
  // `window.alert` shows plain text, so the entity `&#39;` has to be converted to an apostrophe
  // first.
  expect(window.alert).toHaveBeenCalledWith("Not now, it's late");
  expect([refused.KIV.isLoggedIn(), refused.getOpenedPage()]).toEqual([true, undefined]);
});
