/*
 * Checks how `User` records turn form data into platform requests and what they keep from the
 * answer. The records live in a fake app whose `ajaxRest` is a mock: it stores the sent request
 * for `getSentRequest` and resolves to the shared `response`, which a test can replace before it
 * calls the method under test. The `events` mock collects the "sync" and "invalid" events of the
 * records. The app and a signed-in user with the id 20 are created anew before each test, so
 * changes to that user do not reach the next one.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import type { RequestOptions } from "../core/requests/requests.ts";
import { fakeKiv } from "../core/testing.ts";
import { type ProfileFormData, registerUserRecords, User, type UserFields } from "./user.ts";

let KIV: Kiv;
let response: ResponseEnvelope;
/**
 * The function reads `response` when it is called, not when the mock is created, so a test can
 * assign another envelope after the setup.
 */
const ajaxRest = vi.fn(async (_: RequestOptions) => response);
const events = vi.fn();
const setLoginData = vi.fn();

beforeEach(() => {
  response = { result: "OK" };
  // `mockClear` forgets earlier calls but keeps the implementation, so the mock still answers.
  ajaxRest.mockClear();
  events.mockClear();
  setLoginData.mockClear();
  KIV = fakeKiv({
    querystring: {},
    ajaxRest,
    state: {},
    // These callbacks look up `KIV.state.loggedUser` on each call, because the user is created
    // only after the fake app exists.
    getLoggedUser: () => KIV.state.loggedUser,
    getLoggedUserId: () => KIV.state.loggedUser.get("userid"),
    getLoggedUserData: () => KIV.state.loggedUser.getLoggedUserData(),
    isAdminLoggedIn: () => false,
    isValidationEnabled: () => true,
    getLoginData: () => ({ user: "ana" }),
    setLoginData,
  });
  // Has to run before the next line: `createUser` requests "user:entity:new", and this call
  // installs the handler for it.
  registerUserRecords(KIV);
  KIV.state.loggedUser = createUser({ userid: 20, sessionid: "s1", fname: "Ana", lname: "Ruiz" });
});

function createUser(fields: UserFields): User {
  const user = KIV.request("user:entity:new");
  user.set(fields);
  user.on("sync", () => events("sync"));
  user.on("invalid", (_, msg) => events("invalid", msg));
  return user;
}

/**
 * Returns the method, the path or function name, and the body of the first request since the mock
 * was last cleared. Without a request, all three are undefined. A test that inspects a second
 * request has to clear the mock in between.
 */
const getSentRequest = () => {
  const { searchPath, fetch_fn, ajax } = ajaxRest.mock.calls[0]?.[0] ?? {};
  return [ajax?.options?.method, searchPath ?? fetch_fn, ajax?.data];
};

describe("the role checks", () => {
  const getRoles = (user: User) => ({
    resource: user.isResourceLoggedIn(),
    base: user.isBaseResourceLoggedIn(),
    advanced: user.isAdvancedResourceLoggedIn(),
    operator: user.isOperatorNotResourceLoggedIn(),
  });
  const noRoles = { resource: false, base: false, advanced: false, operator: false };

  // `is_admin` occurs both as a number and as text. With the position "resource", 3 gives the base
  // role and 4 the advanced one. Without that position, 4 gives the operator role.
  it.each([
    [
      { position: "resource", is_admin: "3" },
      { ...noRoles, resource: true, base: true },
    ],
    [
      { position: "resource", is_admin: 4 },
      { ...noRoles, resource: true, advanced: true },
    ],
    [{ is_admin: "4" }, { ...noRoles, operator: true }],
    [{ is_admin: 0 }, noRoles],
  ])("return the roles of %o, and none without a session", (fields, expected) => {
    expect(getRoles(createUser({ ...fields, sessionid: "s1" }))).toEqual(expected);
    expect(getRoles(createUser(fields))).toEqual(noRoles);
  });
});

describe("saving", () => {
  it("sends null only for fields that had a value before", async () => {
    const user = createUser({ memberid: 5, phone: "123", city: "" });
    // `phone` goes from "123" to "", so the request carries the text "null". `city` was empty
    // already and is sent as "".
    await user.save({ fname: "Ana", phone: "", city: "" });
    expect(getSentRequest()).toEqual(["PUT", "users/5", { fname: "Ana", phone: "null", city: "", userid: 5 }]);
    // The record takes its values from the form data, not from the request body, so it holds ""
    // and not "null".
    expect(user.get("phone")).toBe("");
  });

  it("registers a new user or family member if name and consent are given", async () => {
    KIV.querystring.__utmz = "campaign";
    const user = createUser({});
    // Validation fails before anything is sent, so `save` returns a plain `false` here, not a
    // promise. A `privacy` of 0 counts as missing consent.
    expect(user.save({ fname: "", privacy: 0 })).toBe(false);
    expect(user.validationError).toEqual({ fname: "First name is required.", privacy: "Privacy NO" });
    expect(ajaxRest).not.toHaveBeenCalled();
    await user.save({ fname: "Leo", privacy: 1, password: "secret" });
    expect(getSentRequest()).toEqual([
      "POST",
      "register_user",
      { fname: "Leo", privacy: 1, password: "secret", __utmz: "campaign" },
    ]);
    ajaxRest.mockClear();
    // The second argument selects the path for family members, which contains the `parentid`.
    await createUser({}).save({ fname: "Leo", privacy: 1, parentid: 20 }, true);
    expect(getSentRequest().slice(0, 2)).toEqual(["POST", "users/20/children"]);
  });

  it.each<[string, ResponseEnvelope, string, unknown[]]>([
    ["updates the record if the platform accepts the change", { result: "OK" }, "Eva", ["sync"]],
    [
      "updates the record even if the change locks the health record",
      { result: "ERROR", exception: "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED" },
      "Eva",
      ["sync"],
    ],
    ["does not update the record if the platform refuses", { result: "ERROR", msg: "No" }, "Ana", ["invalid", "No"]],
  ])("%s", async (_, expectedResponse, fname, event) => {
    response = expectedResponse;
    const user = createUser({ memberid: 5, fname: "Ana", validated: 99 });
    expect(await user.save({ fname: "Eva" })).toBe(expectedResponse);
    expect(user.get("fname")).toBe(fname);
    expect(events.mock.calls).toEqual([event]);
    // Only the row with an exception resets `validated`. A plain success or a refusal leaves it at
    // 99.
    expect(user.get("validated")).toBe(expectedResponse.exception ? "" : 99);
  });

  it("converts saved values to the platform's format, and requires no name if only other fields change", async () => {
    const user = createUser({ memberid: 5, fname: "Ana", custom_0: "Dr. Po" });
    await user.save({ custom_0: "null", privacy_review: true as never });
    expect(getSentRequest()[2]).toEqual({ custom_0: "null", privacy_review: true, userid: 5 });
    // In the record, "null" has become "" and `true` has become "1", while the request above kept
    // the values as they were passed.
    expect([user.get("fname"), user.get("custom_0"), user.get("privacy_review")]).toEqual(["Ana", "", "1"]);
  });

  it("completes a family member's profile without changing the user's", async () => {
    await KIV.state.loggedUser.completeProfile({ fname: "Leo" }, 7);
    expect(getSentRequest()).toEqual(["PUT", "users/7", { fname: "Leo", userid: 7, forceUserDataUpdate: 1 }]);
    // The id 7 differs from the signed-in user's 20, so `completeProfile` returns before it sets a
    // field or triggers an event.
    expect(KIV.state.loggedUser.get("fname")).toBe("Ana");
    expect(events).not.toHaveBeenCalled();
  });
});

describe("the signed-in user's record", () => {
  const updateMethods: [string, (user: User, data: ProfileFormData) => Promise<unknown>][] = [
    ["updateUserData", (user, data) => user.updateUserData(data)],
    ["updatePassword", (user, data) => user.updatePassword(data)],
    ["updateUserAfterInvitation", (user, data) => user.updateUserAfterInvitation(data)],
  ];
  const data = { city: "Rome", password: "secret", value_to_check: "x" };

  it.each(updateMethods)(
    "is updated by %s only for the same user, and never contains a password",
    async (_, updateUser) => {
      // The id is text here but a number in the signed-in user's record. Both have to count as the
      // same person.
      const samePerson = createUser({ memberid: "20" });
      const otherPerson = createUser({ memberid: 7 });
      // The other person is updated first, while the signed-in user's city is still unset.
      await updateUser(otherPerson, data);
      expect([otherPerson.get("city"), KIV.state.loggedUser.get("city")]).toEqual(["Rome", undefined]);
      await updateUser(samePerson, data);
      expect(KIV.state.loggedUser.get("city")).toBe("Rome");
      expect(JSON.stringify([samePerson, KIV.state.loggedUser])).not.toMatch(/secret|value_to_check/);
    },
  );

  it.each(updateMethods)("stays unchanged if the platform refuses %s", async (_, updateUser) => {
    response = { result: "ERROR", msg: "No" };
    expect(await updateUser(KIV.state.loggedUser, data)).toBe(response);
    expect(KIV.state.loggedUser.get("city")).toBeUndefined();
  });

  it("saves the new password for the automatic sign-in", async () => {
    await KIV.state.loggedUser.updatePassword(data);
    expect(setLoginData).toHaveBeenCalledExactlyOnceWith({ user: "ana", password: "secret" });
  });

  it("adds and removes family members", () => {
    const user = KIV.state.loggedUser;
    const familyMemberData = { fname: "Leonardo", social_name: "Leo", lname: "Ruiz", lname2: "Sol" };
    expect(user.updateLoggedUserDataParents(7, familyMemberData)).toBe(true);
    // The displayed name uses the social name "Leo" in place of "Leonardo", followed by both last
    // names.
    expect(user.get("parents")).toEqual({ 7: "Leo Ruiz Sol" });
    expect(user.get("parents_info")).toEqual({ 7: familyMemberData });
    user.updateLoggedUserDataParents(7);
    expect(user.getParentsNumber()).toBe(0);
    expect(createUser({}).updateLoggedUserDataParents(7)).toBe(false);
  });
});

it.each<[string, ResponseEnvelope, string | undefined]>([
  [
    "is saved if it must be confirmed with a code",
    { result: "ERROR", exception: "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED" },
    "5",
  ],
  [
    "is saved even if it locks the health record",
    { result: "ERROR", exception: "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED" },
    "5",
  ],
  ["is not saved if it belongs to another user", { result: "ERROR", exception: "VELQUIN_USER_DUPLICATE" }, undefined],
])("a new phone number %s", async (_, expectedResponse, phone) => {
  response = expectedResponse;
  expect(await KIV.state.loggedUser.updatePhone({ phone: "5" })).toBe(expectedResponse);
  expect(KIV.state.loggedUser.get("phone")).toBe(phone);
});

it("lists the people for whom the user can book", () => {
  KIV.state.loggedUser.set({ parents: { 31: "Eva Ruiz", 7: "Leo Ruiz" } });
  const people = User.getReservationUsersByPatient(KIV);
  // JavaScript lists integer-like object keys in ascending order, so 7 comes before the user's own
  // 20, although the user is inserted first.
  expect(Object.values(people).map(({ id, name }) => [id, name])).toEqual([
    ["7", "Leo Ruiz"],
    ["20", "Ana Ruiz"],
    ["31", "Eva Ruiz"],
  ]);
  expect(User.getSelectedReservationUserid(people)).toBe("20");
  expect(User.getSelectedReservationUserid(User.getReservationUsersByPatient(KIV, 31))).toBe("31");
});

it("saves the time of the last privacy change, even if the history is invalid JSON", () => {
  const user = createUser({ privacy_history: "{broken" });
  // Broken JSON is read as an empty history, so the setter below can replace it with valid text.
  expect(user.getPrivacyHistoryPrivacyModified()).toBeNull();
  user.setPrivacyHistoryPrivacyModified(99);
  expect(user.get("privacy_history")).toBe('{"privacy":{"modified":99}}');
  expect(user.getPrivacyHistoryPrivacyModified()).toBe(99);
});

it("saves consents of an invitation in the platform's format", async () => {
  const { loggedUser } = KIV.state;
  await loggedUser.updateUserAfterInvitation({ password: "x", privacy_promotions: true } as unknown as ProfileFormData);
  expect(loggedUser.get("privacy_promotions")).toBe("1");
});
