/*
 * Runs the real guards, menu settings and session functions on a fake KIV whose changePage merely
 * records the next route. createApp builds such an app from settings, hidden menu keys and a user,
 * and its followRedirects asks the guards again after each redirect until a page may be shown. The
 * first group tries all combinations of settings and menus for endless redirects, and the second
 * pins the results for single routes. The last group passes plain objects to findProfileGaps and
 * needs no app.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { agendaGuard } from "../../pages/agenda/agenda-guard.ts";
import { pages } from "../../pages/index.ts";
import { patientsGuard } from "../../pages/patients/patients-guard.ts";
import { reservationsGuard } from "../../pages/reservations/reservations-guard.ts";
import { registerUserRecords, type UserFields } from "../../records/user.ts";
import { createMenuSettingGetters } from "../../shell/menu-page-helpers.ts";
import type { Kiv } from "../kiv.ts";
import { createSessionMembers } from "../session/sessions.ts";
import { fakeKiv } from "../testing.ts";
import { createUserAccessorMembers } from "../user-accessors.ts";
import { createGuardMembers } from "./guard.ts";
import { createNavigationMembers } from "./navigation.ts";
import { formatPageRoute } from "./page-route.ts";
import { findProfileGaps } from "./profile-check.ts";

interface AppOptions {
  settings?: Record<string, unknown>;
  /**
   * Keys to leave out of a menu that otherwise shows everything to everybody.
   */
  hiddenMenuKeys?: string[];
  /**
   * Without a user the app has a visitor.
   */
  user?: Partial<UserFields>;
  /**
   * What the permanent store holds at the start, such as a pending login code.
   */
  sharedValues?: Record<string, unknown>;
}

/**
 * Each call has its own Map, so nothing passes from one app to the next or between the two stores
 * of one app.
 */
const createFakeStore = (values: Record<string, unknown> = {}) => {
  const store = new Map(Object.entries(values));
  return {
    get: (key: string) => store.get(key),
    has: (key: string) => store.has(key),
    set: (key: string, value: unknown) => store.set(key, value),
    unset: (key: string) => store.delete(key),
  };
};

type PageGuards = Record<string, (KIV: Kiv) => boolean>;

/** Pages with their own check, which runs after the route guard. */
const appointmentPageGuards: PageGuards = {
  agenda: agendaGuard,
  patients: patientsGuard,
  reservations: reservationsGuard,
};

/**
 * Taken from the real page table, so a menu entry that is added there takes part in these tests
 * without a change here. Pages without a menu add nothing.
 */
const menuKeys = Object.values(pages).flatMap(({ menu = {} }) => Object.keys(menu));
const createMenu = (hiddenKeys: string[]) =>
  Object.fromEntries(
    menuKeys
      .filter((key) => !hiddenKeys.includes(key))
      .map((key) => [key, { visible: 1, visibleForOperator: 1, visibleForBaseResource: 1 }]),
  );

/** Creates an app with a user. Page changes only save the new route. */
function createApp({ settings = {}, hiddenMenuKeys = [], user, sharedValues }: AppOptions) {
  // The one place for the current route: changePage and followRedirects write it, and the getters
  // give it to the guards.
  let currentRoute = { page: "search", route: "search" };
  // The settings come last, so a test could replace the whole menu with its own
  // desktopMenuConfiguration.
  const allSettings: Record<string, unknown> = { desktopMenuConfiguration: createMenu(hiddenMenuKeys), ...settings };
  const KIV: Kiv = fakeKiv({
    pages,
    config: {
      getInstanceConfig: (name: string) => allSettings[name],
      get: () => undefined,
      areCookiesEnabled: () => true,
      isMobile: () => false,
    },
    localStorage: createFakeStore(),
    permanentLocalStorage: createFakeStore(sharedValues),
  });
  // Has to come before the request for "user:entity:new" below, which needs the user records to be
  // registered.
  registerUserRecords(KIV);
  Object.assign(
    KIV,
    createUserAccessorMembers(KIV),
    createNavigationMembers(KIV),
    createSessionMembers(KIV),
    createGuardMembers(KIV),
    {
      TM: createMenuSettingGetters(KIV),
      state: { loggedUser: KIV.request("user:entity:new") },
      // These getters come last in Object.assign and so replace those of createNavigationMembers,
      // which would not know the recorded route.
      getCurrentPage: () => currentRoute.page,
      getCurrentRoute: () => currentRoute.route,
      changePage: vi.fn((page?: string, route?: string) => {
        // Formats the route as the app does, so the next round of followRedirects gets a full
        // route. For example, the page "reservations" with "print/5" becomes
        // "reservations/print/5".
        currentRoute = formatPageRoute(KIV, page, route);
      }),
    },
  );
  // The session id and user id make this a signed-in user. The given fields are spread last and
  // can replace these defaults.
  if (user) KIV.state.loggedUser.set({ sessionid: "s", userid: 7, fname: "Ana", ...user });
  // The guards may raise alerts on a redirect; the mocks give those commands a handler.
  KIV.commands.setHandlers({ "KIV:alert": vi.fn(), "KIV:alert:danger": vi.fn() });

  /** Follows redirects until a page may be shown. Returns undefined if that never happens. */
  const followRedirects = (page: string, route = page, pageGuards: PageGuards = {}): string | undefined => {
    currentRoute = { page, route };
    // Six rounds are the limit. It ends a circle of several routes, which the comparison of two
    // successive routes below cannot notice.
    for (let step = 0; step < 6; step += 1) {
      const previousRoute = currentRoute;
      const { page, route } = currentRoute;
      // A page's own check runs only after the route guard has agreed, because a refusal has
      // already recorded another route. The 404 page counts as shown without asking any guard.
      const isShown = page === "404" || (KIV.routeGuard(page, route) && (pageGuards[page]?.(KIV) ?? true));
      if (isShown) return route;
      // The guard has refused the page without leading anywhere else, so another round would give
      // the same answer.
      if (previousRoute.page === currentRoute.page && previousRoute.route === currentRoute.route) return undefined;
    }
    return undefined;
  };
  return { KIV, followRedirects };
}

/**
 * Each number from 0 to 2^n - 1 is a bit mask that says which items to take. Two items give [],
 * [a], [b] and [a, b], so the empty set and the full set are both included.
 */
const getSubsets = <Item>(items: Item[]): Item[][] =>
  Array.from({ length: 2 ** items.length }, (_, bits) => items.filter((_item, position) => bits & (1 << position)));

describe("with any combination of settings, the route guard", () => {
  // Each entry is one demand that can send a user elsewhere before the wanted page. No key occurs
  // in two entries, so merging a subset loses nothing.
  const requirementSettings: Record<string, unknown>[] = [
    { externalUserOTPValidation: { enabled: 1 } },
    { validation_required: 1 },
    { keepPrivacyUpToDate: { enabled: 1, minDate: 5 } },
    { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1, userInfoPolicy: { kivEmail: 2 } },
    { backofficeUsersVcodeEnabled: 99 },
    { loginFirst: 1 },
  ];
  const users: Record<string, Partial<UserFields> | undefined> = {
    "a visitor": undefined,
    "a patient": { is_admin: 0 },
    "a patient with an expired password": { is_admin: 0, pwd_expired: 1 },
    "an operator": { is_admin: 4 },
    "an operator with an expired password": { is_admin: 4, pwd_expired: 1, phone: "600" },
    "an operator with the agenda": { is_admin: 4, is_allowed_to_access_my_reservations_page: 1 },
    "a doctor": { is_admin: 3, position: "resource", phone: "600" },
    "a doctor with an operator's rights": { is_admin: 4, position: "resource", phone: "600" },
  };
  // Besides ordinary pages, this has the routes for codes and expired passwords, since a guard
  // that refuses its own target would produce a circle.
  const routes = [
    "search",
    "patients",
    "reservations",
    "agenda",
    "profile",
    "login/otp",
    "login/vcode",
    "profile/expired",
  ];

  test.each(Object.entries(users))("never redirects %s endlessly", (_name, user) => {
    const endlessRedirects: unknown[] = [];
    // Six settings give 64 subsets and four menu keys give 16, so each user is tried in 1024 apps
    // with eight routes each.
    for (const settings of getSubsets(requirementSettings).map((chosen) => Object.assign({}, ...chosen))) {
      for (const hiddenMenuKeys of getSubsets(["search", "profile", "patients", "myReservations"])) {
        // The login code is pending in every app, so that the demand for a code takes part
        // wherever its setting is on.
        const { followRedirects } = createApp({
          settings,
          hiddenMenuKeys,
          user,
          sharedValues: { loginCodePending: true },
        });
        for (const route of routes) {
          // The page is the first segment of the route: "login/otp" belongs to "login".
          if (followRedirects(route.split("/")[0] ?? "", route, appointmentPageGuards) === undefined)
            endlessRedirects.push({ settings, hiddenMenuKeys, route });
        }
      }
    }
    // Collecting the failures first shows all bad combinations in one message instead of stopping
    // at the first.
    expect(endlessRedirects).toEqual([]);
  });
});

describe("route guard", () => {
  beforeEach(() => {
    // The address is shared by all tests in this document, so a route left there could influence
    // the next one.
    window.location.hash = "";
  });

  test("a login code stays pending in a new tab until it is accepted", () => {
    const settings = { externalUserOTPValidation: { enabled: 1 } };
    const { KIV, followRedirects } = createApp({
      settings,
      user: { is_admin: 0 },
      sharedValues: { loginCodePending: true },
    });
    // There is no login data to go by, so the pending mark in the permanent store has to be enough
    // to ask for the code.
    Object.assign(KIV, { getLoginData: () => undefined });
    expect(followRedirects("search")).toBe("login/otp");
    // Must remove the pending mark as well, otherwise the next call would lead to "login/otp"
    // again.
    KIV.completeLoginCode();
    expect(followRedirects("search")).toBe("search");
  });

  // Each row has the situation, the settings, the user and whether the user is blocked. The three
  // values of validation_required show that only 1 blocks an unconfirmed contact, and that a
  // confirmed one lifts the block.
  test.each<[string, Record<string, unknown>, Partial<UserFields>, boolean]>([
    ["must confirm a contact", { validation_required: 1 }, { is_admin: 0 }, true],
    ["is reminded of a contact", { validation_required: 0 }, { is_admin: 0 }, false],
    ["may leave a contact unconfirmed", { validation_required: 2 }, { is_admin: 0 }, false],
    ["has a confirmed contact", { validation_required: 1 }, { is_admin: 0, validated: 5 }, false],
    ["must renew a password", {}, { is_admin: 0, pwd_expired: 1 }, true],
    ["must enter a phone number as staff", { backofficeUsersVcodeEnabled: 1 }, { is_admin: 4, validated: 5 }, true],
  ])("isNavigationBlocked is $3 for a user who %s", (_case, settings, user, isBlocked) => {
    const { KIV, followRedirects } = createApp({ settings, user });
    // Compares two answers that have to agree: isNavigationBlocked, and whether the guard really
    // leads away from the reservations page.
    expect([KIV.isNavigationBlocked(), followRedirects("reservations") !== "reservations"]).toEqual([
      isBlocked,
      isBlocked,
    ]);
  });

  test("a link into the app redirects only once, and not if its page is already opening", () => {
    const { KIV, followRedirects } = createApp({});
    // The forced page and route are joined to "reservations/print/5". The guard meets that route
    // in its second round and must let it pass.
    KIV.queryStringSchemaUrl = { doChangePageForSchemaUrl: true, forcePage: "reservations", forceRoute: "print/5" };
    expect(followRedirects("search")).toBe("reservations/print/5");
    KIV.queryStringSchemaUrl = { doChangePageForSchemaUrl: true, forcePage: "search" };
    // The forced page is the one being opened, so there is nothing to redirect. The link is used
    // up all the same, which is why "prices" opens normally afterwards.
    expect(followRedirects("search")).toBe("search");
    expect(followRedirects("prices")).toBe("prices");
  });

  // One page can belong to several menu entries, and a route stays open while its own entry is
  // visible. Without findDoctor, "find_doctor/preferred" still opens but "find_doctor/resource/5"
  // leads to the search. Some profile routes open even without a menu entry, though the plain
  // profile does not.
  test.each<[string[], string, string, string]>([
    [["findDoctor"], "find_doctor", "find_doctor/preferred", "find_doctor/preferred"],
    [["talkToDoctor"], "find_doctor", "find_doctor/preferred", "search"],
    [["findDoctor"], "find_doctor", "find_doctor/resource/5", "search"],
    [["myReservations"], "reservations", "reservations/cancel", "reservations/cancel"],
    [["cancelReservations"], "reservations", "reservations/cancel", "reservations"],
    [["profile"], "profile", "profile/complete", "profile/complete"],
    [["profile"], "profile", "profile", "search"],
    [["profile"], "profile", "profile/advanced_options", "profile/advanced_options"],
    [["profile"], "profile", "profile/family/12", "profile/family/12"],
  ])("without %s in the menu, the page %s with the route %s leads to %s", (hiddenMenuKeys, page, route, expected) => {
    expect(createApp({ hiddenMenuKeys }).followRedirects(page, route)).toBe(expected);
  });

  // The visitor is let through to single appointments and to the routes for signing in or
  // registering. The last row shows that a longer route does not pass just because it starts like
  // an allowed one.
  test.each([
    ["reservations/print/5", "reservations/print/5"],
    ["reservations/userid/7/print/5", "reservations/userid/7/print/5"],
    ["reservations", "login"],
    ["login/forgot", "login/forgot"],
    ["profile/register", "profile/register"],
    ["profile/register/more", "login"],
  ])("if the clinic requires the sign-in, a visitor who opens %s sees %s", (route, expected) => {
    expect(createApp({ settings: { loginFirst: 1 } }).followRedirects(route.split("/")[0] ?? "", route)).toBe(expected);
  });

  test("the first active page is the first that the menu shows, or the 404 page", () => {
    // The reservations page is still found through its cancel entry, so the route has to name that
    // view and not the hidden list.
    expect(createApp({ hiddenMenuKeys: ["search", "myReservations"] }).KIV.getFirstActivePage()).toEqual({
      page: "reservations",
      route: "reservations/cancel",
    });
    const { KIV } = createApp({});
    // Replaced after the app was built, which works because getFirstActivePage asks KIV.TM anew on
    // each call.
    KIV.TM.isMenuPageVisibileForUserRole = () => false;
    expect(KIV.getFirstActivePage()).toEqual({ page: "404", route: "" });
  });
});

describe("profile gaps", () => {
  // Marks the given fields as required with the text "2". Other rows use the number 2, so both
  // forms have to be understood.
  const createPolicy = (...keys: string[]) => ({ userInfoPolicy: Object.fromEntries(keys.map((key) => [key, "2"])) });
  // Complete as it stands; the rows spread it and change single parts, so each one fails or passes
  // because of that part alone.
  const address = { address: "Via Roma", city: "Roma", country: "IT", province: "RM" };

  // Each row has the title, the settings, the user's data, whether it is the user's own profile,
  // and the expected gaps. A value of 0 counts as filled in, whereas an empty text does not.
  test.each<[string, Record<string, unknown>, Record<string, unknown>, boolean, object]>([
    [
      "contain a missing email address",
      createPolicy("kivEmail", "kivName"),
      { fname: "Ana" },
      true,
      { fields: ["kivEmail"] },
    ],
    ["do not contain a field with the value 0", createPolicy("kivEmail"), { email: 0 }, true, { fields: [] }],
    [
      "contain a field that a separate setting requires",
      { userInfoPolicyKivEmail: 2 },
      {},
      true,
      { fields: ["kivEmail"] },
    ],
    [
      "do not contain a field that `userInfoPolicy` makes optional, even if a separate setting requires this field",
      { userInfoPolicy: { kivEmail: 1 }, kivEmail: 2 },
      {},
      true,
      { fields: [] },
    ],
    [
      "do not contain a second surname that is stored as `lname_2`",
      createPolicy("kivLastName2"),
      { lname_2: "Sanz" },
      true,
      { fields: [] },
    ],
    [
      "contain a document without a known type",
      { ...createPolicy("kivIdnumber"), idtypes: { 1: "Tax code" } },
      { idnumber: "1" },
      true,
      { fields: ["kivIdnumber"] },
    ],
    [
      "do not contain a document if the clinic has no document types",
      { ...createPolicy("kivIdnumber"), idtypes: null },
      {},
      true,
      { fields: [] },
    ],
    ["do not contain a family member's document", createPolicy("kivIdnumber"), {}, false, { fields: [] }],
    ["do not contain a complete address", createPolicy("kivAddress"), address, true, { fields: [] }],
    [
      "contain an address without a province",
      createPolicy("kivAddress"),
      { ...address, province: "" },
      true,
      { fields: ["kivAddress"] },
    ],
    [
      "do not contain an address abroad with a postal code of that country",
      { ...createPolicy("kivAddress"), kivValidateZipCode: 1, defaultPrefix: "+39" },
      { ...address, cp: "6900", city: "Lugano", country: "Svizzera" },
      true,
      { fields: [] },
    ],
    [
      "contain an address with a malformed postal code",
      { ...createPolicy("kivAddress"), kivValidateZipCode: 1, defaultPrefix: "+39" },
      { ...address, cp: "1-2" },
      true,
      { fields: ["kivAddress"], postalCode: "malformed" },
    ],
    [
      "contain an unanswered consent",
      { kivPrivacySurvey: 1 },
      { privacy_review: "2" },
      true,
      { fields: ["kivPrivacySurvey"] },
    ],
    [
      "contain a required custom field of the clinic",
      { customsLoginConfigurations: { custom_1: { policy: 2, enabled: 1 }, custom_2: { policy: 2, enabled: 0 } } },
      {},
      true,
      { fields: ["custom_1"] },
    ],
  ])("%s", (_case, settings, user, isOwnProfile, expected) => {
    // Settings are read by name through a function, so one that a row leaves out is undefined.
    // toEqual ignores undefined properties, so a row without postalCode also accepts a result
    // where it is undefined.
    expect(findProfileGaps(user, (name) => settings[name], isOwnProfile)).toEqual(expected);
  });
});
