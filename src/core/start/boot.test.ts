/*
 * Tests the start against a fake KIV: whether the app starts, what the address looks like
 * afterwards and which alerts appear. createApp builds the fake with spies, and the tests enter
 * through prepareAndBoot, or through boot where the cookie and the address play no part. The
 * globals, address, cookies and fetch stub belong to the window and would carry over between
 * tests, so they are set anew before each one.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { t } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { boot, prepareAndBoot } from "./boot.ts";

/**
 * The tests write and read the cookie by this name, so it must match the one the app uses.
 */
const START_BLOCKER_COOKIE_NAME = "disableMainBuildStart";

beforeEach(() => {
  window.KIV_globals = { dbName: "demo" };
  window.bundleUtilities2 = undefined;
  // boot takes forceLog=true as the development environment. Tests that set their own address or
  // query drop it.
  history.replaceState(null, "", "?forceLog=true");
  for (const name of [START_BLOCKER_COOKIE_NAME, "mainLoaded"]) setCookie(`${name}=; max-age=0`);
  // The clinic's settings in createApp define Own too, with another text, so a test can tell which
  // source wins.
  vi.stubGlobal("fetch", async () => new Response('{"Retry": "Try again", "Own": "Of the file"}'));
});

function setCookie(text: string): void {
  // biome-ignore lint/suspicious/noDocumentCookie: sets the cookie like a hosting page
  document.cookie = text;
}

/**
 * The given members are spread last and replace a default as a whole: an override of config has to
 * bring all the methods that the start calls.
 */
function createApp(members: { [Name in keyof Kiv]?: unknown } = {}) {
  const alert = vi.fn();
  const settings: Record<string, unknown> = { lang: "en", instance: { spec_lang: { Own: "Of the clinic" } } };
  const KIV = fakeKiv({
    init: vi.fn(async () => {}),
    start: vi.fn(),
    log: () => {},
    // Calls the loader once without a retry, so a missing translation file fails at once.
    retryLoad: (load: () => Promise<unknown>) => load(),
    addBeforeLeavingHandler: vi.fn(),
    sendMessageToParentFrame: vi.fn(),
    mainRegion: { reset: vi.fn() },
    config: {
      get: (name: string) => settings[name],
      getInstanceConfig: () => undefined,
      isMobile: () => false,
      isNewLauncher: () => true,
    },
    TM: { init: vi.fn(), unblockLoading: vi.fn() },
    MAM: { init: vi.fn() },
    localStorage: createTestWindowStore(),
    isKioskKiv: () => false,
    isLoggedIn: () => true,
    ...members,
  });
  // Both commands share one spy, so an alert is seen whichever of them shows it.
  KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:alert:danger": alert });
  return { KIV, alert };
}

const openLink = vi.fn();

describe("this build of the app", () => {
  // Columns after the title: cookie before the start, whether mainLoaded is set, whether the app
  // starts, cookie afterwards, number of downloads. An undefined cookie afterwards means that none
  // is left.
  test.each([
    ["starts without the cookie that can block the start", undefined, false, true, undefined, 0],
    ["starts and is downloaded if another build has set the cookie to 1", "1", false, true, "2", 1],
    ["starts without another download if the device has this build already", "1", true, true, "2", 0],
    ["does not start if its previous start has set the cookie to 2", "2", false, false, undefined, 0],
    ["starts if the cookie has an unknown value", "7", false, true, undefined, 0],
  ])("%s", async (_, cookieValue, isLoaded, shouldStart, nextCookieValue, downloadCount) => {
    const downloadAndCacheMainBuild = vi.fn();
    window.bundleUtilities2 = () => ({ downloadAndCacheMainBuild });
    if (cookieValue) setCookie(`${START_BLOCKER_COOKIE_NAME}=${cookieValue}`);
    if (isLoaded) setCookie("mainLoaded=1");
    const { KIV } = createApp();
    await prepareAndBoot(KIV, openLink);
    expect(vi.mocked(KIV.start).mock.calls.length > 0).toBe(shouldStart);
    expect(new RegExp(`${START_BLOCKER_COOKIE_NAME}=(\\w+)`).exec(document.cookie)?.[1]).toBe(nextCookieValue);
    expect(downloadAndCacheMainBuild).toHaveBeenCalledTimes(downloadCount);
  });
});

test("the clinic's own translations have priority, and an alert from before a reload is shown once, on the first page", async () => {
  const { KIV, alert } = createApp();
  const savedAlert: AlertOptions = { type: "warning", msg: "Hello" };
  KIV.localStorage.set("alert", savedAlert);
  await boot(KIV, { forceLog: "1" });
  // Only the text "true" selects development, so "1" gives production.
  expect(KIV.init).toHaveBeenCalledWith({ querystring: { forceLog: "1" }, environment: "production" });
  expect(t("Own")).toBe("Of the clinic");
  expect(alert).not.toHaveBeenCalled();
  // The second page start shows that the listener runs only once.
  KIV.trigger("subapp:start", "search").trigger("subapp:start", "login");
  expect(alert.mock.calls).toEqual([[savedAlert]]);
});

// Each row arranges a failure at another step: the first rejects init, the second lets init pass
// and answers the request for the phrases with 404.
test.each<[string, () => { [Name in keyof Kiv]?: unknown }]>([
  ["an error", () => ({ init: () => Promise.reject(new Error("broken")) })],
  [
    "a missing translation file",
    () => {
      vi.stubGlobal("fetch", async () => new Response("", { status: 404 }));
      return {};
    },
  ],
])("%s stops the start with an alert instead of the spinner", async (_, arrange) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { KIV, alert } = createApp(arrange());
  await boot(KIV, {});
  expect([alert.mock.lastCall?.[0].showReloadPage, vi.mocked(KIV.start).mock.calls.length]).toEqual([true, 0]);
  expect(KIV.mainRegion.reset).toHaveBeenCalled();
  expect(KIV.sendMessageToParentFrame).toHaveBeenCalledWith({ fn: "kivLauncher-hideLoader" });
});

describe("the phone app", () => {
  // Columns after the title: clinic's name in the query, whether pinning succeeds, script paths
  // expected in the page, number of init calls.
  test.each([
    ["runs the customer file of the clinic in the URL", "clinic", true, ["/customers/clinic.js"], 1],
    ["does not start if the device cannot pin the certificates", "clinic", false, ["/customers/clinic.js"], 0],
    ["runs no customer file if the clinic's name is a path", "../x", true, [], 1],
    ["runs no customer file if the clinic's name is a URL", "https://evil.example/x", true, [], 1],
  ])("%s", async (_, dbName, areCertificatesPinned, files, startCount) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    window.KIV_globals = { fromMobileApp: true };
    // Encoded, so that a name with slashes arrives as one value.
    history.replaceState(null, "", `?dbName=${encodeURIComponent(dbName)}`);
    const scriptPaths: string[] = [];
    // Nothing is downloaded: the stub notes the path, sets customerConfig and calls onload itself,
    // because no real load event will come.
    vi.spyOn(document.body, "append").mockImplementation((script) => {
      scriptPaths.push(new URL((script as HTMLScriptElement).src).pathname);
      Object.assign(window.KIV_globals ?? {}, { customerConfig: {} });
      (script as HTMLScriptElement).onload?.(new Event("load"));
    });
    const bridge = {
      whenReady: async () => {},
      webView: { disableForcedDarkMode: vi.fn() },
      secureHttp: { trustPinnedCertificates: () => (areCertificatesPinned ? Promise.resolve() : Promise.reject()) },
    };
    const { KIV } = createApp({ bridge });
    await prepareAndBoot(KIV, openLink);
    // The customer file is loaded before the pinning, so the row without pinned certificates still
    // lists it although init is not called.
    expect([scriptPaths, vi.mocked(KIV.init).mock.calls.length]).toEqual([files, startCount]);
  });
});

test("a password in the URL is removed before it can be stored", async () => {
  // The lone % is not valid encoding and has to survive as it is, while %C3%A0+b is decoded to "à
  // b".
  history.replaceState(null, "", "?a=100%&password=secret&b=%C3%A0+b#login");
  const { KIV } = createApp();
  await prepareAndBoot(KIV, openLink);
  expect(vi.mocked(KIV.init).mock.lastCall?.[0].querystring).toEqual({ a: "100%", b: "à b" });
  expect(window.location.href).not.toContain("secret");
  expect(window.location.hash).toBe("#login");
});

// A bare page loses its slash and its parameters, while a longer route loses only the last slash.
// Slashes inside a value are encoded, so that 01/02/2027 is not split into route parts.
test.each([
  ["#find_doctor/", "#find_doctor"],
  ["#find_doctor?utm_source=letter&a=b/c", "#find_doctor"],
  ["#search&fbclid=1", "#search"],
  ["#find_doctor/resource/302/?utm_source=letter", "#find_doctor/resource/302?utm_source=letter"],
  ["#availabilities/query/a=102&start_date=01/02/2027", "#availabilities/query/a=102&start_date=01%2F02%2F2027"],
])("a link with the route %s opens %s", async (link, route) => {
  history.replaceState(null, "", link);
  await prepareAndBoot(createApp().KIV, openLink);
  expect(window.location.hash).toBe(route);
});

test("a link that opens the app is logged without its query", () => {
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  // The handler defers its work with setTimeout, and fake timers let the test run it at once.
  vi.useFakeTimers();
  const { KIV } = createApp();
  // Not awaited: the handler is set before the first await, so it exists as soon as this call
  // returns.
  prepareAndBoot(KIV, openLink);
  window.handleOpenURL?.("clinic://?sessionid=secret");
  vi.runAllTimers();
  vi.useRealTimers();
  expect(openLink).toHaveBeenCalledWith(KIV, "clinic://?sessionid=secret");
  // Compares the full list of calls, so a further entry that shows the query would fail the test.
  expect(log.mock.calls).toEqual([["received url: clinic://"]]);
});
