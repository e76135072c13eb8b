import Backbone from "backbone";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { UserFields } from "../../records/user.ts";
import { isMobileApp } from "../../utilities/index.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { PendingLink } from "../kiv.ts";
import type { SharedValues } from "../memory/remembered.ts";
import type { Sections } from "../memory/window-store.ts";
import { answerCheckMembers } from "../requests/answer-check.ts";
import { createTransport } from "../requests/transport.ts";
import { browserStore } from "../session/browser-session.ts";
import { sessionKiv } from "../session/session-testing.ts";
import { startMembers } from "./start.ts";
// They come late in the app; on a busy machine a test would wait too long for them.
import "./chosen-centre.ts";
import "./link-login.ts";

type Answer = ResponseEnvelope & { [field: string]: unknown };

interface Situation {
  query?: Record<string, string>;
  /** What the start request gives; an error status sends it as the body of a failed exchange. */
  start?: Answer;
  status?: number;
  token?: Answer;
  /** What becomes of a sign-in. */
  login?: Answer;
  permanent?: Record<string, unknown>;
  /** What this window has stored before, and for whom. */
  here?: Sections["here"];
  /** What it has kept of a link's session. */
  link?: Partial<SharedValues>;
  /** The centre chosen on an earlier visit. */
  chosen?: string;
  members?: Record<string, unknown>;
}

const ok = (value: Record<string, unknown> = {}): ResponseEnvelope<Record<string, unknown>> & Answer => ({
  result: "OK",
  return: value,
});
const person = (fields: Partial<UserFields> = {}) => ({ userid: "7", fname: "Ana", ...fields });

beforeEach(() => {
  window.KIV_globals = { dbName: "demo", hostname: "clinic.example" };
  window.history.replaceState(null, "", window.location.pathname);
});

/** Starts the app and waits until the start has gone on, or can get no further. */
async function start({ query = {}, start = ok(), status = 200, ...situation }: Situation = {}) {
  const { token, login, permanent, here, link, chosen, members } = situation;
  const { KIV, sent, changePage } = sessionKiv({
    querystring: query,
    isPhoneApp: isMobileApp(),
    answers: { logout: ok(), ...(login && { login }) },
  });
  const alert = vi.fn();
  changePage.mockImplementation(() => KIV.trigger("page:opening"));
  const addresses: string[] = [];
  vi.stubGlobal("fetch", async (address: string) => {
    addresses.push(address);
    return address.includes("token.php")
      ? new Response(JSON.stringify(token))
      : new Response(JSON.stringify(start), { status });
  });
  KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:alert:danger": alert });
  Object.assign(KIV, answerCheckMembers(KIV), startMembers(KIV), {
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
  const ofLink = ok({ sessionid: "s1", logged_user: person({ auth_mode: "from_kez111" }) });

  test.each<[string, Situation, string | undefined, string | undefined]>([
    ["ends when the platform does not know it", { permanent: stored }, undefined, undefined],
    ["goes on", { permanent: stored, start: ok({ sessionid: "s1", logged_user: person() }) }, "s1", "Ana"],
    [
      "gives way to the platform's",
      { permanent: stored, start: ok({ sessionid: "s2", logged_user: person() }) },
      "s2",
      "Ana",
    ],
    ["cannot be made up by the address", { query: { sessionid: "x", logged_user: "x" } }, undefined, undefined],
  ])("%s", async (_, situation, sessionid, fname) => {
    const { KIV, hasStarted } = await start(situation);
    expect([hasStarted, KIV.getSessionid(), KIV.getLoggedUserData()?.fname]).toEqual([true, sessionid, fname]);
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe(sessionid);
    expect([KIV.config.has("sessionid"), KIV.config.has("logged_user")]).toEqual([false, false]);
  });

  const atLink = { auth_mode: "from_kez111" };
  const link = { linkToken: "t", userid: 7, sessionid: "of the link" };
  const known = { ...ok(person(atLink)), sessionid: "of the link" };
  const refused: Answer = { result: "ERROR" };
  const petra = ok({ sessionid: "s1", logged_user: person({ userid: "17", fname: "Petra" }) });
  test.each<[string, Situation, string | undefined]>([
    ["goes on there", { link, query: atLink, login: known }, "of the link"],
    ["goes on there beside another person", { link, query: atLink, login: known, start: petra }, "of the link"],
    [
      "goes on where its address is handed over again",
      { link, query: { ...atLink, token: "t" }, login: known },
      "of the link",
    ],
    ["gives way to another link", { link, query: { ...atLink, token: "u" }, login: known, token: refused }, undefined],
    ["goes on out of a frame", { query: { ...atLink, linkSession: "of the link" }, login: known }, "of the link"],
    ["is over, and its person awaited", { link, query: atLink, login: refused }, undefined],
    ["is over, and another person goes on", { link, query: atLink, login: refused, start: petra }, "s1"],
    ["ends where the app itself is opened", { link, login: known, start: petra }, "s1"],
    ["is in no other one that opens its address", { query: atLink, login: known, start: petra }, "s1"],
    ["is nobody's where a cookie names it", { query: atLink, start: ofLink }, undefined],
    ["is nobody's where a cookie names it at a kiosk", { query: { kiosk: "7" }, start: ofLink }, undefined],
  ])("of a link's window %s", async (_, situation, sessionid) => {
    const isBrowsers = Boolean(situation.start);
    const permanent = isBrowsers ? { ...stored, userid: 17 } : {};
    const here = { owner: situation.link ? "7" : "", values: {} };
    const { KIV } = await start({ ...situation, permanent, here });
    expect(KIV.getSessionid()).toBe(sessionid);
    expect(browserStore(KIV).get("sessionid")).toBe(situation.start === petra ? "s1" : undefined);
    expect(KIV.localStorage.awaits).toBe(situation.login === refused && !isBrowsers ? "7" : "");
    const isOthers = situation.link !== undefined && sessionid === "s1";
    expect(KIV.localStorage.get("alert")?.phrase === "Kiv Account Of Link").toBe(isOthers);
  });

  test("of a link goes on when a frame without stores is turned", async () => {
    vi.spyOn(document, "cookie", "get").mockReturnValue("");
    const entries = vi.spyOn(performance, "getEntriesByType").mockReturnValue([{ type: "reload" } as never]);
    const { KIV } = await start({ query: { auth_mode: "from_kez111" }, start: ofLink });
    entries.mockRestore();
    expect(KIV.getSessionid()).toBe("s1");
  });

  test.each<[string, Situation]>([
    ["leaves the address", { start: ok({ sessionid: "s9", logged_user: person() }) }],
    ["goes on without a cookie, too", { login: { ...ok(person()), sessionid: "s9" } }],
  ])("named by the address %s, and is found again without it", async (_, situation) => {
    window.history.replaceState(null, "", "?sessionid=s9&lang=it#reservations");
    const { KIV } = await start({ permanent: stored, query: { sessionid: "s9", lang: "it" }, ...situation });
    expect([location.search, location.hash, KIV.getSessionid()]).toEqual(["?lang=it", "#reservations", "s9"]);
    expect([KIV.getLoggedUserId(), KIV.permanentLocalStorage.get("sessionid")]).toEqual(["7", "s9"]);
  });

  test.each([
    ["this window had it before", "7", "s1"],
    ["another one had it, perhaps somebody else's", "", undefined],
  ])("without any cookies: %s", async (_, owner, sessionid) => {
    vi.spyOn(document, "cookie", "get").mockReturnValue("");
    const login = { ...ok(person()), sessionid: "s1" };
    const { KIV } = await start({ permanent: { ...stored, userid: 7 }, login, here: { owner, values: {} } });
    expect(KIV.getSessionid()).toBe(sessionid);
  });
});

describe("what was typed and chosen before a link", () => {
  const token = { ...ok(person()), sessionid: "s3" };
  const query = { token: "t", auth_mode: "from_kez111" };

  test.each<[string, Situation, string, boolean]>([
    ["a token, for somebody else", { query, token }, "99", false],
    ["a token, for the same person", { query, token }, "7", true],
    ["a token, for who was a visitor", { query, token }, "", true],
    ["another session, for somebody else", { start: ok({ sessionid: "s2", logged_user: person() }) }, "99", false],
  ])("with %s", async (_, situation, owner, isKept) => {
    const here = { owner, values: { searchObjects: [{ activityTitle: "Fertility advice" }] } };
    const permanent = owner ? { sessionid: "s1", userid: owner } : {};
    const { KIV } = await start({ ...situation, permanent, here });
    expect([KIV.getLoggedUserId(), KIV.localStorage.has("searchObjects")]).toEqual(["7", isKept]);
    const isToldWhose = Boolean(situation.token) && !isKept;
    expect(KIV.localStorage.get("alert")?.phrase).toBe(isToldWhose ? "Kiv Link Made For" : undefined);
  });
});

describe("a token in the address", () => {
  const login = (auth_mode: string, more = {}) => ({ token: "a&b", auth_mode, token_dbName: "other", ...more });
  const base = "http://clinic.example/token.php?service=user&fn=loginUserWithAuthMode&token=a%26b&dbName=demo";

  test.each([
    [login("from_kez111"), `${base}&token_dbName=other&auth_mode=from_kez111&is_bundle=0`],
    [
      login("from_payment", { pay_document: "1", is_bundle: "1" }),
      `${base}&token_dbName=other&auth_mode=from_payment&pay_document=1`,
    ],
    [login("elsewhere"), undefined],
  ])("%o is exchanged at %s", async (query, address) => {
    const token = { ...ok(person()), sessionid: "s3", auth_mode: "from_payment" };
    history.replaceState(null, "", "?token=a%26b&lang=it");
    const { KIV, addresses, hasStarted } = await start({ query, token });
    expect([addresses[1], hasStarted]).toEqual([address, true]);
    // A token that is spent must not meet the next reload.
    expect(location.search).toBe(address ? "?lang=it" : "?token=a%26b&lang=it");
    expect(KIV.getSessionid()).toBe(address && "s3");
    if (address) expect(KIV.getLoggedUserData()?.validated).toBeCloseTo(Date.now() / 1000, -1);
  });

  test("whose answer is lost stops the start and says so", async () => {
    const { alert, hasStarted, KIV } = await start({ query: login("from_payment") });
    expect([hasStarted, alert.mock.calls.length, KIV.isLoggedIn()]).toEqual([false, 1, false]);
  });

  test.each<[string, Partial<UserFields>, string | undefined]>([
    ["an ordinary session goes on", {}, "s1"],
    ["a link's that a cookie names does not", { auth_mode: "from_kez111" }, undefined],
  ])("that is used up says so: %s", async (_, fields, sessionid) => {
    const { hasStarted, KIV } = await start({
      query: login("from_payment"),
      token: { result: "ERROR" },
      start: ok({ sessionid: "s1", logged_user: person(fields) }),
    });
    expect([hasStarted, KIV.getSessionid()]).toEqual([true, sessionid]);
    expect(KIV.localStorage.get("alert")?.phrase).toBe("Kiv Link Used Up");
  });

  test("gives way to a sign-on session", async () => {
    const query = login("from_payment", { oauthSession: "o1" });
    history.replaceState(null, "", "?oauthSession=o1&lang=it#reservations");
    const { addresses, sent, hasStarted, KIV } = await start({ query });
    expect([addresses.length, sent, hasStarted]).toEqual([1, [{ sessionid: "o1" }], true]);
    expect(KIV.queryStringSchemaUrl.doLoginForSchemaUrl).toBe(false);
    // Whoever copies the address must not hand over the session with it.
    expect(location.search + location.hash).toBe("?lang=it#reservations");
  });
});

test.each<[string, Situation, string | undefined]>([
  ["on another one's device", { permanent: { userid: "5" } }, "Kiv Account Of Link"],
  ["on a new device", {}, "Kiv Account Of Link"],
  ["on their own device", { permanent: { userid: "7" } }, undefined],
  [
    "who has just left this window to sign on",
    { here: { owner: "", values: { signsOnSince: Date.now() / 1000 } } },
    undefined,
  ],
])("a link that signs in somebody %s says whose account it is: %s", async (_, situation, phrase) => {
  const { KIV } = await start({
    ...situation,
    query: { oauthSession: "o1" },
    login: { ...ok(person()), sessionid: "o1" },
  });
  const alert = KIV.localStorage.get("alert");
  expect([KIV.getLoggedUserId(), alert?.phrase, alert?.values]).toEqual(["7", phrase, phrase && ["Ana"]]);
});

test.each([
  ["the session has ended", { sessionid: "s1", userid: "7" }, "7"],
  ["somebody else has been here since", { sessionid: "s1", userid: "8" }, ""],
])("whoever comes back after %s", async (_, permanent, awaited) => {
  const { KIV } = await start({
    permanent,
    here: { owner: "7", values: { searchObjects: [{ activityTitle: "Fertility advice" }] } },
  });
  expect([KIV.localStorage.awaits, KIV.localStorage.has("searchObjects")]).toEqual([awaited, false]);
  KIV.setSession("s2", { userid: 7 });
  expect(KIV.localStorage.has("searchObjects")).toBe(awaited === "7");
});

test("a password in the address signs nobody in", async () => {
  const query = { doLogin: "true", username: "ana", password: "secret" };
  const { sent, KIV } = await start({ query });
  expect(sent).toEqual([]);
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret");
  expect(KIV.isLoggedIn()).toBe(false);
});

describe("the phone app", () => {
  test("signs in again with what it has kept, in the device's language", async () => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, isFakeMobileApp: true };
    vi.spyOn(navigator, "language", "get").mockReturnValue("pt-BR");
    const { sent, addresses, KIV } = await start({ permanent: { login_data: { user: "ana" } } });
    expect(sent).toEqual([{ user: "ana", device_model: "phone" }]);
    expect(addresses[0]).toMatch(/lang=pt_BR.*client=app.*device_model=phone/);
    expect(KIV.config.get("lang")).toBe("pt_BR");
  });

  test.each([
    ["without an answer, and tries again next time", { result: "ERROR", exception: "NO_ANSWER" } as const, true],
    ["that refuses", { result: "ERROR", exception: "LOGIN_ERROR" } as const, false],
  ])("keeps what it signs in with after a platform %s", async (_, login, isKept) => {
    window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, isFakeMobileApp: true };
    const kept = { user: "ana", sessionid: "s1" };
    const { KIV, hasStarted } = await start({ permanent: { sessionid: "s1", login_data: kept }, login });
    expect([hasStarted, KIV.isLoggedIn(), KIV.getLoginData()]).toEqual([true, false, isKept ? kept : undefined]);
  });

  test.each<[string, PendingLink, boolean]>([
    ["starts anew in its person's language", {}, false],
    ["first does what the link asks for that has started it", { forcePage: "reservations" }, true],
  ])("%s", async (_, queryStringSchemaUrl, goesOn) => {
    const { hasStarted } = await start({
      start: ok({
        lang: "en",
        instance: { configs: { disableKivLanguageChoice: 0 } },
        sessionid: "s1",
        logged_user: person({ language: "it" }),
      }),
      members: { queryStringSchemaUrl },
    });
    expect(hasStarted).toBe(goesOn);
  });

  test("refuses a device without protection before it asks for anything", async () => {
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
])("the chosen centre %s%s is opened again only while it is listed", async (instance, route, requests, isListed) => {
  window.location.hash = route;
  const { addresses, hasStarted, KIV } = await start({ chosen: JSON.stringify({ instance }) });
  expect([addresses.length, hasStarted]).toEqual([requests, !isListed]);
  expect(vi.mocked(KIV.goToSelectedInstance).mock.calls.length).toBe(isListed ? 1 : 0);
  expect(localStorage.getItem("selectedInstance") !== null).toBe(isListed);
});

test.each<[string, Record<string, string>, string]>([
  ["leads to a page", {}, "#find_doctor/resource/302"],
  ["names a service", { activityid: "102" }, ""],
  ["names a centre", { dbName: "north" }, ""],
])("a link that %s is not taken to the centre chosen before", async (_, query, route) => {
  window.location.hash = route;
  const members = { portalInstances: [{ instance: "north" }, { instance: "south" }] };
  const { KIV, hasStarted } = await start({ query, members, chosen: JSON.stringify({ instance: "south" }) });
  expect([hasStarted, vi.mocked(KIV.goToSelectedInstance).mock.calls.length]).toEqual([true, 0]);
});

describe("a start that the platform refuses", () => {
  const closed: Answer = { result: "EXCEPTION", exception: "VELQUIN_SERVICE_UNAVAILABLE", msg: "Closed" };

  test.each([200, 500])("with status %i stops, says why and offers another try", async (status) => {
    const { alert, hasStarted, KIV } = await start({ start: closed, status, permanent: { sessionid: "s1" } });
    expect(hasStarted).toBe(false);
    expect(alert.mock.lastCall).toEqual([{ msg: "Closed", showReloadPage: true, hideCloseAlertButton: true }]);
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe("s1");
  });

  test.each([200, 503])("with status %i for maintenance goes on to say so", async (status) => {
    const { hasStarted, KIV } = await start({ start: { ...closed, exception: "VELQUIN_SERVICE_NOT_ALLOWED" }, status });
    expect([hasStarted, KIV.isMaintenanceMode, window.location.hash]).toEqual([true, true, "#maintenance"]);
  });
});

test("a page that carries the start answer makes no request", async () => {
  window.KIV_globals = {
    ...window.KIV_globals,
    bootstrapData: ok({ lang: "it", sessionid: "s1", logged_user: person() }),
  };
  const { addresses, KIV, hasStarted } = await start();
  expect([addresses, hasStarted, KIV.config.get("lang"), KIV.getSessionid()]).toEqual([[], true, "it", "s1"]);
});

test("reads the clinic's lists before any page asks for them, also those of the phone build", async () => {
  Object.assign(window.KIV_globals ?? {}, { customerConfig: { instanceConfig: { firstTimeUserCarouselImages: "" } } });
  const { KIV } = await start({
    start: ok({ instance: { configs: { kivPatientBottomBar: { 1: { icon: "dots" } } } } }),
  });
  const read = (name: string) => KIV.config.getInstanceConfig(name);
  expect([read("kivPatientBottomBar"), read("firstTimeUserCarouselImages")]).toEqual([[{ icon: "dots" }], []]);
});
