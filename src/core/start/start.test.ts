/*
 * Runs the app's start against a fake KIV and checks what it leaves behind: the session, the
 * stored values, the address, the alerts and the requests sent. The cases go through the helper
 * start, which fills the browser's stores, answers the network requests from its options, calls
 * KIV.init and reports whether that finished. Some input travels outside the options, in
 * window.KIV_globals and the window's address, so a case must set these before it calls the
 * helper.
 */
import Backbone from "backbone";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { UserFields } from "../../records/user.ts";
import { isMobileApp } from "../../utilities/index.ts";
import type { PendingLink } from "../kiv.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createResponseCheckMembers } from "../requests/response-check.ts";
import { createTransport } from "../requests/transport.ts";
import { getSharedStore } from "../session/browser-session.ts";
import { fakeKivWithSession } from "../session/session-testing.ts";
import type { SharedValues } from "../storage/stored-values.ts";
import type { Sections } from "../storage/window-store.ts";
import { createStartMembers } from "./start.ts";
// Imported in advance, because the app loads this code on demand, and on a busy machine a test would time out.
import "./selected-instance.ts";
import "./link-login.ts";

type TestResponse = ResponseEnvelope & { [field: string]: unknown };

interface StartOptions {
  /**
   * Reaches the fake KIV and KIV.init, but not the window's address. A case that checks how the
   * address is cleaned must also call history.replaceState.
   */
  query?: Record<string, string>;
  /** The response to the start request. With an error status it is the body of a failed request. */
  startResponse?: TestResponse;
  status?: number;
  /**
   * Without it the body of the response to a token request is empty, because
   * JSON.stringify(undefined) returns undefined.
   */
  tokenResponse?: TestResponse;
  loginResponse?: TestResponse;
  sharedValues?: Record<string, unknown>;
  /** The values that this window has stored, and their owner. */
  ownedWindowValues?: Sections["current"];
  linkSession?: Partial<SharedValues>;
  /** The clinic's centre that the user has chosen on an earlier visit, as JSON text. */
  chosenCentre?: string;
  members?: Record<string, unknown>;
}

/**
 * The place of the session id depends on the request. A start response has it inside return,
 * together with logged_user, while login and token responses have the user's fields in return and
 * sessionid beside it.
 */
const ok = (value: Record<string, unknown> = {}): ResponseEnvelope<Record<string, unknown>> & TestResponse => ({
  result: "OK",
  return: value,
});
/**
 * The userid is a text here, while some stored values contain the number 7. The cases expect both
 * to mean the same user.
 */
const createUser = (fields: Partial<UserFields> = {}) => ({ userid: "7", fname: "Ana", ...fields });

beforeEach(() => {
  window.KIV_globals = { dbName: "demo", hostname: "clinic.example" };
  window.history.replaceState(null, "", window.location.pathname);
});

/** Starts the app and waits until the start has finished or cannot continue. */
async function start({ query = {}, startResponse = ok(), status = 200, ...otherOptions }: StartOptions = {}) {
  const { tokenResponse, loginResponse, sharedValues, ownedWindowValues, linkSession, chosenCentre, members } =
    otherOptions;
  const { KIV, sentLogins, changePage } = fakeKivWithSession({
    querystring: query,
    isPhoneApp: isMobileApp(),
    responses: { logout: ok(), ...(loginResponse && { login: loginResponse }) },
  });
  const alert = vi.fn();
  changePage.mockImplementation(() => KIV.trigger("page:opening"));
  // Keeps the order of the requests: the cases expect the start request at index 0 and a token
  // request at index 1. Logins do not appear here, but in sentLogins.
  const requestedUrls: string[] = [];
  vi.stubGlobal("fetch", async (url: string) => {
    requestedUrls.push(url);
    return url.includes("token.php")
      ? new Response(JSON.stringify(tokenResponse))
      : new Response(JSON.stringify(startResponse), { status });
  });
  KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:alert:danger": alert });
  // Later arguments win in Object.assign, so members must stay at the end to override the defaults
  // above it.
  Object.assign(KIV, createResponseCheckMembers(KIV), createStartMembers(KIV), {
    mainRegion: { reset: vi.fn() },
    portalInstances: [{ instance: "north" }],
    goToSelectedInstance: vi.fn(),
    ...members,
  });
  Object.assign(KIV.TM, { updateVisibility: vi.fn(), resizeFrameForSearch: vi.fn() });
  Backbone.ajax = createTransport(KIV) as never;
  if (sharedValues) localStorage.setItem("KIV.permanent.demo", JSON.stringify(sharedValues));
  if (ownedWindowValues) sessionStorage.setItem("KIV.demo", JSON.stringify({ current: ownedWindowValues }));
  if (linkSession) sessionStorage.setItem("KIV.link.demo", JSON.stringify(linkSession));
  if (chosenCentre) localStorage.setItem("selectedInstance", chosenCentre);

  let hasStarted = false;
  // Not awaited, because a start that stops leaves the promise open, and the case would then hang
  // until its timeout.
  KIV.init({ querystring: query, environment: "production" }).then(() => {
    hasStarted = true;
  });
  // The fakes answer at once, so 20 ms are enough for the whole start. A start that takes longer
  // would be reported as not started.
  await new Promise((resolve) => setTimeout(resolve, 20));
  return { KIV, sentLogins, changePage, alert, requestedUrls, hasStarted };
}

describe("after a reload", () => {
  const storedSession = { sessionid: "s1" };
  const linkSessionResponse = ok({ sessionid: "s1", logged_user: createUser({ auth_mode: "from_kez111" }) });

  // The last two columns are the expected session id and first name. The first and last cases get
  // the default start response without a session, so nobody may remain signed in.
  test.each<[string, StartOptions, string | undefined, string | undefined]>([
    ["ends if the platform does not know it", { sharedValues: storedSession }, undefined, undefined],
    [
      "continues",
      { sharedValues: storedSession, startResponse: ok({ sessionid: "s1", logged_user: createUser() }) },
      "s1",
      "Ana",
    ],
    [
      "is replaced if the platform returns another session",
      { sharedValues: storedSession, startResponse: ok({ sessionid: "s2", logged_user: createUser() }) },
      "s2",
      "Ana",
    ],
    ["cannot be set by the URL", { query: { sessionid: "x", logged_user: "x" } }, undefined, undefined],
  ])("the session %s", async (_, options, sessionid, fname) => {
    const { KIV, hasStarted } = await start(options);
    expect([hasStarted, KIV.getSessionid(), KIV.getLoggedUserData()?.fname]).toEqual([true, sessionid, fname]);
    // The stored id must follow the outcome: s1 stays, s2 replaces it, and an ended session leaves
    // no entry.
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe(sessionid);
    expect([KIV.config.has("sessionid"), KIV.config.has("logged_user")]).toEqual([false, false]);
  });

  // The login response grants the right with 1 and the third case's start response denies it with
  // 0, so the expected number shows which response was used.
  test.each([
    ["fetched if the response to the start contains none", {}, 1],
    ["missing, but the user stays signed in, if that request fails", { loginResponse: undefined }, undefined],
    ["taken from the response to the start", { rights: { is_allowed_to_create_patient: 0 } }, 0],
  ])(
    "the rights of staff are %s",
    async (_, { rights = {}, ...options }: StartOptions & { rights?: object }, expected) => {
      const loginResponse = { ...ok(createUser({ is_admin: 4 })), sessionid: "s1", is_allowed_to_create_patient: 1 };
      const startResponse = ok({ sessionid: "s1", logged_user: createUser({ is_admin: 4, ...rights }) });
      // The options come last, so an explicit loginResponse of undefined removes the default one
      // and makes the request fail.
      const { KIV } = await start({ sharedValues: storedSession, startResponse, loginResponse, ...options });
      expect([KIV.getSessionid(), KIV.getLoggedUserDataField("is_allowed_to_create_patient")]).toEqual([
        "s1",
        expected,
      ]);
    },
  );

  const linkQuery = { auth_mode: "from_kez111" };
  const linkSession = { linkToken: "t", userid: 7, sessionid: "of the link" };
  const acceptedLogin = { ...ok(createUser(linkQuery)), sessionid: "of the link" };
  // Compared by identity in the assertions below, as is petrasSession, so the cases must use these
  // objects and not equal copies.
  const refused: TestResponse = { result: "ERROR" };
  const petrasSession = ok({ sessionid: "s1", logged_user: createUser({ userid: "17", fname: "Petra" }) });
  test.each<[string, StartOptions, string | undefined]>([
    ["continues in its window", { linkSession, query: linkQuery, loginResponse: acceptedLogin }, "of the link"],
    [
      "continues in its window while another user is signed in in the browser",
      { linkSession, query: linkQuery, loginResponse: acceptedLogin, startResponse: petrasSession },
      "of the link",
    ],
    [
      "continues if the page passes the same link again",
      { linkSession, query: { ...linkQuery, token: "t" }, loginResponse: acceptedLogin },
      "of the link",
    ],
    [
      "ends if another link is opened, even if the platform refuses that link",
      { linkSession, query: { ...linkQuery, token: "u" }, loginResponse: acceptedLogin, tokenResponse: refused },
      undefined,
    ],
    [
      "continues after the app has left its frame",
      { query: { ...linkQuery, linkSession: "of the link" }, loginResponse: acceptedLogin },
      "of the link",
    ],
    [
      "ends if it has expired, and the window keeps the user's values",
      { linkSession, query: linkQuery, loginResponse: refused },
      undefined,
    ],
    [
      "ends if it has expired, and the browser's own session continues",
      { linkSession, query: linkQuery, loginResponse: refused, startResponse: petrasSession },
      "s1",
    ],
    [
      "ends if the app is opened without the link",
      { linkSession, loginResponse: acceptedLogin, startResponse: petrasSession },
      "s1",
    ],
    [
      "is not continued in another window with the same URL",
      { query: linkQuery, loginResponse: acceptedLogin, startResponse: petrasSession },
      "s1",
    ],
    ["is not taken from a cookie", { query: linkQuery, startResponse: linkSessionResponse }, undefined],
    ["is not taken from a cookie at a kiosk", { query: { kiosk: "7" }, startResponse: linkSessionResponse }, undefined],
  ])("a link's session %s", async (_, options, sessionid) => {
    // Reads the case's own options, not the helper's default. Without a startResponse in the case,
    // the browser counts as signed out and its shared store stays empty.
    const hasBrowserSession = Boolean(options.startResponse);
    const sharedValues = hasBrowserSession ? { ...storedSession, userid: 17 } : {};
    const ownedWindowValues = { owner: options.linkSession ? "7" : "", values: {} };
    const { KIV } = await start({ ...options, sharedValues, ownedWindowValues });
    expect(KIV.getSessionid()).toBe(sessionid);
    // A link's session must not reach the store that all windows share. Petra's s1 stays there
    // even while the link's session runs in this window, but in the two cookie cases the stored s1
    // is removed.
    expect(getSharedStore(KIV).get("sessionid")).toBe(options.startResponse === petrasSession ? "s1" : undefined);
    expect(KIV.localStorage.expiredOwner).toBe(options.loginResponse === refused && !hasBrowserSession ? "7" : "");
    // The user is told when the account has changed from the link's to the browser's. A window
    // that never had the link's session can also end with s1, but expects no alert.
    const isOtherAccount = options.linkSession !== undefined && sessionid === "s1";
    expect(KIV.localStorage.get("alert")?.translationKey === "Kiv Account Of Link").toBe(isOtherAccount);
  });

  test("a link's session continues in a frame without storage", async () => {
    vi.spyOn(document, "cookie", "get").mockReturnValue("");
    // The navigation entry says that the page was reloaded. With the same response, the table
    // above expects no session, because there the cookies are readable and no reload is reported.
    const entries = vi.spyOn(performance, "getEntriesByType").mockReturnValue([{ type: "reload" } as never]);
    const { KIV } = await start({ query: { auth_mode: "from_kez111" }, startResponse: linkSessionResponse });
    entries.mockRestore();
    expect(KIV.getSessionid()).toBe("s1");
  });

  // In the first case the start response already brings the session s9. In the second it is empty,
  // and the user comes from the login request.
  test.each<[string, StartOptions]>([
    ["with its cookie", { startResponse: ok({ sessionid: "s9", logged_user: createUser() }) }],
    ["without a cookie", { loginResponse: { ...ok(createUser()), sessionid: "s9" } }],
  ])("a session id in the URL is removed, and its session continues %s", async (_, options) => {
    window.history.replaceState(null, "", "?sessionid=s9&lang=it#reservations");
    const { KIV } = await start({ sharedValues: storedSession, query: { sessionid: "s9", lang: "it" }, ...options });
    expect([location.search, location.hash, KIV.getSessionid()]).toEqual(["?lang=it", "#reservations", "s9"]);
    expect([KIV.getLoggedUserId(), KIV.permanentLocalStorage.get("sessionid")]).toEqual(["7", "s9"]);
  });

  // The start response names no user here, so s1 can only continue through the login response.
  // That is expected if the window's owner 7 matches the shared userid 7, but not if the owner is
  // empty.
  test.each([
    ["continues if this window has used it before", "7", "s1"],
    ["does not continue if only another window has used it", "", undefined],
  ])("without any cookies the session %s", async (_, owner, sessionid) => {
    vi.spyOn(document, "cookie", "get").mockReturnValue("");
    const loginResponse = { ...ok(createUser()), sessionid: "s1" };
    const { KIV } = await start({
      sharedValues: { ...storedSession, userid: 7 },
      loginResponse,
      ownedWindowValues: { owner, values: {} },
    });
    expect(KIV.getSessionid()).toBe(sessionid);
  });
});

describe("the window's saved values", () => {
  const tokenResponse = { ...ok(createUser()), sessionid: "s3" };
  const query = { token: "t", auth_mode: "from_kez111" };

  // The last two columns are the previous owner of the window's values and whether these survive.
  // User 7 signs in each time, so 99 means a change of user, while an empty owner means a visitor.
  test.each<[string, StartOptions, string, boolean]>([
    ["are deleted if a link signs in another user", { query, tokenResponse }, "99", false],
    ["are kept if a link signs in the same user", { query, tokenResponse }, "7", true],
    ["are kept if a link signs in a visitor", { query, tokenResponse }, "", true],
    [
      "are deleted if the browser's session belongs to another user",
      { startResponse: ok({ sessionid: "s2", logged_user: createUser() }) },
      "99",
      false,
    ],
  ])("%s", async (_, options, owner, isKept) => {
    const ownedWindowValues = { owner, values: { searchObjects: [{ activityTitle: "Fertility advice" }] } };
    const sharedValues = owner ? { sessionid: "s1", userid: owner } : {};
    const { KIV } = await start({ ...options, sharedValues, ownedWindowValues });
    expect([KIV.getLoggedUserId(), KIV.localStorage.has("searchObjects")]).toEqual(["7", isKept]);
    // The alert belongs to the link. In the last case the user changes through the browser's
    // session, so the values disappear without one.
    const hasAccountAlert = Boolean(options.tokenResponse) && !isKept;
    expect(KIV.localStorage.get("alert")?.translationKey).toBe(hasAccountAlert ? "Kiv Link Made For" : undefined);
  });
});

describe("a token in the URL", () => {
  const createLoginQuery = (auth_mode: string, otherParameters = {}) => ({
    token: "a&b",
    auth_mode,
    token_dbName: "other",
    ...otherParameters,
  });
  const tokenRequestUrl =
    "http://clinic.example/token.php?service=user&fn=loginUserWithAuthMode&token=a%26b&dbName=demo";

  // The last column is the expected token request, or undefined if none may be sent. A booking
  // page link sends is_bundle=0 although its URL has no such parameter, while a payment link sends
  // pay_document and omits the is_bundle=1 of its URL.
  test.each([
    [
      "signs in a user of the clinic's own booking page",
      createLoginQuery("from_kez111"),
      `${tokenRequestUrl}&token_dbName=other&auth_mode=from_kez111&is_bundle=0`,
    ],
    [
      "signs in the user of a payment link",
      createLoginQuery("from_payment", { pay_document: "1", is_bundle: "1" }),
      `${tokenRequestUrl}&token_dbName=other&auth_mode=from_payment&pay_document=1`,
    ],
    ["is ignored if its auth mode is unknown", createLoginQuery("elsewhere"), undefined],
  ])("%s", async (_, query, url) => {
    const tokenResponse = { ...ok(createUser()), sessionid: "s3", auth_mode: "from_payment" };
    history.replaceState(null, "", "?token=a%26b&lang=it");
    const { KIV, requestedUrls, hasStarted } = await start({ query, tokenResponse });
    expect([requestedUrls[1], hasStarted]).toEqual([url, true]);
    // A used token must not be sent again after a reload.
    expect(location.search).toBe(url ? "?lang=it" : "?token=a%26b&lang=it");
    expect(KIV.getSessionid()).toBe(url && "s3");
    // The precision -1 accepts a difference below 5, here seconds, so a slow run still passes.
    if (url) expect(KIV.getLoggedUserData()?.validated).toBeCloseTo(Date.now() / 1000, -1);
  });

  test("without a response stops the start and shows an alert", async () => {
    const { alert, hasStarted, KIV } = await start({ query: createLoginQuery("from_payment") });
    expect([hasStarted, alert.mock.calls.length, KIV.isLoggedIn()]).toEqual([false, 1, false]);
  });

  // The fields belong to the user in the start response. An auth_mode there marks an earlier
  // link's session, which must not take the place of the refused link's.
  test.each<[string, Partial<UserFields>, string | undefined]>([
    ["the user's normal session continues", {}, "s1"],
    ["the session of an earlier link does not continue", { auth_mode: "from_kez111" }, undefined],
  ])("that was already used shows an alert, and %s", async (_, fields, sessionid) => {
    const { hasStarted, KIV } = await start({
      query: createLoginQuery("from_payment"),
      tokenResponse: { result: "ERROR" },
      startResponse: ok({ sessionid: "s1", logged_user: createUser(fields) }),
    });
    expect([hasStarted, KIV.getSessionid()]).toEqual([true, sessionid]);
    expect(KIV.localStorage.get("alert")?.translationKey).toBe("Kiv Link Used Up");
  });

  test("is ignored if there is an external sign-in", async () => {
    const query = createLoginQuery("from_payment", { oauthSession: "o1" });
    history.replaceState(null, "", "?oauthSession=o1&lang=it#reservations");
    const { requestedUrls, sentLogins, hasStarted, KIV } = await start({ query });
    // The single request is the start request, so the token was not sent. The oauthSession value
    // is used as the session id of a login instead.
    expect([requestedUrls.length, sentLogins, hasStarted]).toEqual([1, [{ sessionid: "o1" }], true]);
    expect(KIV.queryStringSchemaUrl.doLoginForSchemaUrl).toBe(false);
    // A copied URL must not contain the session.
    expect(location.search + location.hash).toBe("?lang=it#reservations");
  });
});

// The shared userid tells who used this browser last. User 7 signs in each time, so in the first
// three cases 5 or no userid leads to the alert and 7 does not.
test.each<[string, StartOptions, string | undefined]>([
  ["on another user's device shows whose account it is", { sharedValues: { userid: "5" } }, "Kiv Account Of Link"],
  ["on a new device shows whose account it is", {}, "Kiv Account Of Link"],
  ["on their own device shows no alert", { sharedValues: { userid: "7" } }, undefined],
  [
    "who has just left this window for an external sign-in shows no alert",
    { ownedWindowValues: { owner: "", values: { externalSignInStartedAt: Date.now() / 1000 } } },
    undefined,
  ],
])("a link that signs in a user %s", async (_, options, translationKey) => {
  const { KIV } = await start({
    ...options,
    query: { oauthSession: "o1" },
    loginResponse: { ...ok(createUser()), sessionid: "o1" },
  });
  const alert = KIV.localStorage.get("alert");
  expect([KIV.getLoggedUserId(), alert?.translationKey, alert?.values]).toEqual([
    "7",
    translationKey,
    translationKey && ["Ana"],
  ]);
});

// The window's values belong to user 7 in both cases. The shared userid decides: 7 keeps the owner
// for a later sign-in, 8 does not.
test.each([
  ["gets the window's values back after an expired session", { sessionid: "s1", userid: "7" }, "7"],
  ["does not get the window's values back after another user's session", { sessionid: "s1", userid: "8" }, ""],
])("a user who returns %s", async (_, sharedValues, expiredOwner) => {
  const { KIV } = await start({
    sharedValues,
    ownedWindowValues: { owner: "7", values: { searchObjects: [{ activityTitle: "Fertility advice" }] } },
  });
  // The values are unavailable in both cases until the user signs in, so searchObjects is missing
  // even for the returning user.
  expect([KIV.localStorage.expiredOwner, KIV.localStorage.has("searchObjects")]).toEqual([expiredOwner, false]);
  KIV.setSession("s2", { userid: 7 });
  expect(KIV.localStorage.has("searchObjects")).toBe(expiredOwner === "7");
});

test("a password in the URL does not sign in", async () => {
  const query = { doLogin: "true", username: "ana", password: "secret" };
  const { sentLogins, KIV } = await start({ query });
  expect(sentLogins).toEqual([]);
  // Spreading copies the stored entries, so one text search covers both stores, whatever key the
  // password would be under.
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret");
  expect(KIV.isLoggedIn()).toBe(false);
});

describe("the phone app", () => {
  test("signs in with the stored login data, in the device's language", async () => {
    // Must be set before the helper runs, because it calls isMobileApp() while it creates the fake
    // KIV.
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, isFakeMobileApp: true };
    vi.spyOn(navigator, "language", "get").mockReturnValue("pt-BR");
    const { sentLogins, requestedUrls, KIV } = await start({ sharedValues: { login_data: { user: "ana" } } });
    expect(sentLogins).toEqual([{ user: "ana", device_model: "phone" }]);
    expect(requestedUrls[0]).toMatch(/lang=pt_BR.*client=app.*device_model=phone/);
    expect(KIV.config.get("lang")).toBe("pt_BR");
  });

  // The exception decides about the stored login data. A platform that did not answer says nothing
  // about them, so they are kept for a later try, while a LOGIN_ERROR removes them.
  test.each([
    [
      "keeps the login data if the platform does not respond",
      { result: "ERROR", exception: "NO_ANSWER" } as const,
      true,
    ],
    [
      "deletes the login data if the platform refuses them",
      { result: "ERROR", exception: "LOGIN_ERROR" } as const,
      false,
    ],
  ])("%s", async (_, loginResponse, isKept) => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, isFakeMobileApp: true };
    const loginData = { user: "ana", sessionid: "s1" };
    const { KIV, hasStarted } = await start({
      sharedValues: { sessionid: "s1", login_data: loginData },
      loginResponse,
    });
    expect([hasStarted, KIV.isLoggedIn(), KIV.getLoginData()]).toEqual([true, false, isKept ? loginData : undefined]);
  });

  test.each<[string, PendingLink, boolean]>([
    ["restarts in the user's language", {}, false],
    ["opens a link before it restarts in the user's language", { forcePage: "reservations" }, true],
  ])("%s", async (_, queryStringSchemaUrl, shouldContinue) => {
    // The app starts in en but the user's language is it, so a restart is due and the promise
    // stays open. A pending link with forcePage comes first and lets this start finish.
    const { hasStarted } = await start({
      startResponse: ok({
        lang: "en",
        instance: { configs: { disableKivLanguageChoice: 0 } },
        sessionid: "s1",
        logged_user: createUser({ language: "it" }),
      }),
      members: { queryStringSchemaUrl },
    });
    expect(hasStarted).toBe(shouldContinue);
  });

  // A failed check counts as not rooted, so a fault in the bridge does not lock the user out. For
  // a rooted device the alert replaces the start request.
  test.each([
    ["refuses a rooted device before it sends a request", async () => true, false],
    ["starts if the check for a rooted device fails", () => Promise.reject(new Error("no response")), true],
  ])("%s", async (_, isRooted, shouldStart) => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true };
    const { requestedUrls, alert, hasStarted } = await start({ members: { bridge: { security: { isRooted } } } });
    expect([requestedUrls.length, alert.mock.calls.length, hasStarted]).toEqual(
      shouldStart ? [1, 0, true] : [0, 1, false],
    );
  });
});

// The helper lists north as the only centre. For a listed centre the app goes there, so it sends
// no request and the start does not finish. For the unlisted one it forgets the choice and starts
// normally.
test.each([
  ["is opened again", "north", "", 0, true],
  ["is opened again if the URL only contains the search page", "north", "#search", 0, true],
  ["is deleted if the clinic no longer has it", "gone", "", 1, false],
])("the centre chosen on an earlier visit %s", async (_, instance, route, requestCount, isListed) => {
  window.location.hash = route;
  const { requestedUrls, hasStarted, KIV } = await start({ chosenCentre: JSON.stringify({ instance }) });
  expect([requestedUrls.length, hasStarted]).toEqual([requestCount, !isListed]);
  expect(vi.mocked(KIV.goToSelectedInstance).mock.calls.length).toBe(isListed ? 1 : 0);
  expect(localStorage.getItem("selectedInstance") !== null).toBe(isListed);
});

test.each<[string, Record<string, string>, string]>([
  ["opens a page", {}, "#find_doctor/resource/302"],
  ["names a service", { activityid: "102" }, ""],
  ["names a centre", { dbName: "north" }, ""],
])("a link that %s does not open the centre chosen on an earlier visit", async (_, query, route) => {
  window.location.hash = route;
  // Both centres exist, so the stored choice south would be opened if the link did not take
  // precedence. A centre missing from the list would be dropped for another reason.
  const members = { portalInstances: [{ instance: "north" }, { instance: "south" }] };
  const { KIV, hasStarted } = await start({ query, members, chosenCentre: JSON.stringify({ instance: "south" }) });
  expect([hasStarted, vi.mocked(KIV.goToSelectedInstance).mock.calls.length]).toEqual([true, 0]);
});

describe("a start that the platform refuses", () => {
  const unavailableResponse: TestResponse = {
    result: "EXCEPTION",
    exception: "VELQUIN_SERVICE_UNAVAILABLE",
    msg: "Closed",
  };

  test.each([200, 500])("with status %i stops, shows the reason and offers to try again", async (status) => {
    const { alert, hasStarted, KIV } = await start({
      startResponse: unavailableResponse,
      status,
      sharedValues: { sessionid: "s1" },
    });
    expect(hasStarted).toBe(false);
    expect(alert.mock.lastCall).toEqual([{ msg: "Closed", showReloadPage: true, hideCloseAlertButton: true }]);
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe("s1");
  });

  // Only the exception differs from the refusal above, yet this start finishes, because the
  // maintenance page is a page of the app.
  test.each([200, 503])("with status %i for maintenance opens the maintenance page", async (status) => {
    const { hasStarted, KIV } = await start({
      startResponse: { ...unavailableResponse, exception: "VELQUIN_SERVICE_NOT_ALLOWED" },
      status,
    });
    expect([hasStarted, KIV.isMaintenanceMode, window.location.hash]).toEqual([true, true, "#maintenance"]);
  });
});

test("a page that contains the start response sends no request", async () => {
  // The embedded response has the same envelope as a fetched one, so the language and the session
  // are taken from it in the same way.
  window.KIV_globals = {
    ...window.KIV_globals,
    bootstrapData: ok({ lang: "it", sessionid: "s1", logged_user: createUser() }),
  };
  const { requestedUrls, KIV, hasStarted } = await start();
  expect([requestedUrls, hasStarted, KIV.config.get("lang"), KIV.getSessionid()]).toEqual([[], true, "it", "s1"]);
});

test("converts the clinic's lists at the start, also those of the phone build", async () => {
  Object.assign(window.KIV_globals ?? {}, { customerConfig: { instanceConfig: { firstTimeUserCarouselImages: "" } } });
  const { KIV } = await start({
    startResponse: ok({ instance: { configs: { kivPatientBottomBar: { 1: { icon: "dots" } } } } }),
  });
  const getSetting = (name: string) => KIV.config.getInstanceConfig(name);
  // An object with numbered keys becomes a list of its values, so the single key 1 gives one
  // entry, and an empty text becomes an empty list.
  expect([getSetting("kivPatientBottomBar"), getSetting("firstTimeUserCarouselImages")]).toEqual([
    [{ icon: "dots" }],
    [],
  ]);
});
