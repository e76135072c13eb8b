import { expect, it } from "vitest";
import { searchedTexts, writtenName, writtenPhone } from "./person-data.ts";

it.each([
  ["320 555 7788", "+39", "+393205557788"],
  ["+39 (320) 555-7788", "+39", "+393205557788"],
  ["0039 320 5557788", "+39", "+393205557788"],
  ["39 320 5557788", "+39", "+393205557788"],
  // A mobile number of its own.
  ["393 123 4567", "+39", "+393931234567"],
  ["045 555 1001", "+39", "+390455551001"],
  ["0170 1234567", "+49", "+491701234567"],
  ["0044 7911 123456", "+39", "+447911123456"],
  ["55 99123 4567", "+55", "+5555991234567"],
  ["55 11 99123 4567", "+55", "+5511991234567"],
  ["320 555 7788", undefined, "3205557788"],
  ["", "+39", ""],
])("a telephone number typed as '%s' in a country with %s is %s", (typed, prefix, expected) => {
  expect(writtenPhone(typed, prefix)).toBe(expected);
});

it.each(["D’Amico", "D`Amico ", " D'Amico"])("%s is one name", (typed) => {
  expect(writtenName(typed)).toBe("D'Amico");
});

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
])("a patient is looked for by '%s' as %o", (typed, texts) => {
  expect(searchedTexts(typed, "+39")).toEqual(texts);
});
