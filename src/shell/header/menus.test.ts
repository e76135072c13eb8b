/*
 * Checks which menu items each kind of user gets on desktops and phones, and which item and back
 * title belong to a route. Most tests build a fake clinic with `createClinicKiv`, override a few
 * settings or members, and compare the resulting items as short names. The fake starts as a
 * desktop with a visitor who is not signed in, so each case states only what differs from that.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { createTestWindowStore } from "../../core/testing.ts";
import { pages } from "../../pages/index.ts";
import { type FakeKivOptions, fakeKivWithPageHelpers } from "../testing.ts";
import { getActivePage, isActiveMenuItem } from "./active-page.ts";
import { buildMainMenu } from "./main-menu.ts";
import { createMenuItem, type MenuItem, openMenuItem } from "./menu-item.ts";
import { getBottomBarConfig, getMobileMenus, splitBottomBar } from "./mobile-menus.ts";
import { buildRightMenu } from "./right-menu.ts";

const returnTrue = () => true;
const returnFalse = () => false;

const ALL_PAGE_KEYS =
  "home search myReservations cancelReservations patients dossier downloads findDoctor talkToDoctor findLocation price blog community profile support info logout";
/**
 * Makes each listed page visible to users and operators. Pages that are not listed have no
 * settings at all, which is how the cases hide them. Extra settings are merged per page, so `{
 * blog: { url } }` adds an address and leaves the blog visible.
 */
const createMenuSettings = (keys: string, otherSettings: Record<string, object> = {}) =>
  Object.fromEntries(keys.split(" ").map((key) => [key, { visible: 1, visibleForOperator: 1, ...otherSettings[key] }]));

const signedIn: Partial<Record<keyof Kiv, unknown>> = { isLoggedIn: returnTrue };
/**
 * Both checks have to change together: `isMobile` selects the phone menu, while the default
 * `isDesktop` would still say true.
 */
const phoneConfig = { isMobile: returnTrue, isDesktop: returnFalse };

/**
 * Overrides are spread last and replace whole values. A case that passes `menuConfiguration`
 * therefore drops the full page list, and one that passes `undefined` for a setting removes the
 * default given here.
 */
function createClinicKiv({ settings, config, members }: FakeKivOptions = {}) {
  // Every user type starts as false, so a case turns on just the one it is about.
  const userTypeChecks = Object.fromEntries(
    "isAdminLoggedIn isOneTimeUser isSamlUser isOrvessaUser isBaseResourceLoggedIn isResourceLoggedIn"
      .split(" ")
      .map((name) => [name, returnFalse]),
  );
  return fakeKivWithPageHelpers({
    settings: {
      menuConfiguration: createMenuSettings(ALL_PAGE_KEYS),
      desktopMenuConfiguration: createMenuSettings(ALL_PAGE_KEYS),
      personalHealthRecord: 1,
      disableKivLanguageChoice: 0,
      disableLogin: 0,
      ...settings,
    },
    config: {
      isDesktop: returnTrue,
      isIpad: returnFalse,
      isInternalKiv: returnFalse,
      isOtuFirst: returnFalse,
      isSearchWidgetEnabled: returnTrue,
      // Answers only for the languages; any other name gives undefined, as if it were not
      // configured.
      get: (name: string) => (name === "langs" ? { en: "English", it: "Italiano" } : undefined),
      ...config,
    },
    members: {
      ...userTypeChecks,
      pages,
      querystring: {},
      getCurrentRoute: () => "search",
      getLoggedUserDataField: () => undefined,
      ...members,
    },
  }).KIV;
}

/**
 * Items without a settings key appear under their page name. The names are joined in menu order,
 * so the comparisons check the order as well as the selection.
 */
const getItemNames = (items: MenuItem[]) => items.map(({ config, page }) => config ?? page).join(" ");

const desktopPages = "search myReservations patients cancelReservations dossier";
/**
 * A desktop menu lacks these, because `buildMainMenu` adds the phone pages and the language item
 * only if `isMobile` is true.
 */
const lastMobileItems = "info profile support languageChoice";

// On the default desktop all four information pages are visible, so they are grouped and missing
// from the main menu. In the first phone case only the blog has a URL, so price and community stay
// out, while talkToDoctor needs none. The tablet has `isIpad` true, but `isMobile` rules out the
// drop-down. The one-time user gets a logout item although the menu settings list only the
// profile, because that item is built before the visibility check.
test.each<[string, FakeKivOptions, string]>([
  ["a desktop shows the information pages in a separate dropdown", {}, `${desktopPages} findDoctor findLocation`],
  [
    "a phone shows the information pages in its menu if they have a URL",
    {
      config: phoneConfig,
      settings: {
        adminPhone: "555",
        menuConfiguration: createMenuSettings(ALL_PAGE_KEYS, { blog: { url: "https://blog.example" } }),
      },
    },
    `${desktopPages} talkToDoctor blog findDoctor findLocation ${lastMobileItems}`,
  ],
  [
    "a tablet with the mobile layout shows the information pages in its menu",
    { config: { ...phoneConfig, isIpad: returnTrue }, settings: { kivContactsDescription: "Call 555" } },
    `${desktopPages} talkToDoctor findDoctor findLocation ${lastMobileItems}`,
  ],
  [
    "without contact details, the menu has no support page",
    { config: phoneConfig, settings: { menuConfiguration: createMenuSettings("search info") } },
    "search login languageChoice",
  ],
  [
    "a one-time user can only end the session",
    {
      config: phoneConfig,
      members: { ...signedIn, isOneTimeUser: returnTrue },
      settings: { menuConfiguration: createMenuSettings("profile") },
    },
    "languageChoice logout",
  ],
  [
    "without a profile page, the menu shows patients the privacy settings and the messages",
    { config: phoneConfig, members: signedIn, settings: { menuConfiguration: createMenuSettings("search logout") } },
    "search profile notifications languageChoice logout",
  ],
  [
    "without a profile page, the menu shows staff the messages",
    {
      config: phoneConfig,
      members: { ...signedIn, isAdminLoggedIn: returnTrue },
      settings: { menuConfiguration: createMenuSettings("search logout") },
    },
    "search notifications languageChoice logout",
  ],
  [
    "without a profile page, a visitor can sign in; without the language setting, there is no language choice",
    {
      config: phoneConfig,
      settings: { menuConfiguration: createMenuSettings("search"), disableKivLanguageChoice: undefined },
    },
    "search login",
  ],
  [
    "without a health record, the menu shows the downloads page",
    {
      settings: {
        personalHealthRecord: 0,
        defaultDownloadsPath: "/results",
        desktopMenuConfiguration: createMenuSettings("dossier downloads"),
      },
    },
    "downloads",
  ],
])("%s", (_name, options, expected) => {
  expect(getItemNames(buildMainMenu(createClinicKiv(options)))).toBe(expected);
});

test("the appointments item opens the calendar for operators", () => {
  // The fake returns 1 for whatever field is asked, while the patient below keeps the default,
  // undefined.
  const members = { ...signedIn, isAdminLoggedIn: returnTrue, getLoggedUserDataField: () => 1 };
  // Both items are found by their settings key, because the key is the same and only the page
  // differs.
  const [operatorItem, patientItem] = [createClinicKiv({ members }), createClinicKiv({ members: signedIn })].map(
    (KIV) => buildMainMenu(KIV).find(({ config }) => config === "myReservations"),
  );
  expect([operatorItem?.page, patientItem?.page]).toEqual(["agenda", "reservations"]);
});

/**
 * The profile entry can be missing, a single item or a list, and the wrapping with `flat` turns
 * each of these into a list. `||` is used because an item without a test id has an empty string
 * there, which `??` would keep. An item with neither id nor route gives null.
 */
const getAccountMenuNames = (KIV: Kiv) =>
  [buildRightMenu(KIV)?.profile ?? []].flat().map(({ e2eid, route }) => e2eid || route);

// The null in some expected lists is an entry that has neither a test id nor a route. Since the
// comparison covers the whole list, a case also fails if an entry appears that the user should not
// see.
test.each<[string, FakeKivOptions, (string | null)[]]>([
  ["a visitor can sign in", {}, ["goto-login"]],
  ["a visitor cannot sign in unless the clinic has enabled it", { settings: { disableLogin: undefined } }, []],
  ["a visitor with a link for one-time users can sign in", { config: { isOtuFirst: returnTrue } }, ["goto-login"]],
  [
    "a patient with relatives can open the list of family members",
    {
      config: { allowFamilies: returnTrue },
      members: { ...signedIn, getLoggedUserDataField: (name: string) => name === "parents" && { 7: "Ada" } },
    },
    ["goto-profile", null, "profile/family/list", "profile/advanced_options", "logout-button"],
  ],
  [
    "an operator has no privacy settings here",
    { members: { ...signedIn, isAdminLoggedIn: returnTrue } },
    ["goto-profile", null, "logout-button"],
  ],
  [
    "a user of an external sign-in can only sign out there",
    { members: { ...signedIn, isSamlUser: returnTrue } },
    ["logout-sso-button"],
  ],
  [
    "a user who has to enter a code can only sign out",
    { members: { ...signedIn, getCurrentRoute: () => "login/otp" } },
    ["logout-button"],
  ],
  [
    "inside the back office, there is no account menu",
    { config: { isInternalKiv: returnTrue }, members: { ...signedIn, isAdminLoggedIn: returnTrue } },
    [],
  ],
])("account menu: %s", (_name, options, expected) => {
  expect(getAccountMenuNames(createClinicKiv(options))).toEqual(expected);
});

// The second column is the page on which the link is clicked, and the third is the stored return
// route. `activity/thanks/auto` matches the pattern for automatic requests and is deleted.
// `deferred` matches too, but on the login page the click does not count as a new sign-in, so it
// is kept. `activity/thanks` lacks the ending and is kept.
test.each([
  ["deletes a return route that would send a deferred request", "find_doctor", "activity/thanks/auto", false],
  ["keeps the return route if a deferred request has opened the sign-in page", "login", "deferred", true],
  ["keeps the return route to the summary of a deferred request", "find_doctor", "activity/thanks", true],
])("the sign-in link %s", (_name, page, route, isReturnRouteKept) => {
  const localStorage = createTestWindowStore();
  localStorage.set({ anchorPage: "search", anchorPageRoute: route });
  // `changePage` is a mock, so opening the item changes nothing but the stored return route.
  const KIV = createClinicKiv({ members: { localStorage, getCurrentPage: () => page, changePage: vi.fn() } });
  // A visitor's account menu holds a single item, the sign-in link, so the first one is taken.
  openMenuItem(KIV, [buildRightMenu(KIV)?.profile].flat()[0] as MenuItem);
  expect(localStorage.has("anchorPage")).toBe(isReturnRouteKept);
});

test("the bottom bar shows the enabled pages in the clinic's order, and the side menu the others", () => {
  // The entries cover the accepted forms: `enabled` as number or string, a disabled page, an item
  // that is not a page, and an entry without a page. Neither the language choice nor the entry
  // without a page reaches the bottom bar, even though the former is enabled.
  const bottomBarSettings = [
    { page: "home", enabled: 1, icon: "qv-icon-home" },
    { page: "dossier", enabled: "1", icon: "own-icon" },
    { page: "search", enabled: 1, icon: "qv-icon-search" },
    { page: "profile", enabled: 0, icon: "qv-icon-user" },
    { page: "languageChoice", enabled: 1 },
    { icon: "qv-icon-bars" },
  ];
  const settings = {
    kivPatientBottomBar: bottomBarSettings,
    menuConfiguration: createMenuSettings("home search dossier profile"),
  };
  // In the browser the home item is in neither menu; the app below shows it first in the bottom
  // bar.
  const inBrowser = getMobileMenus(createClinicKiv({ config: phoneConfig, settings }));
  expect(inBrowser.bottomBar.map(({ icon, e2eid }) => [icon, e2eid])).toEqual([
    ["own-icon", "goto-dossier"],
    // The app does not have this icon, so the item keeps its default icon.
    ["qv-icon-calendar", "goto-search"],
  ]);
  expect(getItemNames(inBrowser.sideMenu)).toBe("profile languageChoice");

  const inApp = createClinicKiv({ config: { ...phoneConfig, isMobileApp: returnTrue }, settings });
  expect(getItemNames(getMobileMenus(inApp).bottomBar)).toBe("home dossier search");
  expect(getBottomBarConfig(createClinicKiv())).toEqual([]);
  // The entry has no page and the item has no settings key. Two missing values must not count as a
  // match, or the item would move to the bottom bar.
  expect(splitBottomBar([{}], [createMenuItem({ page: "find_instances" })]).bottomBar).toEqual([]);
});

// The columns are page, URL, signed in, expected route and expected back title. A `fromPage`
// segment changes the title: `home` has its own, while `first` and `find_doctor` get the general
// "Go Back". The encoded query `a%3D1%26reservationid%3D5%26b%3D` reads `a=1&reservationid=5&b=`
// and gives "Go Back"; with an empty `reservationid` the title is "KIV Change Search". So the
// value counts, not just the presence of the name.
test.each<[string, string, boolean, string | null, string | null]>([
  ["reservations", "reservations/print/5", true, null, "Kiv Back To Reservations"],
  ["reservations", "reservations/print/5", false, null, "Onetime Kill Session"],
  ["reservations", "reservations/print/5/fromPage/home", true, null, "Kiv Back To Home"],
  ["reservations", "reservations/print/5/fromPage/first", true, null, "Go Back"],
  ["find_location", "find_location/area/5", true, null, "KIV Find Location Back To Locations"],
  ["find_location", "find_location/area/5/fromPage/find_doctor", true, null, "Go Back"],
  ["reservations", "reservations/cancel/print/5", true, "cancel", "Kiv Appointments"],
  ["availabilities", "availabilities/query/&/summary/3", true, null, "KIV Summary Back To Availabilities"],
  ["availabilities", "availabilities/query/reservationid=5&userid=1", true, null, "Go Back"],
  ["availabilities", "availabilities/query/a%3D1%26reservationid%3D5%26b%3D", true, null, "Go Back"],
  ["availabilities", "availabilities/query/a%3D1%26reservationid%3D%26b%3D", true, null, "KIV Change Search"],
  ["dossier", "dossier/episodes/4/documents", true, null, "Kiv Dossier Back To Episodes"],
  ["dossier", "dossier", true, null, "Go Back"],
  ["contactus", "contactus/support/custom", false, "custom", null],
  ["login", "login/otp", true, "otp", "Go Back"],
  ["search", "search", false, null, null],
])(
  "on the page %s at %s (signed in: %s), the route of the active menu item is %s, and the back button title is %s",
  (page, url, isSignedIn, route, title) => {
    // `toEqual` tells null from undefined here, so a page without a route or title has to return
    // null.
    expect(getActivePage(pages, page, url, isSignedIn)).toEqual({ page, route, title });
  },
);

// Two items can share the page `reservations`, so the route decides between them. In the last
// check both pages are missing, and that must not make an item active.
test("only one menu item of a page is active", () => {
  const cancelPage = getActivePage(pages, "reservations", "reservations/cancel", true);
  expect(isActiveMenuItem({ page: "reservations", route: "cancel" }, cancelPage)).toBe(true);
  expect(isActiveMenuItem({ page: "reservations", route: null }, cancelPage)).toBe(false);
  expect(isActiveMenuItem({ page: null, route: null }, getActivePage(pages, undefined, "", true))).toBe(false);
});
