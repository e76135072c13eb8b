import { beforeEach, describe, expect, test, vi } from "vitest";
import { pages } from "../../pages/index.ts";
import { registerUserRecords, type UserFields } from "../../records/user.ts";
import { accessorMembers } from "../accessors.ts";
import type { Kiv } from "../kiv.ts";
import { sessionMembers } from "../session/sessions.ts";
import { fakeKiv } from "../testing.ts";
import { guardMembers } from "./guard.ts";
import { navigationMembers } from "./navigation.ts";
import { formatPageRoute } from "./page-route.ts";
import { profileGaps } from "./profile-check.ts";

interface Clinic {
  settings?: Record<string, unknown>;
  hiddenKeys?: string[];
  user?: Partial<UserFields>;
  permanent?: Record<string, unknown>;
}

const storeOf = (values: Record<string, unknown> = {}) => {
  const store = new Map(Object.entries(values));
  return {
    get: (key: string) => store.get(key),
    has: (key: string) => store.has(key),
    set: (key: string, value: unknown) => store.set(key, value),
    unset: (key: string) => store.delete(key),
  };
};

/** A person in front of the guard. Page changes only note where they lead. */
function person({ settings = {}, hiddenKeys = [], user, permanent }: Clinic) {
  let place = { page: "search", route: "search" };
  const KIV: Kiv = fakeKiv({
    pages,
    config: {
      getInstanceConfig: (name: string) => settings[name],
      get: () => undefined,
      areCookiesEnabled: () => true,
    },
    localStorage: storeOf(),
    permanentLocalStorage: storeOf(permanent),
    TM: { isMenuPageVisibileForUserRole: (key: string) => !hiddenKeys.includes(key) },
  });
  registerUserRecords(KIV);
  Object.assign(KIV, accessorMembers(KIV), navigationMembers(KIV), sessionMembers(KIV), guardMembers(KIV), {
    state: { loggedUser: KIV.request("user:entity:new") },
    getCurrentPage: () => place.page,
    getCurrentRoute: () => place.route,
    changePage: vi.fn((page?: string, route?: string) => {
      place = formatPageRoute(KIV, page, route);
    }),
  });
  if (user) KIV.state.loggedUser.set({ sessionid: "s", userid: 7, fname: "Ana", ...user });
  KIV.commands.setHandlers({ "KIV:alert": vi.fn(), "KIV:alert:danger": vi.fn() });

  /** Follows the guard until it lets the person stay; undefined when it never does. */
  const settle = (page: string, route = page): string | undefined => {
    place = { page, route };
    for (let step = 0; step < 6; step += 1) {
      const before = place;
      if (place.page === "404" || KIV.routeGuard(place.page, place.route)) return place.route;
      if (before.page === place.page && before.route === place.route) return undefined;
    }
    return undefined;
  };
  return { KIV, settle };
}

/** Every way to choose some of the members. */
const subsets = <Item>(items: Item[]): Item[][] =>
  Array.from({ length: 2 ** items.length }, (_, choice) => items.filter((_item, position) => choice & (1 << position)));

describe("the guard always lets a person arrive somewhere", () => {
  const demands: Record<string, unknown>[] = [
    { externalUserOTPValidation: { enabled: 1 } },
    { validation_required: 1 },
    { keepPrivacyUpToDate: { enabled: 1, minDate: 5 } },
    { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1, userInfoPolicy: { kivEmail: 2 } },
    { backofficeUsersVcodeEnabled: 99 },
    { loginFirst: 1 },
  ];
  const users: Record<string, Partial<UserFields> | undefined> = {
    visitor: undefined,
    patient: { is_admin: 0 },
    "patient with an expired password": { is_admin: 0, pwd_expired: 1 },
    operator: { is_admin: 4 },
    "operator with an expired password": { is_admin: 4, pwd_expired: 1, phone: "600" },
    doctor: { is_admin: 4, position: "resource", phone: "600" },
  };
  const routes = ["search", "patients", "reservations", "profile", "login/otp", "login/vcode", "profile/expired"];

  test.each(Object.entries(users))("%s", (_name, user) => {
    const stuck: unknown[] = [];
    for (const settings of subsets(demands).map((chosen) => Object.assign({}, ...chosen))) {
      for (const hiddenKeys of subsets(["search", "profile", "patients", "myReservations"])) {
        const { settle } = person({ settings, hiddenKeys, user, permanent: { loginCodePending: true } });
        for (const route of routes) {
          if (settle(route.split("/")[0] ?? "", route) === undefined) stuck.push({ settings, hiddenKeys, route });
        }
      }
    }
    expect(stuck).toEqual([]);
  });
});

describe("route guard", () => {
  beforeEach(() => {
    window.location.hash = "";
  });

  test("a login code stays owed in a new tab until it is accepted or the session ends", () => {
    const settings = { externalUserOTPValidation: { enabled: 1 } };
    const { KIV, settle } = person({ settings, user: { is_admin: 0 }, permanent: { loginCodePending: true } });
    Object.assign(KIV, { getLoginData: () => undefined });
    expect(settle("search")).toBe("login/otp");
    KIV.acceptLoginCode();
    expect(settle("search")).toBe("search");
  });

  test.each<[string, Record<string, unknown>, Partial<UserFields>, boolean]>([
    ["must confirm a contact", { validation_required: 1 }, { is_admin: 0 }, true],
    ["is reminded of a contact", { validation_required: 0 }, { is_admin: 0 }, false],
    ["may leave a contact unconfirmed", { validation_required: 2 }, { is_admin: 0 }, false],
    ["has a confirmed contact", { validation_required: 1 }, { is_admin: 0, validated: 5 }, false],
    ["must renew a password", {}, { is_admin: 0, pwd_expired: 1 }, true],
    ["owes the back office a phone number", { backofficeUsersVcodeEnabled: 1 }, { is_admin: 4, validated: 5 }, true],
  ])("is held exactly when no other page opens: somebody who %s", (_case, settings, user, isHeld) => {
    const { KIV, settle } = person({ settings, user });
    expect([KIV.isUserHeld(), settle("reservations") !== "reservations"]).toEqual([isHeld, isHeld]);
  });

  test("a deep link leads on once, and not away from where it points", () => {
    const { KIV, settle } = person({});
    KIV.queryStringSchemaUrl = { doChangePageForSchemaUrl: true, forcePage: "reservations", forceRoute: "print/5" };
    expect(settle("search")).toBe("reservations/print/5");
    KIV.queryStringSchemaUrl = { doChangePageForSchemaUrl: true, forcePage: "search" };
    expect(settle("search")).toBe("search");
    expect(settle("prices")).toBe("prices");
  });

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
  ])("without %s in the menu, %s %s leads to %s", (hiddenKeys, page, route, expected) => {
    expect(person({ hiddenKeys }).settle(page, route)).toBe(expected);
  });

  test.each([
    ["reservations/print/5", "reservations/print/5"],
    ["reservations/userid/7/print/5", "reservations/userid/7/print/5"],
    ["reservations", "login"],
    ["login/forgot", "login/forgot"],
    ["profile/register", "profile/register"],
    ["profile/register/more", "login"],
  ])("where sign-in comes first, a visitor to %s arrives at %s", (route, expected) => {
    expect(person({ settings: { loginFirst: 1 } }).settle(route.split("/")[0] ?? "", route)).toBe(expected);
  });

  test("the first active page follows the menu, and there may be none", () => {
    expect(person({ hiddenKeys: ["search", "myReservations"] }).KIV.getFirstActivePage()).toEqual({
      page: "reservations",
      route: "reservations/cancel",
    });
    const { KIV } = person({});
    KIV.TM.isMenuPageVisibileForUserRole = () => false;
    expect(KIV.getFirstActivePage()).toEqual({ page: "404", route: "" });
  });
});

describe("profile gaps", () => {
  const compulsory = (...keys: string[]) => ({ userInfoPolicy: Object.fromEntries(keys.map((key) => [key, "2"])) });
  const address = { address: "Via Roma", city: "Roma", country: "IT", province: "RM" };

  test.each<[string, Record<string, unknown>, Record<string, unknown>, boolean, object]>([
    ["a missing e-mail", compulsory("kivEmail", "kivName"), { fname: "Ana" }, true, { fields: ["kivEmail"] }],
    ["zero is a value", compulsory("kivEmail"), { email: 0 }, true, { fields: [] }],
    ["a policy of its own", { userInfoPolicyKivEmail: 2 }, {}, true, { fields: ["kivEmail"] }],
    ["the first policy that is set counts", { userInfoPolicy: { kivEmail: 1 }, kivEmail: 2 }, {}, true, { fields: [] }],
    ["a second surname under either name", compulsory("kivLastName2"), { lname_2: "Sanz" }, true, { fields: [] }],
    [
      "an unknown document type",
      { ...compulsory("kivIdnumber"), idtypes: { 1: "Tax code" } },
      { idnumber: "1" },
      true,
      { fields: ["kivIdnumber"] },
    ],
    [
      "a document where the clinic knows none",
      { ...compulsory("kivIdnumber"), idtypes: null },
      {},
      true,
      { fields: [] },
    ],
    ["a relative's document", compulsory("kivIdnumber"), {}, false, { fields: [] }],
    ["an address", compulsory("kivAddress"), address, true, { fields: [] }],
    [
      "an address without province",
      compulsory("kivAddress"),
      { ...address, province: "" },
      true,
      { fields: ["kivAddress"] },
    ],
    [
      "a postal code of another country, where the address is",
      { ...compulsory("kivAddress"), kivValidateZipCode: 1, defaultPrefix: "+39" },
      { ...address, cp: "6900", city: "Lugano", country: "Svizzera" },
      true,
      { fields: [] },
    ],
    [
      "a postal code of another country",
      { ...compulsory("kivAddress"), kivValidateZipCode: 1, defaultPrefix: "+39" },
      { ...address, cp: "1-2" },
      true,
      { fields: ["kivAddress"], postalCode: "malformed" },
    ],
    ["an open question", { kivPrivacySurvey: 1 }, { privacy_review: "2" }, true, { fields: ["kivPrivacySurvey"] }],
    [
      "the clinic's own field",
      { customsLoginConfigurations: { custom_1: { policy: 2, enabled: 1 }, custom_2: { policy: 2, enabled: 0 } } },
      {},
      true,
      { fields: ["custom_1"] },
    ],
  ])("%s", (_case, settings, user, isOwn, expected) => {
    expect(profileGaps(user, (name) => settings[name], isOwn)).toEqual(expected);
  });
});
