/*
 * Checks how typed phone numbers, names and search texts are brought to one spelling, and which
 * other spellings a patient search still tries.
 */
import { expect, it } from "vitest";
import { getPatientSearchVariants, normalizeName, normalizePhone } from "./person-data.ts";

// Length decides whether leading digits are a country code: with "+55", 55991234567 has 11 digits,
// under the minimum of 12, and gets 55 in front, while 5511991234567 has 13 and only gets the "+".
it.each([
  ["320 555 7788", "+39", "+393205557788"],
  ["+39 (320) 555-7788", "+39", "+393205557788"],
  ["0039 320 5557788", "+39", "+393205557788"],
  ["39 320 5557788", "+39", "+393205557788"],
  // This mobile number begins with the same digits as the country code.
  ["393 123 4567", "+39", "+393931234567"],
  ["045 555 1001", "+39", "+390455551001"],
  ["0170 1234567", "+49", "+491701234567"],
  ["0044 7911 123456", "+39", "+447911123456"],
  ["55 99123 4567", "+55", "+5555991234567"],
  ["55 11 99123 4567", "+55", "+5511991234567"],
  ["320 555 7788", undefined, "3205557788"],
  ["", "+39", ""],
  ["204", "+39", "204"],
  ["045 800123 / 333 1112223", "+39", "045 800123 / 333 1112223"],
  ["045 8001234 - 333 1112223", "+39", "045 8001234 - 333 1112223"],
  ["0471/123456", "+39", "+390471123456"],
])("normalizes the phone number '%s' with the country code %s to '%s'", (typedNumber, prefix, expected) => {
  expect(normalizePhone(typedNumber, prefix)).toBe(expected);
});

it.each(["D’Amico", "D`Amico ", " D'Amico"])("normalizes the apostrophe in %j", (typedName) => {
  expect(normalizeName(typedName)).toBe("D'Amico");
});

// The normalized text comes first, and variants equal to it are dropped. "14 02 1983" has eight
// digits, enough for a phone number, and keeps its spaces only because it matches the date
// pattern.
it.each([
  ["Rossi  Anna ", ["Rossi Anna"]],
  ["D’Amico", ["D'Amico", "D’Amico"]],
  ["3205557788", ["3205557788"]],
  ["+39 320 555 7788", ["3205557788", "+39 320 555 7788"]],
  ["Moser 0039 320 5557788", ["Moser 3205557788", "Moser 0039 320 5557788"]],
  ["+447911123456", ["447911123456", "+447911123456"]],
  ["Sartori 14/02/1983", ["Sartori 14/02/1983"]],
  ["14 02 1983", ["14 02 1983"]],
  ["+39 32", ["+39 32"]],
])("searches patients for '%s' with the texts %o", (searchText, expectedTexts) => {
  expect(getPatientSearchVariants(searchText, "+39")).toEqual(expectedTexts);
});
