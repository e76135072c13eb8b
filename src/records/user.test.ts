import { beforeEach, describe, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/requests.ts";
import { fakeKiv } from "../core/testing.ts";
import { registerUserRecords, User, type UserData, type UserFields } from "./user.ts";

let KIV: Kiv;
let answer: ResponseEnvelope;
const ajaxRest = vi.fn(async (_: RequestOptions) => answer);
const events = vi.fn();
const setLoginData = vi.fn();

beforeEach(() => {
  answer = { result: "OK" };
  ajaxRest.mockClear();
  events.mockClear();
  setLoginData.mockClear();
  KIV = fakeKiv({
    querystring: {},
    ajaxRest,
    state: {},
    getLoggedUser: () => KIV.state.loggedUser,
    getLoggedUserId: () => KIV.state.loggedUser.get("userid"),
    getLoggedUserData: () => KIV.state.loggedUser.getLoggedUserData(),
    isAdminLoggedIn: () => false,
    isValidationEnabled: () => true,
    getLoginData: () => ({ user: "ana" }),
    setLoginData,
  });
  registerUserRecords(KIV);
  KIV.state.loggedUser = person({ userid: 20, sessionid: "s1", fname: "Ana", lname: "Ruiz" });
});

function person(fields: UserFields): User {
  const user = KIV.request("user:entity:new");
  user.set(fields);
  user.on("sync", () => events("sync"));
  user.on("invalid", (_, msg) => events("invalid", msg));
  return user;
}

const sent = () => {
  const { searchPath, fetch_fn, ajax } = ajaxRest.mock.calls[0]?.[0] ?? {};
  return [ajax?.options?.method, searchPath ?? fetch_fn, ajax?.data];
};

describe("roles", () => {
  const roles = (user: User) => ({
    resource: user.isResourceLoggedIn(),
    base: user.isBaseResourceLoggedIn(),
    advanced: user.isAdvancedResourceLoggedIn(),
    operator: user.isOperatorNotResourceLoggedIn(),
  });
  const none = { resource: false, base: false, advanced: false, operator: false };

  it.each([
    [
      { position: "resource", is_admin: "3" },
      { ...none, resource: true, base: true },
    ],
    [
      { position: "resource", is_admin: 4 },
      { ...none, resource: true, advanced: true },
    ],
    [{ is_admin: "4" }, { ...none, operator: true }],
    [{ is_admin: 0 }, none],
  ])("of %o, and of nobody without a session", (fields, expected) => {
    expect(roles(person({ ...fields, sessionid: "s1" }))).toEqual(expected);
    expect(roles(person(fields))).toEqual(none);
  });
});

describe("saving", () => {
  it("clears on the platform only what was filled in before", async () => {
    const user = person({ memberid: 5, phone: "123", city: "" });
    await user.save({ fname: "Ana", phone: "", city: "" });
    expect(sent()).toEqual(["PUT", "users/5", { fname: "Ana", phone: "null", city: "", userid: 5 }]);
    expect(user.get("phone")).toBe("");
  });

  it("registers a new person, or a relative, once name and consent are there", async () => {
    KIV.querystring.__utmz = "campaign";
    const user = person({});
    expect(user.save({ fname: "", privacy: 0 })).toBe(false);
    expect(user.validationError).toEqual({ fname: "First name is required.", privacy: "Privacy NO" });
    expect(ajaxRest).not.toHaveBeenCalled();
    await user.save({ fname: "Leo", privacy: 1, password: "secret" });
    expect(sent()).toEqual([
      "POST",
      "register_user",
      { fname: "Leo", privacy: 1, password: "secret", __utmz: "campaign" },
    ]);
    ajaxRest.mockClear();
    await person({}).save({ fname: "Leo", privacy: 1, parentid: 20 }, true);
    expect(sent().slice(0, 2)).toEqual(["POST", "users/20/children"]);
  });

  it.each<[ResponseEnvelope, string, unknown[]]>([
    [{ result: "OK" }, "Eva", ["sync"]],
    [{ result: "ERROR", exception: "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED" }, "Eva", ["sync"]],
    [{ result: "ERROR", msg: "No" }, "Ana", ["invalid", "No"]],
  ])("follows the answer %o", async (given, fname, event) => {
    answer = given;
    const user = person({ memberid: 5, fname: "Ana", validated: 99 });
    expect(await user.save({ fname: "Eva" })).toBe(given);
    expect(user.get("fname")).toBe(fname);
    expect(events.mock.calls).toEqual([event]);
    expect(user.get("validated")).toBe(given.exception ? "" : 99);
  });

  it("keeps answers as pages read them, and needs no name to change something else", async () => {
    const user = person({ memberid: 5, fname: "Ana", custom_0: "Dr. Po" });
    await user.save({ custom_0: "null", privacy_review: true as never });
    expect(sent()[2]).toEqual({ custom_0: "null", privacy_review: true, userid: 5 });
    expect([user.get("fname"), user.get("custom_0"), user.get("privacy_review")]).toEqual(["Ana", "", "1"]);
  });

  it("completes a relative's profile without touching the user's", async () => {
    await KIV.state.loggedUser.completeProfile({ fname: "Leo" }, 7);
    expect(sent()).toEqual(["PUT", "users/7", { fname: "Leo", userid: 7, forceUserDataUpdate: 1 }]);
    expect(KIV.state.loggedUser.get("fname")).toBe("Ana");
    expect(events).not.toHaveBeenCalled();
  });
});

describe("the signed-in record", () => {
  const operations: [string, (user: User, data: UserData) => Promise<unknown>][] = [
    ["updateUserData", (user, data) => user.updateUserData(data)],
    ["updatePassword", (user, data) => user.updatePassword(data)],
    ["updateUserAfterInvitation", (user, data) => user.updateUserAfterInvitation(data)],
  ];
  const data = { city: "Rome", password: "secret", value_to_check: "x" };

  it.each(operations)("takes what %s changed for the same person only, and never a password", async (_, change) => {
    const samePerson = person({ memberid: "20" });
    const other = person({ memberid: 7 });
    await change(other, data);
    expect([other.get("city"), KIV.state.loggedUser.get("city")]).toEqual(["Rome", undefined]);
    await change(samePerson, data);
    expect(KIV.state.loggedUser.get("city")).toBe("Rome");
    expect(JSON.stringify([samePerson, KIV.state.loggedUser])).not.toMatch(/secret|value_to_check/);
  });

  it.each(operations)("stays as it is when %s is refused", async (_, change) => {
    answer = { result: "ERROR", msg: "No" };
    expect(await change(KIV.state.loggedUser, data)).toBe(answer);
    expect(KIV.state.loggedUser.get("city")).toBeUndefined();
  });

  it("signs in by itself with the new password from then on", async () => {
    await KIV.state.loggedUser.updatePassword(data);
    expect(setLoginData).toHaveBeenCalledExactlyOnceWith({ user: "ana", password: "secret" });
  });

  it("gains and loses relatives", () => {
    const user = KIV.state.loggedUser;
    const info = { fname: "Leonardo", social_name: "Leo", lname: "Ruiz", lname2: "Sol" };
    expect(user.updateLoggedUserDataParents(7, info)).toBe(true);
    expect(user.get("parents")).toEqual({ 7: "Leo Ruiz Sol" });
    expect(user.get("parents_info")).toEqual({ 7: info });
    user.updateLoggedUserDataParents(7);
    expect(user.getParentsNumber()).toBe(0);
    expect(person({}).updateLoggedUserDataParents(7)).toBe(false);
  });
});

it.each<[ResponseEnvelope, string | undefined]>([
  [{ result: "ERROR", exception: "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED" }, "5"],
  [{ result: "ERROR", exception: "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED" }, "5"],
  [{ result: "ERROR", exception: "VELQUIN_USER_DUPLICATE" }, undefined],
])("a phone change answered by %o leaves the number %s", async (given, phone) => {
  answer = given;
  expect(await KIV.state.loggedUser.updatePhone({ phone: "5" })).toBe(given);
  expect(KIV.state.loggedUser.get("phone")).toBe(phone);
});

it("lists whom a booking can be made for", () => {
  KIV.state.loggedUser.set({ parents: { 31: "Eva Ruiz", 7: "Leo Ruiz" } });
  const people = User.getReservationUsersByPatient(KIV);
  expect(Object.values(people).map(({ id, name }) => [id, name])).toEqual([
    ["7", "Leo Ruiz"],
    ["20", "Ana Ruiz"],
    ["31", "Eva Ruiz"],
  ]);
  expect(User.getSelectedReservationUserid(people)).toBe("20");
  expect(User.getSelectedReservationUserid(User.getReservationUsersByPatient(KIV, 31))).toBe("31");
});

it("reads and writes the moment of the last privacy change, over broken text too", () => {
  const user = person({ privacy_history: "{broken" });
  expect(user.getPrivacyHistoryPrivacyModified()).toBeNull();
  user.setPrivacyHistoryPrivacyModified(99);
  expect(user.get("privacy_history")).toBe('{"privacy":{"modified":99}}');
  expect(user.getPrivacyHistoryPrivacyModified()).toBe(99);
});

it("keeps the consents of an invitation as the platform stores them", async () => {
  const { loggedUser } = KIV.state;
  await loggedUser.updateUserAfterInvitation({ password: "x", privacy_promotions: true } as unknown as UserData);
  expect(loggedUser.get("privacy_promotions")).toBe("1");
});
