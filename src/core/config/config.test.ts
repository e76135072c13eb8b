/*
 * Checks the configuration model as a whole: which source wins for a value, how loosely typed
 * settings are read, and which parameters and cache rules requests get. Most tests build a model
 * with `createConfig`, which plays the platform's answer and the page query, while the customer
 * file is simulated through the page globals. Those globals, the URL and the window width are
 * reset before each test, since the model reads them while it runs. The geolocator is the
 * exception: it lives in a module variable and survives from one test to the next.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { getPageGlobals } from "../start/globals.ts";
import { fakeKiv } from "../testing.ts";
import { ConfigModel } from "./config.ts";
import { selectSlotGrouping } from "./config-search.ts";

/**
 * An anonymous visitor on an ordinary browser. The request parameter methods call these members on
 * KIV, so the fake has to answer them.
 */
const visitorMembers = {
  getSessionid: () => undefined,
  isKioskKiv: () => false,
  isAuthModeEnabled: () => false,
};

function createConfig(settings: Record<string, unknown> = {}, querystring: Record<string, string> = {}) {
  const KIV = fakeKiv({ ...visitorMembers, querystring });
  const config = new ConfigModel(KIV, querystring);
  // Settings are set after construction because the constructor drops `instance` from the query.
  // This replaces the whole default `instance`, including `members` and `schedule_info`.
  config.set({ instance: { configs: settings } });
  return { KIV, config };
}

beforeEach(() => {
  // A fresh object also removes the `customerConfig` that some tests add, which would otherwise
  // override the settings of later tests.
  window.KIV_globals = { dbName: "demo", hostname: "clinic.example" };
  history.replaceState(null, "", "/");
  // Wide enough for the desktop layout, which starts at 699.
  window.innerWidth = 1024;
});

describe("the page's URL", () => {
  it("can set the language, but not the host, the clinic's settings or other protected values", () => {
    const protectedFields = ["hostname", "ajax", "restapi", "instance", "accesspoint", "css", "dossier", "langs"];
    // Each name gets the same marker value, so that leaks can be counted in the serialised model.
    const query = Object.fromEntries([...protectedFields, "langSpecificVersion", "lang"].map((name) => [name, "evil"]));
    const config = new ConfigModel(fakeKiv(visitorMembers), query);

    expect(config.get("lang")).toBe("evil");
    expect(config.getAjaxUrl()).toBe("https://clinic.example/json.php");
    expect(config.get("restapi")).toEqual({ subpath: "api/v3" });
    // Exactly one match is expected, from `lang`. This also catches a protected value that ends up
    // under another attribute.
    expect(JSON.stringify(config.toJSON()).match(/evil/g)).toHaveLength(1);
  });

  it.each([
    ["https:", "http://site.example/", "https"],
    ["http:", "https://site.example/", "https"],
    ["http:", "http://site.example/", "http"],
  ])("with the protocol %s and the parent page %s, the app uses %s URLs", (protocol, parent_location, expected) => {
    const { config } = createConfig({}, { parent_location });
    // Replaced only after the model exists, because the stub has nothing but a protocol.
    vi.stubGlobal("location", { protocol });
    expect(config.getRightProtocol()).toBe(expected);
    vi.unstubAllGlobals();
  });

  it("does not replace the request version of the phone build", () => {
    expect(new ConfigModel(fakeKiv(), {}).get("version")).toBe("1.1");
    expect(new ConfigModel(fakeKiv(), { version: "2.0" }).get("version")).toBe("2.0");
    // Added after the first two expectations, which need a page without a customer file: the
    // default "1.1" applies first, then the query's "2.0", and finally "3.4" wins over the query.
    getPageGlobals().customerConfig = { version: "3.4" };
    expect(new ConfigModel(fakeKiv(), { version: "2.0" }).get("version")).toBe("3.4");
  });
});

it("the phone build's settings have priority over the platform's, also if they switch something off", () => {
  const { config } = createConfig({ isPortal: 1, allowFamilies: "1" });
  // `isPortal: 0` must win although it is falsy, and `allowFamilies` is left out here to show that
  // the platform's "1" is still used.
  getPageGlobals().customerConfig = { instanceConfig: { isPortal: 0 } };
  expect([config.isPortalInstance(), config.allowFamilies()]).toEqual([false, true]);
});

it.each([
  ["on", [1, "1", true, "true"]],
  ["off", [0, "0", "", null, false, "false", "null", [], undefined]],
])("recognises all values that switch a setting %s", (state, values) => {
  // The values pass through the whole reading path. "0" becomes 0 on the way, and null and
  // undefined are replaced by the default, which is false here.
  const results = values.map((price) => createConfig({ price }).config.isSettingOn("price"));
  expect(results).toEqual(values.map(() => state === "on"));
});

it("uses the default for a missing setting, but not for an empty one or 0", () => {
  const isOnByDefault = (settings: Record<string, unknown>) =>
    createConfig(settings).config.isSettingOn("disableLogin", true);
  expect([isOnByDefault({}), isOnByDefault({ disableLogin: "" }), isOnByDefault({ disableLogin: 0 })]).toEqual([
    true,
    false,
    false,
  ]);
});

describe("request parameters", () => {
  it("contain no session id in the start request, and `nocache: 1` if the URL's `nocache` has no value", () => {
    // The bare parameter is only in the URL and not in the query object given to the model, so
    // `nocache: 1` can only come from reading the address itself.
    history.replaceState(null, "", "/?nocache");
    const { KIV, config } = createConfig({}, { lang: "en" });
    const commonParameters = { version: "1.1", lang: "en", nocache: 1, client: "desktop" };
    // With `true` the `sessionid` key is left out altogether; without it, a visitor would send an
    // empty text.
    expect(config.getAjaxDefaultParams(KIV, true)).toEqual({ dbName: "demo", ...commonParameters });
    // This variant has no `dbName`, and names the application because the query has no `fromApp`.
    expect(config.getAjaxDefaultParamsV3(KIV)).toEqual({ ...commonParameters, application: "KIV" });
  });

  it("have a fixed order and identify the client", () => {
    const query = { fromApp: "1", kiosk: "7", kivAllowMultipleReservations: "1" };
    const { KIV, config } = createConfig({}, query);
    // Turns the visitor into a logged-in kiosk user. The field getter answers the same for any
    // field name, so it stands in for `auth_mode`.
    Object.assign(KIV, {
      getSessionid: () => "s1",
      isKioskKiv: () => "7",
      isAuthModeEnabled: () => true,
      getLoggedUserDataField: () => "from_payment",
    });
    window.innerWidth = 698;
    // Comparing objects would ignore the order of keys, so the entries are joined into one text.
    // Each pair becomes "name,value", and the undefined language leaves "lang," with nothing after
    // it.
    expect(Object.entries(config.getAjaxDefaultParams(KIV)).join("&")).toBe(
      "dbName,demo&version,1.1&lang,&sessionid,s1&fromApp,1&kiosk,7&kivAllowMultipleReservations,1" +
        "&client,mobile&auth_mode,from_payment",
    );
    // `fromApp` already identifies the client, so `application` is omitted.
    expect(config.getAjaxDefaultParamsV3(KIV)).not.toHaveProperty("application");
  });
});

it("keeps cached catalogue lists for a patient's next sessions, until the catalogue's timestamp changes or the lists expire", () => {
  const { config } = createConfig({ wantsRecache: 1 });
  // For a patient the session id is left out of account, which lets the next session reuse the
  // list. For a back-office user in the next line it still counts.
  expect(config.getAjaxWithoutFilters("areas", false)).toEqual(["sessionid", "nocache"]);
  expect(config.getAjaxWithoutFilters("areas", true)).toEqual(["nocache"]);
  expect([config.getAjaxCache("areas"), config.getAjaxCache("users/5")]).toEqual([true, false]);
  // With the server cache on, the list has no expiry of its own; with it off, the rule gives
  // undefined.
  expect(config.getAjaxExpires("areas")).toBe(false);
  expect(createConfig().config.getAjaxExpires("areas")).toBeUndefined();
  // Every object inherits a "toString" member, so a careless lookup by name would find a function
  // instead of the default rule with 3600.
  expect(config.getAjaxExpires("toString")).toBe(3600);
});

it("uses the desktop layout from 699 pixels", () => {
  const { config } = createConfig();
  const layouts = [698, 699].map((width) => {
    // The width is read at each call, so one model can be asked twice.
    window.innerWidth = width;
    return config.isMobile();
  });
  expect(layouts).toEqual([true, false]);
});

it.each([
  [
    "location if patients see no doctors",
    undefined,
    { areas: true, resources: true },
    { areas: true, resources: false },
    "D",
  ],
  [
    "doctor if patients see no locations",
    undefined,
    { areas: true, resources: true },
    { areas: false, resources: true },
    "B",
  ],
  [
    "doctor and location if patients see both",
    "A",
    { areas: true, resources: true },
    { areas: true, resources: true },
    "BD",
  ],
  [
    "location if the search for doctors is disabled",
    "BD",
    { areas: true, resources: false },
    { areas: false, resources: false },
    "D",
  ],
  [
    "doctor if the search for locations is disabled",
    "D",
    { areas: false, resources: false },
    { areas: true, resources: true },
    "B",
  ],
  [
    "insurance if the clinic has set this",
    "C",
    { areas: true, resources: true },
    { areas: true, resources: true },
    "C",
  ],
])("groups slots by %s", (_, setting, enabled, visible, expected) => {
  // The fourth case shows the order of the checks: nothing is visible, yet the result is "D",
  // because the disabled search for doctors is decided before visibility.
  expect(selectSlotGrouping(setting, enabled, visible)).toBe(expected);
});

it("accepts the settings of search widgets and pages as numbers, texts or null", () => {
  const { config } = createConfig({
    areas: { visibility: "0" },
    resources: { visibility: 0, order: "2" },
    dates: null,
    kivConfigurationTemplate: "resource_2",
    kivSecondConfigurationTemplate: "",
  });
  // "areas" is off through the text "0", "resources" stays on because a numeric 0 counts as not
  // set, "dates" is null and "times" is missing.
  const areEnabled = ["areas", "resources", "dates", "times"].map((name) => config.isSearchWidgetEnabled(name));
  expect(areEnabled).toEqual([false, true, false, false]);
  expect([config.getSearchWidgetOrder("resources"), config.getSearchWidgetOrder("times")]).toEqual([2, 0]);
  expect([config.getDefaultSearchEntity(), config.getSecondSearchPage()]).toEqual(["resource", undefined]);
  // Without any second template the fallback page is returned, unlike the empty text above, which
  // means no second page.
  expect(createConfig().config.getSecondSearchPage()).toBe("search_activity");
});

it("allows patients without a checked identity everything that the clinic does not restrict", () => {
  const certificationSettings = {
    enabled: "1",
    services: { payments: { online: { enabled: "1" }, link: { enabled: 0 } } },
  };
  const { KIV, config } = createConfig({ externalUserCertification: certificationSettings });
  const areAllowed = ["online", "link", "other"].map((action) => config.isExternalUserAllowed(KIV, "payments", action));
  // "other" is not listed under the service and is refused like the disabled "link".
  expect(areAllowed).toEqual([true, false, false]);
  // A clinic without the certification setting allows the same action that was refused above.
  expect(createConfig().config.isExternalUserAllowed(KIV, "payments", "link")).toBe(true);
});

it("requests the device's position once per page load, even after a refusal", async () => {
  // Refuses at once, as a browser does when the user declines.
  const getCurrentPosition = vi.fn((_: unknown, refuse: (reason: Error) => void) => refuse(new Error("denied")));
  vi.stubGlobal("navigator", { userAgent: "", geolocation: { getCurrentPosition } });
  const firstGeolocator = createConfig().config.geolocatorFactory();
  await expect(firstGeolocator.loadCoordinates()).rejects.toThrow("denied");
  // A second model stands for a repeated start. It gets the geolocator of the first, whose failed
  // request is kept, so the place lookup rejects before any map script is loaded.
  const { KIV, config } = createConfig();
  await expect(config.geolocatorFactory().loadPlaceData(KIV, "en")).rejects.toThrow("denied");
  // An earlier test in this file that loaded the position would leave its result in the shared
  // geolocator, and this count would then be 0.
  expect(getCurrentPosition).toHaveBeenCalledTimes(1);
  vi.unstubAllGlobals();
});
