import Backbone from "backbone";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { UserFields } from "../../records/user.ts";
import { isMobileApp } from "../../utilities/index.ts";
import type { PendingLink } from "../kiv.ts";
import type { SharedValues } from "../memory/stored-values.ts";
import type { Sections } from "../memory/window-store.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createResponseCheckMembers } from "../requests/response-check.ts";
import { createTransport } from "../requests/transport.ts";
import { getSharedStore } from "../session/browser-session.ts";
import { fakeKivWithSession } from "../session/session-testing.ts";
import { createStartMembers } from "./start.ts";
// Imported in advance, because the app loads this code on demand, and on a busy machine a test would time out.
import "./chosen-centre.ts";
import "./link-login.ts";

type TestResponse = ResponseEnvelope & { [field: string]: unknown };

interface StartOptions {
  query?: Record<string, string>;
  /** The response to the start request. With an error status it is the body of a failed request. */
  start?: TestResponse;
  status?: number;
  token?: TestResponse;
  /** The response to a login. */
  login?: TestResponse;
  permanent?: Record<string, unknown>;
  /** The values and the owner that this window has stored. */
  here?: Sections["here"];
  /** The stored session of a link. */
  link?: Partial<SharedValues>;
  /** The centre chosen on an earlier visit. */
  chosen?: string;
  members?: Record<string, unknown>;
}

const ok = (value: Record<string, unknown> = {}): ResponseEnvelope<Record<string, unknown>> & TestResponse => ({
  result: "OK",
  return: value,
});
const person = (fields: Partial<UserFields> = {}) => ({ userid: "7", fname: "Ana", ...fields });

beforeEach(() => {
  window.KIV_globals = { dbName: "demo", hostname: "clinic.example" };
  window.history.replaceState(null, "", window.location.pathname);
});

/** Starts the app and waits until the start has finished or cannot continue. */
async function start({ query = {}, start = ok(), status = 200, ...otherOptions }: StartOptions = {}) {
  const { token, login, permanent, here, link, chosen, members } = otherOptions;
  const { KIV, sent, changePage } = fakeKivWithSession({
    querystring: query,
    isPhoneApp: isMobileApp(),
    responses: { logout: ok(), ...(login && { login }) },
  });
  const alert = vi.fn();
  changePage.mockImplementation(() => KIV.trigger("page:opening"));
  const addresses: string[] = [];
  vi.stubGlobal("fetch", async (url: string) => {
    addresses.push(url);
    return url.includes("token.php")
      ? new Response(JSON.stringify(token))
      : new Response(JSON.stringify(start), { status });
  });
  KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:alert:danger": alert });
  Object.assign(KIV, createResponseCheckMembers(KIV), createStartMembers(KIV), {
    mainRegion: { reset: vi.fn() },
    portalInstances: [{ instance: "north" }],
    goToSelectedInstance: vi.fn(),
    ...members,
  });
  Object.assign(KIV.TM, { updateVisibility: vi.fn(), resizeFrameForSearch: vi.fn() });
  Backbone.ajax = createTransport(KIV) as never;
  if (permanent) localStorage.setItem("KIV.permanent.demo", JSON.stringify(permanent));
  if (here) sessionStorage.setItem("KIV.demo", JSON.stringify({ here }));
  if (link) sessionStorage.setItem("KIV.link.demo", JSON.stringify(link));
  if (chosen) localStorage.setItem("selectedInstance", chosen);

  let hasStarted = false;
  KIV.init({ querystring: query, environment: "production" }).then(() => {
    hasStarted = true;
  });
  await new Promise((resolve) => setTimeout(resolve, 20));
  return { KIV, sent, changePage, alert, addresses, hasStarted };
}

describe("the session after a reload", () => {
  const stored = { sessionid: "s1" };
  const linkSessionResponse = ok({ sessionid: "s1", logged_user: person({ auth_mode: "from_kez111" }) });

  test.each<[string, StartOptions, string | undefined, string | undefined]>([
    ["ends when the platform does not know it", { permanent: stored }, undefined, undefined],
    ["continues", { permanent: stored, start: ok({ sessionid: "s1", logged_user: person() }) }, "s1", "Ana"],
    [
      "is replaced by the platform's session",
      { permanent: stored, start: ok({ sessionid: "s2", logged_user: person() }) },
      "s2",
      "Ana",
    ],
    ["cannot be set by the URL", { query: { sessionid: "x", logged_user: "x" } }, undefined, undefined],
  ])("%s", async (_, situation, sessionid, fname) => {
    const { KIV, hasStarted } = await start(situation);
    expect([hasStarted, KIV.getSessionid(), KIV.getLoggedUserData()?.fname]).toEqual([true, sessionid, fname]);
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe(sessionid);
    expect([KIV.config.has("sessionid"), KIV.config.has("logged_user")]).toEqual([false, false]);
  });

  const linkQuery = { auth_mode: "from_kez111" };
  const link = { linkToken: "t", userid: 7, sessionid: "of the link" };
  const acceptedLogin = { ...ok(person(linkQuery)), sessionid: "of the link" };
  const refused: TestResponse = { result: "ERROR" };
  const petrasSession = ok({ sessionid: "s1", logged_user: person({ userid: "17", fname: "Petra" }) });
  test.each<[string, StartOptions, string | undefined]>([
    ["continues in its window", { link, query: linkQuery, login: acceptedLogin }, "of the link"],
    [
      "continues in its window while another user is signed in in the browser",
      { link, query: linkQuery, login: acceptedLogin, start: petrasSession },
      "of the link",
    ],
    [
      "continues if the page passes the same link again",
      { link, query: { ...linkQuery, token: "t" }, login: acceptedLogin },
      "of the link",
    ],
    [
      "is replaced by another link",
      { link, query: { ...linkQuery, token: "u" }, login: acceptedLogin, token: refused },
      undefined,
    ],
    [
      "continues after the app has left its frame",
      { query: { ...linkQuery, linkSession: "of the link" }, login: acceptedLogin },
      "of the link",
    ],
    ["has expired, and the window waits for its user", { link, query: linkQuery, login: refused }, undefined],
    [
      "has expired, and the browser's user is shown",
      { link, query: linkQuery, login: refused, start: petrasSession },
      "s1",
    ],
    ["ends if the app is opened without the link", { link, login: acceptedLogin, start: petrasSession }, "s1"],
    [
      "is not continued in another window with the same URL",
      { query: linkQuery, login: acceptedLogin, start: petrasSession },
      "s1",
    ],
    ["is not taken from a cookie", { query: linkQuery, start: linkSessionResponse }, undefined],
    ["is not taken from a cookie at a kiosk", { query: { kiosk: "7" }, start: linkSessionResponse }, undefined],
  ])("in a link's window %s", async (_, situation, sessionid) => {
    const hasBrowserSession = Boolean(situation.start);
    const permanent = hasBrowserSession ? { ...stored, userid: 17 } : {};
    const here = { owner: situation.link ? "7" : "", values: {} };
    const { KIV } = await start({ ...situation, permanent, here });
    expect(KIV.getSessionid()).toBe(sessionid);
    expect(getSharedStore(KIV).get("sessionid")).toBe(situation.start === petrasSession ? "s1" : undefined);
    expect(KIV.localStorage.expiredOwner).toBe(situation.login === refused && !hasBrowserSession ? "7" : "");
    const isOtherAccount = situation.link !== undefined && sessionid === "s1";
    expect(KIV.localStorage.get("alert")?.translationKey === "Kiv Account Of Link").toBe(isOtherAccount);
  });

  test("of a link continues after the reload of a frame without storage", async () => {
    vi.spyOn(document, "cookie", "get").mockReturnValue("");
    const entries = vi.spyOn(performance, "getEntriesByType").mockReturnValue([{ type: "reload" } as never]);
    const { KIV } = await start({ query: { auth_mode: "from_kez111" }, start: linkSessionResponse });
    entries.mockRestore();
    expect(KIV.getSessionid()).toBe("s1");
  });

  test.each<[string, StartOptions]>([
    ["is removed from the URL", { start: ok({ sessionid: "s9", logged_user: person() }) }],
    ["continues without a cookie, too", { login: { ...ok(person()), sessionid: "s9" } }],
  ])("in the URL %s", async (_, situation) => {
    window.history.replaceState(null, "", "?sessionid=s9&lang=it#reservations");
    const { KIV } = await start({ permanent: stored, query: { sessionid: "s9", lang: "it" }, ...situation });
    expect([location.search, location.hash, KIV.getSessionid()]).toEqual(["?lang=it", "#reservations", "s9"]);
    expect([KIV.getLoggedUserId(), KIV.permanentLocalStorage.get("sessionid")]).toEqual(["7", "s9"]);
  });

  test.each([
    ["this window had it before", "7", "s1"],
    ["another window had it, perhaps another user's", "", undefined],
  ])("without any cookies: %s", async (_, owner, sessionid) => {
    vi.spyOn(document, "cookie", "get").mockReturnValue("");
    const login = { ...ok(person()), sessionid: "s1" };
    const { KIV } = await start({ permanent: { ...stored, userid: 7 }, login, here: { owner, values: {} } });
    expect(KIV.getSessionid()).toBe(sessionid);
  });
});

describe("values from before a link", () => {
  const token = { ...ok(person()), sessionid: "s3" };
  const query = { token: "t", auth_mode: "from_kez111" };

  test.each<[string, StartOptions, string, boolean]>([
    ["a token for another user", { query, token }, "99", false],
    ["a token for the same user", { query, token }, "7", true],
    ["a token after a visitor", { query, token }, "", true],
    ["another user's session", { start: ok({ sessionid: "s2", logged_user: person() }) }, "99", false],
  ])("with %s", async (_, situation, owner, isKept) => {
    const here = { owner, values: { searchObjects: [{ activityTitle: "Fertility advice" }] } };
    const permanent = owner ? { sessionid: "s1", userid: owner } : {};
    const { KIV } = await start({ ...situation, permanent, here });
    expect([KIV.getLoggedUserId(), KIV.localStorage.has("searchObjects")]).toEqual(["7", isKept]);
    const hasAccountAlert = Boolean(situation.token) && !isKept;
    expect(KIV.localStorage.get("alert")?.translationKey).toBe(hasAccountAlert ? "Kiv Link Made For" : undefined);
  });
});

describe("a token in the URL", () => {
  const login = (auth_mode: string, more = {}) => ({ token: "a&b", auth_mode, token_dbName: "other", ...more });
  const base = "http://clinic.example/token.php?service=user&fn=loginUserWithAuthMode&token=a%26b&dbName=demo";

  test.each([
    [login("from_kez111"), `${base}&token_dbName=other&auth_mode=from_kez111&is_bundle=0`],
    [
      login("from_payment", { pay_document: "1", is_bundle: "1" }),
      `${base}&token_dbName=other&auth_mode=from_payment&pay_document=1`,
    ],
    [login("elsewhere"), undefined],
  ])("%o is exchanged at %s", async (query, url) => {
    const token = { ...ok(person()), sessionid: "s3", auth_mode: "from_payment" };
    history.replaceState(null, "", "?token=a%26b&lang=it");
    const { KIV, addresses, hasStarted } = await start({ query, token });
    expect([addresses[1], hasStarted]).toEqual([url, true]);
    // A used token must not be sent again after a reload.
    expect(location.search).toBe(url ? "?lang=it" : "?token=a%26b&lang=it");
    expect(KIV.getSessionid()).toBe(url && "s3");
    if (url) expect(KIV.getLoggedUserData()?.validated).toBeCloseTo(Date.now() / 1000, -1);
  });

  test("without a response stops the start and shows an alert", async () => {
    const { alert, hasStarted, KIV } = await start({ query: login("from_payment") });
    expect([hasStarted, alert.mock.calls.length, KIV.isLoggedIn()]).toEqual([false, 1, false]);
  });

  test.each<[string, Partial<UserFields>, string | undefined]>([
    ["a normal session continues", {}, "s1"],
    ["a link's session from a cookie does not continue", { auth_mode: "from_kez111" }, undefined],
  ])("that was already used shows an alert: %s", async (_, fields, sessionid) => {
    const { hasStarted, KIV } = await start({
      query: login("from_payment"),
      token: { result: "ERROR" },
      start: ok({ sessionid: "s1", logged_user: person(fields) }),
    });
    expect([hasStarted, KIV.getSessionid()]).toEqual([true, sessionid]);
    expect(KIV.localStorage.get("alert")?.translationKey).toBe("Kiv Link Used Up");
  });

  test("is ignored if there is an external sign-in", async () => {
    const query = login("from_payment", { oauthSession: "o1" });
    history.replaceState(null, "", "?oauthSession=o1&lang=it#reservations");
    const { addresses, sent, hasStarted, KIV } = await start({ query });
    expect([addresses.length, sent, hasStarted]).toEqual([1, [{ sessionid: "o1" }], true]);
    expect(KIV.queryStringSchemaUrl.doLoginForSchemaUrl).toBe(false);
    // A copied URL must not contain the session.
    expect(location.search + location.hash).toBe("?lang=it#reservations");
  });
});

test.each<[string, StartOptions, string | undefined]>([
  ["on another user's device", { permanent: { userid: "5" } }, "Kiv Account Of Link"],
  ["on a new device", {}, "Kiv Account Of Link"],
  ["on their own device", { permanent: { userid: "7" } }, undefined],
  [
    "who has just left this window for an external sign-in",
    { here: { owner: "", values: { externalSignInStartedAt: Date.now() / 1000 } } },
    undefined,
  ],
])("a link that signs in a user %s shows whose account it is: %s", async (_, situation, phrase) => {
  const { KIV } = await start({
    ...situation,
    query: { oauthSession: "o1" },
    login: { ...ok(person()), sessionid: "o1" },
  });
  const alert = KIV.localStorage.get("alert");
  expect([KIV.getLoggedUserId(), alert?.translationKey, alert?.values]).toEqual(["7", phrase, phrase && ["Ana"]]);
});

test.each([
  ["an expired session", { sessionid: "s1", userid: "7" }, "7"],
  ["another user's session", { sessionid: "s1", userid: "8" }, ""],
])("a user who returns after %s", async (_, permanent, expiredOwner) => {
  const { KIV } = await start({
    permanent,
    here: { owner: "7", values: { searchObjects: [{ activityTitle: "Fertility advice" }] } },
  });
  expect([KIV.localStorage.expiredOwner, KIV.localStorage.has("searchObjects")]).toEqual([expiredOwner, false]);
  KIV.setSession("s2", { userid: 7 });
  expect(KIV.localStorage.has("searchObjects")).toBe(expiredOwner === "7");
});

test("a password in the URL does not sign in", async () => {
  const query = { doLogin: "true", username: "ana", password: "secret" };
  const { sent, KIV } = await start({ query });
  expect(sent).toEqual([]);
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret");
  expect(KIV.isLoggedIn()).toBe(false);
});

describe("the phone app", () => {
  test("signs in with the stored login data, in the device's language", async () => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, isFakeMobileApp: true };
    vi.spyOn(navigator, "language", "get").mockReturnValue("pt-BR");
    const { sent, addresses, KIV } = await start({ permanent: { login_data: { user: "ana" } } });
    expect(sent).toEqual([{ user: "ana", device_model: "phone" }]);
    expect(addresses[0]).toMatch(/lang=pt_BR.*client=app.*device_model=phone/);
    expect(KIV.config.get("lang")).toBe("pt_BR");
  });

  test.each([
    ["without a response, and tries again next time", { result: "ERROR", exception: "NO_ANSWER" } as const, true],
    ["that refuses them", { result: "ERROR", exception: "LOGIN_ERROR" } as const, false],
  ])("keeps the login data after a platform %s", async (_, login, isKept) => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, isFakeMobileApp: true };
    const loginData = { user: "ana", sessionid: "s1" };
    const { KIV, hasStarted } = await start({ permanent: { sessionid: "s1", login_data: loginData }, login });
    expect([hasStarted, KIV.isLoggedIn(), KIV.getLoginData()]).toEqual([true, false, isKept ? loginData : undefined]);
  });

  test.each<[string, PendingLink, boolean]>([
    ["restarts in the user's language", {}, false],
    ["first opens the link that has started it", { forcePage: "reservations" }, true],
  ])("%s", async (_, queryStringSchemaUrl, shouldContinue) => {
    const { hasStarted } = await start({
      start: ok({
        lang: "en",
        instance: { configs: { disableKivLanguageChoice: 0 } },
        sessionid: "s1",
        logged_user: person({ language: "it" }),
      }),
      members: { queryStringSchemaUrl },
    });
    expect(hasStarted).toBe(shouldContinue);
  });

  test("refuses a rooted device before it sends a request", async () => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true };
    const bridge = { security: { isRooted: async () => true } };
    const { addresses, alert, hasStarted } = await start({ members: { bridge } });
    expect([addresses, alert.mock.calls.length, hasStarted]).toEqual([[], 1, false]);
  });
});

test.each([
  ["north", "", 0, true],
  ["north", "#search", 0, true],
  ["gone", "", 1, false],
])("the chosen centre %s%s is only opened again if it is in the list", async (instance, route, requests, isListed) => {
  window.location.hash = route;
  const { addresses, hasStarted, KIV } = await start({ chosen: JSON.stringify({ instance }) });
  expect([addresses.length, hasStarted]).toEqual([requests, !isListed]);
  expect(vi.mocked(KIV.goToSelectedInstance).mock.calls.length).toBe(isListed ? 1 : 0);
  expect(localStorage.getItem("selectedInstance") !== null).toBe(isListed);
});

test.each<[string, Record<string, string>, string]>([
  ["opens a page", {}, "#find_doctor/resource/302"],
  ["names a service", { activityid: "102" }, ""],
  ["names a centre", { dbName: "north" }, ""],
])("a link that %s does not open the centre chosen earlier", async (_, query, route) => {
  window.location.hash = route;
  const members = { portalInstances: [{ instance: "north" }, { instance: "south" }] };
  const { KIV, hasStarted } = await start({ query, members, chosen: JSON.stringify({ instance: "south" }) });
  expect([hasStarted, vi.mocked(KIV.goToSelectedInstance).mock.calls.length]).toEqual([true, 0]);
});

describe("a start that the platform refuses", () => {
  const closed: TestResponse = { result: "EXCEPTION", exception: "VELQUIN_SERVICE_UNAVAILABLE", msg: "Closed" };

  test.each([200, 500])("with status %i stops, shows the reason and offers to try again", async (status) => {
    const { alert, hasStarted, KIV } = await start({ start: closed, status, permanent: { sessionid: "s1" } });
    expect(hasStarted).toBe(false);
    expect(alert.mock.lastCall).toEqual([{ msg: "Closed", showReloadPage: true, hideCloseAlertButton: true }]);
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe("s1");
  });

  test.each([200, 503])("with status %i for maintenance opens the maintenance page", async (status) => {
    const { hasStarted, KIV } = await start({ start: { ...closed, exception: "VELQUIN_SERVICE_NOT_ALLOWED" }, status });
    expect([hasStarted, KIV.isMaintenanceMode, window.location.hash]).toEqual([true, true, "#maintenance"]);
  });
});

test("a page that contains the start response sends no request", async () => {
  window.KIV_globals = {
    ...window.KIV_globals,
    bootstrapData: ok({ lang: "it", sessionid: "s1", logged_user: person() }),
  };
  const { addresses, KIV, hasStarted } = await start();
  expect([addresses, hasStarted, KIV.config.get("lang"), KIV.getSessionid()]).toEqual([[], true, "it", "s1"]);
});

test("converts the clinic's lists at the start, also those of the phone build", async () => {
  Object.assign(window.KIV_globals ?? {}, { customerConfig: { instanceConfig: { firstTimeUserCarouselImages: "" } } });
  const { KIV } = await start({
    start: ok({ instance: { configs: { kivPatientBottomBar: { 1: { icon: "dots" } } } } }),
  });
  const getSetting = (name: string) => KIV.config.getInstanceConfig(name);
  expect([getSetting("kivPatientBottomBar"), getSetting("firstTimeUserCarouselImages")]).toEqual([
    [{ icon: "dots" }],
    [],
  ]);
});
