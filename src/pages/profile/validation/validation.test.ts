import { afterEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { getFieldError, isEmailAddress, parseEmptyData } from "./index.ts";

const createClinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

type Field = Parameters<typeof getFieldError>[1];
const createField = (kind: Field["kind"], otherProperties: Partial<Field> = {}): Field => ({
  kind,
  error: "missing",
  isRequired: true,
  isLocked: false,
  ...otherProperties,
});
const optionalField = { isRequired: false };
const year = { dateParts: ["Y"] as const };
const postcodeSettings = { defaultPrefix: "+39", kivValidateZipCode: 1 };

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
])("validates the email address %.40s", (emailAddress, isValid) => {
  expect(isEmailAddress(emailAddress)).toBe(isValid);
});

it.each<[string, Field, string | boolean | undefined, Record<string, unknown>, string | undefined]>([
  ["a text of blanks", createField("text"), "   ", {}, "missing"],
  ["a text", createField("text"), "Anna", {}, undefined],
  ["an optional text", createField("text", optionalField), "", {}, undefined],
  ["a text that nobody can change", createField("text", { isLocked: true }), "", {}, undefined],
  ["a wrong e-mail address", createField("email"), "anna", {}, "missing"],
  ["a wrong e-mail address that may be left out", createField("email", optionalField), "tom.hill@", {}, "missing"],
  ["an e-mail address that may be left out", createField("email", optionalField), "", {}, undefined],
  ["a mobile number of six digits", createField("tel", { minDigits: 7 }), "+12 3456", {}, "Kiv Phone Incomplete"],
  ["a mobile number", createField("tel", { minDigits: 7 }), "+39 320 555 1001", {}, undefined],
  ["a consent", createField("consent"), true, {}, undefined],
  ["no consent", createField("consent"), false, {}, "missing"],
  ["an optional consent", createField("consent", optionalField), false, {}, undefined],
  ["a year", createField("date", year), "2019", {}, undefined],
  ["three digits of a year", createField("date", year), "201", {}, "missing"],
  ["half of a date that may be left out", createField("date", optionalField), "12/0", {}, "missing"],
  ["any postal code where none is checked", createField("postcode"), "?", { defaultPrefix: "+39" }, undefined],
  ["a missing postal code", createField("postcode"), "", postcodeSettings, "missing"],
  ["a postal code", createField("postcode"), " 37121 ", postcodeSettings, undefined],
  ["a wrong postal code", createField("postcode"), "3712", postcodeSettings, "KIV Invalid Zip Code Format"],
])("%s", (_, checkedField, value, settings, expectedError) => {
  expect(getFieldError(createClinic(settings), checkedField, value, { isRelative: false })).toBe(expectedError);
});

it.each([
  ["Svizzera", true],
  ["CH", true],
  ["", false],
  ["it", false],
  ["Italia ", false],
  ["ITALIEN", false],
])("accepts foreign postal codes if the address is abroad: 6900 in '%s'", (country, isValid) => {
  const errorText = getFieldError(createClinic(postcodeSettings), createField("postcode"), "6900", {
    isRelative: false,
    country,
  });
  expect(errorText === undefined).toBe(isValid);
});

it.each<[string, string, string, Partial<Field>, boolean]>([
  ["a Dutch number as at home", "0612345678", "Nederland", {}, false],
  ["the same for the world", "0031612345678", "Nederland", {}, true],
  ["an Italian one of somebody in Italy", "3205551001", "Italia", {}, true],
  ["one without an address", "0612345678", "", {}, true],
  ["one that comes with the identity", "3205551001", "Schweiz", { isLocked: true }, true],
])("checks the country code of a mobile number: %s", (_, number, country, otherProperties, isValid) => {
  const checkContext = { isRelative: false, isRegistration: true, country };
  const errorText = getFieldError(
    createClinic(postcodeSettings),
    createField("tel", { minDigits: 7, ...otherProperties }),
    number,
    checkContext,
  );
  expect(errorText).toBe(isValid ? undefined : "Kiv Phone Country Missing");
});

describe("the validation of a birthday on 15 June 2024", () => {
  const ageLimits = { kivRegistrationAgeLimits: { min: 18, max: "100" } };
  it.each<[string, string, Record<string, unknown>, boolean, string | undefined]>([
    ["incomplete", "1/2/1990", {}, false, "Birthday is required: whole"],
    ["with two digits of its year", "14/02/91", {}, false, "Birthday is required: whole"],
    ["missing", "", {}, false, "missing"],
    ["of an adult", "15/06/2006", ageLimits, false, undefined],
    ["the day before coming of age", "16/06/2006", ageLimits, false, "Kiv Age Limit Min"],
    ["of a child of the family", "16/06/2016", ageLimits, true, undefined],
    ["of somebody very old", "15/06/1923", ageLimits, false, "Kiv Age Limit Max"],
    ["in the nineteenth century", "31/12/1899", {}, true, "Kiv Registration Invalid Date"],
    ["tomorrow", "16/06/2024", {}, true, "Kiv Registration Invalid Date"],
    ["today", "15/06/2024", {}, true, undefined],
    ["that no calendar has", "31/02/1990", {}, false, "Kiv Registration Invalid Date"],
    ["in the American order", "06/15/2006", { ...ageLimits, dateFormat: "us" }, false, undefined],
  ])("%s", (_, text, settings, isRelative, expectedError) => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    expect(getFieldError(createClinic(settings), createField("birthday"), text, { isRelative })).toBe(expectedError);
  });

  it.each([
    ["where accounts are for families", false, "Kiv Age Limit Min: for a child"],
    ["by a link for one visit, which leads to no account", true, "Kiv Age Limit Min"],
  ])("explains the age limit to a father who registers a baby %s", (_, isOtuFirst, expectedError) => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const config = {
      getInstanceConfig: () => ageLimits.kivRegistrationAgeLimits,
      allowFamilies: () => true,
      isAllowedGuestRegistration: () => true,
      isOtuFirst: () => isOtuFirst,
    };
    const checkContext = { isRelative: false, isRegistration: true };
    expect(getFieldError(fakeKiv({ config }), createField("birthday"), "16/05/2024", checkContext)).toBe(expectedError);
  });

  it("ignores the age limits if staff register a child", () => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const checkContext = { isRelative: false, isByStaff: true };
    expect(getFieldError(createClinic(ageLimits), createField("birthday"), "16/06/2016", checkContext)).toBeUndefined();
  });

  it("checks the age limits for a locked birthday from an identity provider", () => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const lockedField = createField("birthday", { isLocked: true });
    const getError = (isRegistration: boolean) =>
      getFieldError(createClinic(ageLimits), lockedField, "16/06/2016", { isRelative: false, isRegistration });
    expect([getError(true), getError(false)]).toEqual(["Kiv Age Limit Min", undefined]);
  });
});

it("replaces cleared fields by 'null', and adds no missing fields", () => {
  expect(parseEmptyData({ otherphone: "  ", fname: "", street_number: "4", payment_method: "" })).toEqual({
    otherphone: "null",
    fname: "",
    street_number: "4",
    payment_method: "null",
  });
});
