/*
 * Plays through a series of sign-ins on one fake window store, to check who gets a saved draft
 * back. The steps build on each other, so their order matters.
 */
import { expect, it } from "vitest";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { createFreeTextDraft } from "./free-text-draft.ts";

it("returns a draft only to the user who wrote it, and deletes it when another user signs in", () => {
  let user: string | undefined = "1";
  const localStorage = createTestWindowStore({}, user);
  const KIV = fakeKiv({ getLoggedUserId: () => user, isKioskKiv: () => false, localStorage });
  // Creates the draft again for each call, as after a reload.
  const createDraft = () => createFreeTextDraft<{ text: string }>(KIV, "letter");
  const loadAs = (nextUser: string | undefined, isExpired = false) => {
    // `getLoggedUserId` reads this variable at each call, so it must change before the draft is
    // loaded.
    user = nextUser;
    localStorage.switchOwner(nextUser ?? "", isExpired);
    return createDraft().load()?.text;
  };
  createDraft().save("1", { text: "Dear doctor" });
  expect([loadAs("1"), loadAs(undefined, true), loadAs("1")]).toEqual(["Dear doctor", undefined, "Dear doctor"]);
  // Loading as user 2 deletes the draft, so user 1 no longer finds it afterwards either.
  expect([loadAs("2"), loadAs("1")]).toEqual([undefined, undefined]);
  createDraft().save(undefined, { text: "Dear clinic" });
  expect(loadAs(undefined)).toBeUndefined();
});
