/*
 * Checks how rereadOwnDetails merges a freshly fetched record into the data of the signed-in
 * person. The fake KIV keeps the user in a closure: requests answer with the stored record,
 * updates replace the user object, and `now` reads the result.
 */
import { expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../core/testing.ts";
import type { UserFields } from "../records/user-fields.ts";
import { rereadOwnDetails } from "./own-details.ts";

function patient(stored: UserFields, whileAsked = () => {}) {
  let user: UserFields = {
    fname: "Anna",
    phone: "1",
    privacy: 1,
    privacy_promotions: 1,
    parents: { 2: "Leo" },
    parents_info: { 2: { fname: "Leo", legacy_otp_validated: 0 } },
  };
  const changed = vi.fn();
  const KIV = fakeKiv({
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    isFromKEZ111: () => false,
    isValidationEnabled: () => false,
    getSessionid: () => undefined,
    permanentLocalStorage: windowStore(),
    config: { getInstanceConfig: () => undefined },
    getLoggedUserId: () => "1",
    getLoggedUserData: () => user,
    getLoggedUserDataField: (name: keyof UserFields) => user[name],
    updateLoggedUserData(fields: UserFields) {
      user = { ...user, ...fields };
    },
    ajaxRest: async () => {
      // Runs while the request is under way, so a test can save something in between.
      whileAsked();
      return { result: "OK", return: stored };
    },
  });
  KIV.on("data:changed", changed);
  return { KIV, changed, now: () => user };
}

it("takes in what was changed elsewhere, but not what the session rests on, nor a pass to a relative's health record", async () => {
  const relatives = { 2: "Leo", 3: "Mia" };
  const parents_info: UserFields["parents_info"] = {
    2: { fname: "Leo", legacy_otp_validated: 1 },
    3: { fname: "Mia", legacy_otp_validated: 1 },
  };
  const stored: UserFields = { fname: "Anna", phone: "2", privacy: 0, privacy_promotions: 0, parents_info };
  const { KIV, changed, now } = patient({ ...stored, parents: relatives });
  expect(await rereadOwnDetails(KIV)).toBe(true);
  // The sign-in's privacy of 1 stays because it is not among the reread details, while
  // privacy_promotions is and drops to 0.
  expect(now()).toMatchObject({ phone: "2", privacy: 1, privacy_promotions: 0, parents: relatives });
  // Leo keeps his 0 although the answer says 1, and Mia, who is new, comes without the field.
  expect(now().parents_info).toEqual({ 2: { fname: "Leo", legacy_otp_validated: 0 }, 3: { fname: "Mia" } });
  expect(await rereadOwnDetails(KIV)).toBe(true);
  // The second reread finds nothing different, so it announces nothing.
  expect(changed.mock.calls).toEqual([["family"]]);
});

it("leaves what was saved while it asked", async () => {
  const { KIV, now } = patient({ fname: "Anna", phone: "1" }, () => KIV.updateLoggedUserData({ phone: "3" }));
  // The phone is now "3" and no longer the "1" noted before the request, so the whole answer is
  // dropped.
  expect(await rereadOwnDetails(KIV)).toBe(false);
  expect(now().phone).toBe("3");
});
