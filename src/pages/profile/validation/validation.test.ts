import { afterEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { fieldError, isEmailAddress, parseEmptyData } from "./index.ts";

const clinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

type Field = Parameters<typeof fieldError>[1];
const field = (kind: Field["kind"], more: Partial<Field> = {}): Field => ({
  kind,
  error: "missing",
  isRequired: true,
  isLocked: false,
  ...more,
});
const optional = { isRequired: false };
const year = { dateParts: ["Y"] as const };
const postcodes = { defaultPrefix: "+39", kivValidateZipCode: 1 };

afterEach(() => void vi.useRealTimers());

it.each([
  ["anna+news@clinic.example", true],
  ["anna.rossi+news@clinic.example", false],
  ["anna.rossi@clinic.co.uk", true],
  ["anna@clinic.photography", true],
  ["ANNA_1@mail.clinic.it", true],
  ["anna@clinic.x", false],
  [`anna@clinic.${"a".repeat(64)}`, false],
  ["anna.@clinic.it", false],
  [" anna@clinic.it", false],
  ["anna@clinic.it ", false],
  ["anna@clinic", false],
  ["anna@-clinic.it", false],
  [`${"a.".repeat(20_000)}@`, false],
])("an e-mail address: %.40s", (address, isRight) => {
  expect(isEmailAddress(address)).toBe(isRight);
});

it.each<[string, Field, string | boolean | undefined, Record<string, unknown>, string | undefined]>([
  ["a text of blanks", field("text"), "   ", {}, "missing"],
  ["a text", field("text"), "Anna", {}, undefined],
  ["an optional text", field("text", optional), "", {}, undefined],
  ["a text that nobody can change", field("text", { isLocked: true }), "", {}, undefined],
  ["a wrong e-mail address", field("email"), "anna", {}, "missing"],
  ["a wrong e-mail address that may be left out", field("email", optional), "tom.hill@", {}, "missing"],
  ["an e-mail address that may be left out", field("email", optional), "", {}, undefined],
  ["a mobile number of six digits", field("tel", { minDigits: 7 }), "+12 3456", {}, "Kiv Phone Incomplete"],
  ["a mobile number", field("tel", { minDigits: 7 }), "+39 320 555 1001", {}, undefined],
  ["a consent", field("consent"), true, {}, undefined],
  ["no consent", field("consent"), false, {}, "missing"],
  ["an optional consent", field("consent", optional), false, {}, undefined],
  ["a year", field("date", year), "2019", {}, undefined],
  ["three digits of a year", field("date", year), "201", {}, "missing"],
  ["half of a date that may be left out", field("date", optional), "12/0", {}, "missing"],
  ["any postal code where none is checked", field("postcode"), "?", { defaultPrefix: "+39" }, undefined],
  ["a missing postal code", field("postcode"), "", postcodes, "missing"],
  ["a postal code", field("postcode"), " 37121 ", postcodes, undefined],
  ["a wrong postal code", field("postcode"), "3712", postcodes, "KIV Invalid Zip Code Format"],
])("%s", (_, checked, value, settings, problem) => {
  expect(fieldError(clinic(settings), checked, value, { isRelative: false })).toBe(problem);
});

it.each([
  ["Svizzera", true],
  ["CH", true],
  ["", false],
  ["it", false],
  ["Italia ", false],
  ["ITALIEN", false],
])("the clinic's postal codes bind no address abroad: 6900 in '%s'", (country, isRight) => {
  const problem = fieldError(clinic(postcodes), field("postcode"), "6900", { isRelative: false, country });
  expect(problem === undefined).toBe(isRight);
});

it.each<[string, string, string, Partial<Field>, boolean]>([
  ["a Dutch number as at home", "0612345678", "Nederland", {}, false],
  ["the same for the world", "0031612345678", "Nederland", {}, true],
  ["an Italian one of somebody in Italy", "3205551001", "Italia", {}, true],
  ["one without an address", "0612345678", "", {}, true],
  ["one that comes with the identity", "3205551001", "Schweiz", { isLocked: true }, true],
])("a mobile number belongs to a country: %s", (_, number, country, more, isRight) => {
  const checks = { isRelative: false, isRegistration: true, country };
  const problem = fieldError(clinic(postcodes), field("tel", { minDigits: 7, ...more }), number, checks);
  expect(problem).toBe(isRight ? undefined : "Kiv Phone Country Missing");
});

describe("a birthday on 15 June 2024", () => {
  const limits = { kivRegistrationAgeLimits: { min: 18, max: "100" } };
  it.each<[string, string, Record<string, unknown>, boolean, string | undefined]>([
    ["incomplete", "1/2/1990", {}, false, "Birthday is required: whole"],
    ["with two digits of its year", "14/02/91", {}, false, "Birthday is required: whole"],
    ["missing", "", {}, false, "missing"],
    ["of an adult", "15/06/2006", limits, false, undefined],
    ["the day before coming of age", "16/06/2006", limits, false, "Kiv Age Limit Min"],
    ["of a child of the family", "16/06/2016", limits, true, undefined],
    ["of somebody very old", "15/06/1923", limits, false, "Kiv Age Limit Max"],
    ["in the nineteenth century", "31/12/1899", {}, true, "Kiv Registration Invalid Date"],
    ["tomorrow", "16/06/2024", {}, true, "Kiv Registration Invalid Date"],
    ["today", "15/06/2024", {}, true, undefined],
    ["that no calendar has", "31/02/1990", {}, false, "Kiv Registration Invalid Date"],
    ["in the American order", "06/15/2006", { ...limits, dateFormat: "us" }, false, undefined],
  ])("%s", (_, text, settings, isRelative, problem) => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    expect(fieldError(clinic(settings), field("birthday"), text, { isRelative })).toBe(problem);
  });

  it.each([
    ["where accounts are for families", false, "Kiv Age Limit Min: for a child"],
    ["by a link for one visit, which leads to no account", true, "Kiv Age Limit Min"],
  ])("of a baby whose father registers it %s", (_, isOtuFirst, problem) => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const config = {
      getInstanceConfig: () => limits.kivRegistrationAgeLimits,
      allowFamilies: () => true,
      isAllowedGuestRegistration: () => true,
      isOtuFirst: () => isOtuFirst,
    };
    const checks = { isRelative: false, isRegistration: true };
    expect(fieldError(fakeKiv({ config }), field("birthday"), "16/05/2024", checks)).toBe(problem);
  });

  it("of a child whom the front desk looks after", () => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const checks = { isRelative: false, isByStaff: true };
    expect(fieldError(clinic(limits), field("birthday"), "16/06/2016", checks)).toBeUndefined();
  });

  it("of a child whom an identity provider vouches for", () => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const locked = field("birthday", { isLocked: true });
    const error = (isRegistration: boolean) =>
      fieldError(clinic(limits), locked, "16/06/2016", { isRelative: false, isRegistration });
    expect([error(true), error(false)]).toEqual(["Kiv Age Limit Min", undefined]);
  });
});

it("clears emptied fields, and leaves what the form does not hold", () => {
  expect(parseEmptyData({ otherphone: "  ", fname: "", street_number: "4", payment_method: "" })).toEqual({
    otherphone: "null",
    fname: "",
    street_number: "4",
    payment_method: "null",
  });
});
