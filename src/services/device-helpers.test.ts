/*
 * Tests helpers that depend on the browser or the phone: device detection, the loader of the maps
 * script, the choice of a navigation app, the device's calendars, the offline dialog, and the
 * loader of scripts and style sheets. The tests replace what the helpers read, which is the
 * navigator's properties, globals on `window` and a fake `KIV` with only the members a case needs.
 * No network takes part: the tests dispatch the load and error events of script and link elements
 * themselves.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { loadGoogleAPI, loadGooglePlacesAPI } from "../core/config/maps-script.ts";
import { disconnectAlertInformation } from "../core/device/offline-dialog.ts";
import { getDeviceLanguage } from "../core/start/device-language.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { isAppleDevice, isIE, isMobileApp } from "../utilities/browser.ts";
import { loadjscssfile } from "../utilities/page-elements.ts";
import { getDeviceEventsFromCalendar } from "./device-calendar.ts";
import { openRightMap } from "./navigation-apps.ts";

/**
 * Replaces the getters, because these properties of `navigator` cannot be assigned. The cast only
 * satisfies the type of `spyOn`; the actual name is used.
 */
const mockNavigator = (members: Partial<Record<"userAgent" | "appName" | "language", string>>) => {
  for (const [name, value] of Object.entries(members))
    vi.spyOn(navigator, name as "userAgent", "get").mockReturnValue(value);
};
/**
 * Queries the document anew at each call, in document order, so an index such as `[1]` means the
 * second script present at that moment.
 */
const getScripts = () => [...document.querySelectorAll<HTMLScriptElement>("script")];

// The maps test leaves `window.google` behind and several tests set `KIV_globals`; either could
// change the result of a later test.
afterEach(() => {
  window.KIV_globals = undefined;
  Reflect.deleteProperty(window, "google");
  document.body.replaceChildren();
});

describe("the device detection", () => {
  // With `true` as its argument, `isMobileApp` accepts only the real app, so the same globals give
  // two different answers.
  it("distinguishes the real phone app from a simulated one", () => {
    window.KIV_globals = { fromMobileApp: true, isFakeMobileApp: true };
    expect([isMobileApp(), isMobileApp(true)]).toEqual([true, false]);
  });

  it("recognises browsers and devices", () => {
    // `isIE` returns the version as a number, here 11, and false for other browsers.
    mockNavigator({ userAgent: "Mozilla/5.0 (Windows NT 10.0; Trident/7.0; rv:11.0) like Gecko", appName: "Netscape" });
    expect(isIE()).toBe(11);
    mockNavigator({ userAgent: "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)" });
    expect([isIE(), isAppleDevice()]).toEqual([false, false]);
    // Apple tablets send the same user agent as Apple computers, so only the phone app knows the platform.
    window.KIV_globals = { fromMobileApp: true };
    window.KIV_shell = { device: { platform: "iOS" } };
    expect(isAppleDevice()).toBe(true);
    window.KIV_shell = undefined;
  });

  // A region is joined with an underscore, a bare "pt" gets "PT" as its region, and "es-419" is
  // reduced to "es". An empty language gives null, while `defaultLang` stays "en".
  it.each([
    ["pt-BR", "pt_BR"],
    ["pt", "pt_PT"],
    ["es-419", "es"],
    ["", null],
  ])("converts the browser's language %j to %j", (language, deviceLang) => {
    mockNavigator({ language });
    expect(getDeviceLanguage()).toEqual({ deviceLang, defaultLang: "en" });
  });
});

describe("the maps service", () => {
  const createClinicKiv = (key: string) =>
    fakeKiv({
      config: { getGoogleMapsScriptAPIKey: () => key, getGooglePlacesAPIKey: () => key, isLocalHost: () => false },
      localStorage: createTestWindowStore({ GoogleMapAPISessionToken: "token" }),
    });

  it("rejects without a key, and loads nothing", async () => {
    await expect(loadGoogleAPI(createClinicKiv(""), "es")).rejects.toThrow();
    expect(getScripts()).toHaveLength(0);
  });

  it("is loaded once, and again after an error", async () => {
    // Both functions are called before either has settled and must share one script element.
    const failedRequests = [loadGoogleAPI(createClinicKiv("K"), "es"), loadGooglePlacesAPI(createClinicKiv("K"), "es")];
    expect(getScripts()).toHaveLength(1);
    // One error event has to reject both promises. The next attempt must then start afresh instead
    // of reusing the failed one.
    getScripts()[0]?.dispatchEvent(new Event("error"));
    expect((await Promise.allSettled(failedRequests)).map(({ status }) => status)).toEqual(["rejected", "rejected"]);

    // Not awaited yet: these promises settle only after the callback has been called further down,
    // so awaiting them here would block the test.
    const successfulRequests = Promise.all([
      loadGoogleAPI(createClinicKiv("K"), "es"),
      loadGooglePlacesAPI(createClinicKiv("K"), "es"),
    ]);
    // The failed script still counts as the first one, so the retry is at index 1.
    expect(getScripts()).toHaveLength(2);
    const url = new URL(getScripts()[1]?.src ?? "");
    // Compares the complete query, so an additional parameter would fail the test, too.
    expect(Object.fromEntries(url.searchParams)).toEqual({
      key: "K",
      sessiontoken: "token",
      libraries: "places",
      language: "es",
      callback: "KIV_GoogleAPICallback",
    });
    // Plays the part of the loaded script: first `window.google` exists, then the function named
    // in the `callback` parameter is called.
    Object.assign(window, { google: {} });
    Reflect.get(window, "KIV_GoogleAPICallback")();
    await successfulRequests;
    // Once the service is available, another call resolves without a new script, even with a
    // different key.
    await loadGoogleAPI(createClinicKiv("other"), "es");
    expect(getScripts()).toHaveLength(2);
  });
});

describe("the phone app", () => {
  // Each row holds the description, the user agent, the installed apps, the expected buttons
  // before "Cancel", the pressed button and the opened URL. Buttons count from 1: on the iPhone
  // with Waze, 1 is "Waze" and opens its URL, but on the Android phone without a maps app 1 is
  // already "Cancel", so nothing is opened.
  it.each([
    [
      "Waze and the default maps app on an iPhone with Waze",
      "iPhone",
      ["waze://"],
      ["Waze", "App Maps Dialog Maps"],
      1,
      "https://waze.com/ul?ll=45,9",
    ],
    [
      "the default maps app on an iPhone without other maps apps",
      "iPhone",
      [],
      ["App Maps Dialog Maps"],
      1,
      "maps://?q=45,9",
    ],
    [
      "Google Maps on an Android phone with Google Maps",
      "Android",
      ["com.google.android.apps.maps"],
      ["Google Maps"],
      1,
      "geo:45,9?q=St%20Mary",
    ],
    ["no maps app on an Android phone without one", "Android", [], [], 1, undefined],
  ])("offers %s", async (_, userAgent, installedApps: string[], expectedApps: string[], pressedButton, url) => {
    window.KIV_globals = { fromMobileApp: true };
    mockNavigator({ userAgent });
    const confirm = vi.fn(async () => pressedButton);
    const openInSystem = vi.fn();
    // Compares the whole string, so the rows must list exactly what the code asks for: a URL
    // scheme on the iPhone and a package name on Android.
    const apps = { isInstalled: async (schema: string) => installedApps.includes(schema) };
    await openRightMap(fakeKiv({ bridge: { apps, dialogs: { confirm }, openInSystem } }), 45, 9, "St Mary");
    expect(confirm).toHaveBeenCalledWith(
      expect.objectContaining({ buttons: [...expectedApps, "App Maps Dialog Cancel"] }),
    );
    // Checks the full list of calls, so opening a second URL would fail as well.
    expect(openInSystem.mock.calls).toEqual(url ? [[url]] : []);
  });

  it("returns the events of all calendars that it can read", async () => {
    // The second calendar fails, which must not cost the events of the first and third.
    const findEvents = vi.fn(async ({ id }: { id: number }) => {
      if (id === 2) throw new Error("locked");
      return [{ title: `Event ${id}` }];
    });
    const calendar = { list: async () => [{ id: 1 }, { id: 2 }, { id: 3 }], findEvents };
    const from = new Date();
    const events = await getDeviceEventsFromCalendar(fakeKiv({ bridge: { calendar } }), from);
    expect(events.map(({ title }) => title)).toEqual(["Event 1", "Event 3"]);
    // With only `from` given, the end stays undefined; the default of one year applies only if
    // both dates are missing.
    expect(findEvents).toHaveBeenCalledWith({ id: 1 }, from, undefined);
  });

  it("offers a retry only if there is a retry function", async () => {
    // Answers 2 to both dialogs. That is "Retry" in the second one, while the first has only "OK"
    // and no function to call.
    const confirm = vi.fn(async (_dialog: { buttons: string[] }) => 2);
    const retry = vi.fn();
    const KIV = fakeKiv({ bridge: { dialogs: { confirm } } });
    disconnectAlertInformation(KIV);
    disconnectAlertInformation(KIV, retry);
    // `disconnectAlertInformation` is not awaited, so the test waits until the answer has reached
    // `retry`.
    await vi.waitFor(() => expect(retry).toHaveBeenCalledOnce());
    expect(confirm.mock.calls.map(([{ buttons }]) => buttons)).toEqual([["OK"], ["Cancel", "Retry"]]);
  });
});

it("loads scripts and style sheets, and returns whether they were loaded", async () => {
  const onLoad = vi.fn();
  // Both loads have to be started before the events are dispatched, since their promises wait for
  // these events. A failed load gives false instead of a rejection.
  const results = [loadjscssfile("/a.js", onLoad), loadjscssfile("/theme.css")];
  getScripts()[0]?.dispatchEvent(new Event("load"));
  document.querySelector("link[href='/theme.css']")?.dispatchEvent(new Event("error"));
  expect(await Promise.all(results)).toEqual([true, false]);
  expect(onLoad).toHaveBeenCalledOnce();
});
