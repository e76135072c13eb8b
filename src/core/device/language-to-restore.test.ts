/*
 * Runs one sequence for four kinds of next user: save the device's language while "anna" owns the
 * storage, change the language, hand the storage to the next owner, then ask what to restore.
 */
import { expect, it } from "vitest";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { saveLanguageToRestore, takeLanguageToRestore } from "./language-to-restore.ts";

it.each([
  ["the same user keeps the chosen language", "anna", "", undefined],
  ["a visitor gets the device's language", "", "", "en"],
  ["another user gets the device's language", "petra", "", "en"],
  ["another user whose profile contains the chosen language keeps it", "petra", "it", undefined],
])("after a change of language %s", (_, nextOwner, userLanguage, expected) => {
  let lang = "en";
  const KIV = fakeKiv({
    localStorage: createTestWindowStore({}, "anna"),
    config: { get: () => lang },
    isLoggedIn: () => true,
    isKioskKiv: () => false,
    getLoggedUserDataField: () => userLanguage,
  });
  // Must run while `lang` is still "en", because the function reads the current language through
  // `config.get`.
  saveLanguageToRestore(KIV);
  lang = "it";
  KIV.localStorage.switchOwner(nextOwner);
  expect(takeLanguageToRestore(KIV)).toBe(expected);
  // The function runs at each page change, so the second call must return nothing.
  expect(takeLanguageToRestore(KIV)).toBeUndefined();
});
