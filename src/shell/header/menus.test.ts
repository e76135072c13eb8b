import { expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { windowStore } from "../../core/testing.ts";
import { pages } from "../../pages/index.ts";
import { type ShellState, shellKiv } from "../testing.ts";
import { describePage, isActive } from "./active-page.ts";
import { buildMainMenu } from "./main-menu.ts";
import { type MenuItem, menuItem, openMenuItem } from "./menu-item.ts";
import { getBottomBarConfig, getMobileMenus, splitBottomBar } from "./mobile-menus.ts";
import { buildRightMenu } from "./right-menu.ts";

const yes = () => true;
const no = () => false;

const everyPage =
  "home search myReservations cancelReservations patients dossier downloads findDoctor talkToDoctor findLocation price blog community profile support info logout";
const menuOf = (keys: string, more: Record<string, object> = {}) =>
  Object.fromEntries(keys.split(" ").map((key) => [key, { visible: 1, visibleForOperator: 1, ...more[key] }]));

const signedIn: Partial<Record<keyof Kiv, unknown>> = { isLoggedIn: yes };
const phone = { isMobile: yes, isDesktop: no };

function clinic({ settings, config, members }: ShellState = {}) {
  const people = Object.fromEntries(
    "isAdminLoggedIn isOneTimeUser isSamlUser isOrvessaUser isBaseResourceLoggedIn isResourceLoggedIn"
      .split(" ")
      .map((name) => [name, no]),
  );
  return shellKiv({
    settings: {
      menuConfiguration: menuOf(everyPage),
      desktopMenuConfiguration: menuOf(everyPage),
      personalHealthRecord: 1,
      disableKivLanguageChoice: 0,
      disableLogin: 0,
      ...settings,
    },
    config: {
      isDesktop: yes,
      isIpad: no,
      isInternalKiv: no,
      isOtuFirst: no,
      isSearchWidgetEnabled: yes,
      get: (name: string) => (name === "langs" ? { en: "English", it: "Italiano" } : undefined),
      ...config,
    },
    members: {
      ...people,
      pages,
      querystring: {},
      getCurrentRoute: () => "search",
      getLoggedUserDataField: () => undefined,
      ...members,
    },
  }).KIV;
}

const names = (items: MenuItem[]) => items.map(({ config, page }) => config ?? page).join(" ");

const desktopPages = "search myReservations patients cancelReservations dossier";
const ownPages = "info profile support languageChoice";

test.each<[string, ShellState, string]>([
  ["a desktop gathers the information pages elsewhere", {}, `${desktopPages} findDoctor findLocation`],
  [
    "a phone shows them in the menu, when they have an address",
    {
      config: phone,
      settings: {
        adminPhone: "555",
        menuConfiguration: menuOf(everyPage, { blog: { url: "https://blog.example" } }),
      },
    },
    `${desktopPages} talkToDoctor blog findDoctor findLocation ${ownPages}`,
  ],
  [
    "a tablet with the phone layout has no other place for them",
    { config: { ...phone, isIpad: yes }, settings: { kivContactsDescription: "Call 555" } },
    `${desktopPages} talkToDoctor findDoctor findLocation ${ownPages}`,
  ],
  [
    "a clinic that says nowhere how to reach it has no page for that",
    { config: phone, settings: { menuConfiguration: menuOf("search info") } },
    "search login languageChoice",
  ],
  [
    "a one-time user can only end the session",
    { config: phone, members: { ...signedIn, isOneTimeUser: yes }, settings: { menuConfiguration: menuOf("profile") } },
    "languageChoice logout",
  ],
  [
    "without a profile page a patient still finds the privacy settings and the messages",
    { config: phone, members: signedIn, settings: { menuConfiguration: menuOf("search logout") } },
    "search profile notifications languageChoice logout",
  ],
  [
    "staff, who have no such settings, then find the messages",
    {
      config: phone,
      members: { ...signedIn, isAdminLoggedIn: yes },
      settings: { menuConfiguration: menuOf("search logout") },
    },
    "search notifications languageChoice logout",
  ],
  [
    "a visitor may then sign in; a language setting that is missing offers no choice",
    { config: phone, settings: { menuConfiguration: menuOf("search"), disableKivLanguageChoice: undefined } },
    "search login",
  ],
  [
    "results are downloaded where there is no health record",
    {
      settings: {
        personalHealthRecord: 0,
        defaultDownloadsPath: "/results",
        desktopMenuConfiguration: menuOf("dossier downloads"),
      },
    },
    "downloads",
  ],
])("%s", (_name, state, expected) => {
  expect(names(buildMainMenu(clinic(state)))).toBe(expected);
});

test("the appointments entry leads operators to the calendar", () => {
  const members = { ...signedIn, isAdminLoggedIn: yes, getLoggedUserDataField: () => 1 };
  const [operators, patients] = [clinic({ members }), clinic({ members: signedIn })].map((KIV) =>
    buildMainMenu(KIV).find(({ config }) => config === "myReservations"),
  );
  expect([operators?.page, patients?.page]).toEqual(["agenda", "reservations"]);
});

const account = (KIV: Kiv) => [buildRightMenu(KIV)?.profile ?? []].flat().map(({ e2eid, route }) => e2eid || route);

test.each<[string, ShellState, (string | null)[]]>([
  ["a visitor signs in", {}, ["goto-login"]],
  ["unless the clinic has no sign-in", { settings: { disableLogin: undefined } }, []],
  ["also by a link that registers for a single visit", { config: { isOtuFirst: yes } }, ["goto-login"]],
  [
    "a patient with relatives",
    {
      config: { allowFamilies: yes },
      members: { ...signedIn, getLoggedUserDataField: (name: string) => name === "parents" && { 7: "Ada" } },
    },
    ["goto-profile", null, "profile/family/list", "profile/advanced_options", "logout-button"],
  ],
  [
    "an operator has no privacy settings here",
    { members: { ...signedIn, isAdminLoggedIn: yes } },
    ["goto-profile", null, "logout-button"],
  ],
  ["single sign-on", { members: { ...signedIn, isSamlUser: yes } }, ["logout-sso-button"]],
  [
    "somebody who owes a code can only leave",
    { members: { ...signedIn, getCurrentRoute: () => "login/otp" } },
    ["logout-button"],
  ],
  [
    "the back office has a menu of its own",
    { config: { isInternalKiv: yes }, members: { ...signedIn, isAdminLoggedIn: yes } },
    [],
  ],
])("account menu: %s", (_name, state, expected) => {
  expect(account(clinic(state))).toEqual(expected);
});

test.each([
  ["another page", "find_doctor", "activity/thanks/auto", false],
  ["the sign-in that a request has led to", "login", "deferred", true],
  ["another page, with a summary to be seen first", "find_doctor", "activity/thanks", true],
])("signing in from the menu of %s", (_name, page, route, isKept) => {
  const localStorage = windowStore();
  localStorage.set({ anchorPage: "search", anchorPageRoute: route });
  const KIV = clinic({ members: { localStorage, getCurrentPage: () => page, changePage: vi.fn() } });
  openMenuItem(KIV, [buildRightMenu(KIV)?.profile].flat()[0] as MenuItem);
  expect(localStorage.has("anchorPage")).toBe(isKept);
});

test("the bottom bar holds the enabled pages in the clinic's order, the side menu the rest", () => {
  const bar = [
    { page: "home", enabled: 1, icon: "qv-icon-home" },
    { page: "dossier", enabled: "1", icon: "own-icon" },
    { page: "search", enabled: 1, icon: "qv-icon-search" },
    { page: "profile", enabled: 0, icon: "qv-icon-user" },
    { page: "languageChoice", enabled: 1 },
    { icon: "qv-icon-bars" },
  ];
  const settings = { kivPatientBottomBar: bar, menuConfiguration: menuOf("home search dossier profile") };
  const inBrowser = getMobileMenus(clinic({ config: phone, settings }));
  expect(inBrowser.bottomBar.map(({ icon, e2eid }) => [icon, e2eid])).toEqual([
    ["own-icon", "goto-dossier"],
    // The app has no such icon, and the entry keeps its own.
    ["qv-icon-calendar", "goto-search"],
  ]);
  expect(names(inBrowser.sideMenu)).toBe("profile languageChoice");

  const inApp = clinic({ config: { ...phone, isMobileApp: yes }, settings });
  expect(names(getMobileMenus(inApp).bottomBar)).toBe("home dossier search");
  expect(getBottomBarConfig(clinic())).toEqual([]);
  expect(splitBottomBar([{}], [menuItem({ page: "find_instances" })]).bottomBar).toEqual([]);
});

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
])("%s at %s", (page, address, isSignedIn, route, title) => {
  expect(describePage(pages, page, address, isSignedIn)).toEqual({ page, route, title });
});

test("one entry of a page is active at a time", () => {
  const cancel = describePage(pages, "reservations", "reservations/cancel", true);
  expect(isActive({ page: "reservations", route: "cancel" }, cancel)).toBe(true);
  expect(isActive({ page: "reservations", route: null }, cancel)).toBe(false);
  expect(isActive({ page: null, route: null }, describePage(pages, undefined, "", true))).toBe(false);
});
