/*
 * Tests how refreshUserDetails merges the platform's response into the signed-in user's data. A
 * fake KIV keeps the user in a local variable that the refresh reads and updates, so each test can
 * compare the data before and after.
 */
import { expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import type { UserFields } from "../records/user-fields.ts";
import { refreshUserDetails } from "./refresh-user-details.ts";

function createPatientKiv(platformFields: UserFields, onRequest = () => {}) {
  let user: UserFields = {
    fname: "Anna",
    phone: "1",
    privacy: 1,
    privacy_promotions: 1,
    parents: { 2: "Leo" },
    parents_info: { 2: { fname: "Leo", legacy_otp_validated: 0 } },
  };
  const onDataChanged = vi.fn();
  const KIV = fakeKiv({
    // These answers get refreshUserDetails past its first check, which would otherwise return true
    // without a request.
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    isFromKEZ111: () => false,
    isValidationEnabled: () => false,
    getSessionid: () => undefined,
    permanentLocalStorage: createTestWindowStore(),
    config: { getInstanceConfig: () => undefined },
    getLoggedUserId: () => "1",
    getLoggedUserData: () => user,
    getLoggedUserDataField: (name: keyof UserFields) => user[name],
    updateLoggedUserData(fields: UserFields) {
      user = { ...user, ...fields };
    },
    ajaxRest: async () => {
      // Runs before the response is returned, so a change made here falls between the refresh's
      // snapshot and its comparison.
      onRequest();
      return { result: "OK", return: platformFields };
    },
  });
  KIV.on("data:changed", onDataChanged);
  return { KIV, onDataChanged, getUser: () => user };
}

it("updates details that were changed elsewhere, except consents of this session and access to a family member's health record", async () => {
  const familyNames = { 2: "Leo", 3: "Mia" };
  const parents_info: UserFields["parents_info"] = {
    2: { fname: "Leo", legacy_otp_validated: 1 },
    3: { fname: "Mia", legacy_otp_validated: 1 },
  };
  const platformFields: UserFields = { fname: "Anna", phone: "2", privacy: 0, privacy_promotions: 0, parents_info };
  const { KIV, onDataChanged, getUser } = createPatientKiv({ ...platformFields, parents: familyNames });
  expect(await refreshUserDetails(KIV)).toBe(true);
  // The saved privacy 1 survives the platform's 0 because that field is not refreshed, whereas
  // privacy_promotions is and becomes 0.
  expect(getUser()).toMatchObject({ phone: "2", privacy: 1, privacy_promotions: 0, parents: familyNames });
  // Leo keeps his saved 0 although the platform sends 1. Mia has no saved value, so hers is
  // dropped.
  expect(getUser().parents_info).toEqual({ 2: { fname: "Leo", legacy_otp_validated: 0 }, 3: { fname: "Mia" } });
  expect(await refreshUserDetails(KIV)).toBe(true);
  // The second refresh changes no details, so the event is still sent only once.
  expect(onDataChanged.mock.calls).toEqual([["family"]]);
});

it("ignores the response if the user has saved other details in the meantime", async () => {
  const { KIV, getUser } = createPatientKiv({ fname: "Anna", phone: "1" }, () =>
    KIV.updateLoggedUserData({ phone: "3" }),
  );
  // The phone is now "3" instead of the "1" in the snapshot, so the response is discarded.
  expect(await refreshUserDetails(KIV)).toBe(false);
  expect(getUser().phone).toBe("3");
});
