/*
 * Checks which language is handed back after "anna" changed it from "en" to "it" and the storage
 * passed to the next person. An undefined result means that the current language stays.
 */
import { expect, it } from "vitest";
import { fakeKiv, windowStore } from "../testing.ts";
import { keepOwnLanguage, takeOwnLanguage } from "./own-language.ts";

it.each([
  ["the same person keeps the one that they chose", "anna", "", undefined],
  ["a visitor reads the device's", "", "", "en"],
  ["somebody else reads the device's", "petra", "", "en"],
  ["somebody else whose own it is keeps it", "petra", "it", undefined],
])("after a change of language %s", (_, next, ofUser, expected) => {
  let lang = "en";
  const KIV = fakeKiv({
    localStorage: windowStore({}, "anna"),
    config: { get: () => lang },
    isLoggedIn: () => true,
    isKioskKiv: () => false,
    getLoggedUserDataField: () => ofUser,
  });
  keepOwnLanguage(KIV);
  // `config.get` reads this variable at each call, so the assignment acts as the change of
  // language.
  lang = "it";
  KIV.localStorage.passOn(next);
  expect(takeOwnLanguage(KIV)).toBe(expected);
  // It is asked at each change of the page.
  expect(takeOwnLanguage(KIV)).toBeUndefined();
});
