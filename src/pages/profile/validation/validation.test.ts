/*
 * Tests the field checks behind the profile form: `getFieldError` returns an error text or
 * undefined, `isEmailAddress` a boolean, and `parseEmptyData` the form data with cleared optional
 * fields marked. Each case combines a field description, a value and a fake clinic whose settings
 * decide which rules apply, such as postal codes or age limits. The expected error is either the
 * field's own text, "missing", or a more specific one. Birthday cases depend on the current date,
 * so they freeze the clock first.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { getFieldError, isEmailAddress, parseEmptyData } from "./index.ts";

/**
 * Looks up each setting by name in the given object. A setting that a case leaves out is
 * undefined, so `{}` stands for a clinic that has configured nothing.
 */
const createClinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

/**
 * Derives the type from the second parameter of `getFieldError`, so the cases stop compiling if
 * its signature no longer fits them.
 */
type Field = Parameters<typeof getFieldError>[1];
/**
 * Creates a required, unlocked field by default. The other properties are spread last, so they
 * override these defaults.
 */
const createField = (kind: Field["kind"], otherProperties: Partial<Field> = {}): Field => ({
  kind,
  error: "missing",
  isRequired: true,
  isLocked: false,
  ...otherProperties,
});
const optionalField = { isRequired: false };
/**
 * Without `as const`, "Y" would widen to `string` and lose its literal type.
 */
const yearOnly = { dateParts: ["Y"] as const };
const postcodeSettings = { defaultPrefix: "+39", kivValidateZipCode: 1 };

// Runs after failed tests too, so a frozen clock cannot leak into the next test.
afterEach(() => void vi.useRealTimers());

// The last case has 40,000 characters before the @ and no domain. It guards against a pattern that
// backtracks so much that long input blocks the page. Other cases fix the limits of the last
// domain label: one letter and 64 letters are both rejected.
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
])("the email address $0 is valid: $1", (emailAddress, isValid) => {
  expect(isEmailAddress(emailAddress)).toBe(isValid);
});

// An optional field may be empty, but what it contains must still be valid: "tom.hill@" and "12/0"
// are errors even there. Only digits count towards `minDigits`, so "+12 3456" has six and fails
// the minimum of seven. The postal code "?" passes without `kivValidateZipCode`, while " 37121 "
// passes with it despite the blanks around it.
it.each<[string, Field, string | boolean | undefined, Record<string, unknown>, string | undefined]>([
  ["a text of blanks", createField("text"), "   ", {}, "missing"],
  ["a filled text field", createField("text"), "Anna", {}, undefined],
  ["an empty optional text", createField("text", optionalField), "", {}, undefined],
  ["an empty text in a locked field", createField("text", { isLocked: true }), "", {}, undefined],
  ["an invalid email address", createField("email"), "anna", {}, "missing"],
  ["an invalid optional email address", createField("email", optionalField), "tom.hill@", {}, "missing"],
  ["an empty optional email address", createField("email", optionalField), "", {}, undefined],
  ["a mobile number of six digits", createField("tel", { minDigits: 7 }), "+12 3456", {}, "Kiv Phone Incomplete"],
  ["a complete mobile number", createField("tel", { minDigits: 7 }), "+39 320 555 1001", {}, undefined],
  ["a given consent", createField("consent"), true, {}, undefined],
  ["a missing consent", createField("consent"), false, {}, "missing"],
  ["a missing optional consent", createField("consent", optionalField), false, {}, undefined],
  ["a complete year", createField("date", yearOnly), "2019", {}, undefined],
  ["three digits of a year", createField("date", yearOnly), "201", {}, "missing"],
  ["an incomplete optional date", createField("date", optionalField), "12/0", {}, "missing"],
  [
    "an invalid postal code at a clinic that does not check them",
    createField("postcode"),
    "?",
    { defaultPrefix: "+39" },
    undefined,
  ],
  ["a missing postal code", createField("postcode"), "", postcodeSettings, "missing"],
  ["a valid postal code", createField("postcode"), " 37121 ", postcodeSettings, undefined],
  ["an invalid postal code", createField("postcode"), "3712", postcodeSettings, "KIV Invalid Zip Code Format"],
])("the error for %s is $4", (_, checkedField, value, settings, expectedError) => {
  expect(getFieldError(createClinic(settings), checkedField, value, { isRelative: false })).toBe(expectedError);
});

// Lower case and a blank after the prefix are accepted. The prefix alone is not enough:
// "STP050123" is rejected because too few digits follow.
it.each([
  ["RNLNNA84D52L781X", true],
  ["stp 0501230012345", true],
  ["ENI0501230012345", true],
  ["STP050123", false],
])("'%s' is a valid tax code: %s", (code, isValid) => {
  // Object keys are strings, so the `idtype` "1" below names the entry "Tax code".
  const clinic = createClinic({ defaultPrefix: "+39", idtypes: { 1: "Tax code", 3: "Passport" } });
  const errorText = getFieldError(clinic, createField("document"), code, { isRelative: false, idtype: "1" });
  expect(errorText).toBe(isValid ? undefined : "Kiv Tax Code Form");
});

// 6900 has four digits and so fails as an Italian postal code. Italy is recognised in another
// case, with a trailing blank or in German, and an empty country does not count as abroad.
it.each([
  ["Svizzera", true],
  ["CH", true],
  ["", false],
  ["it", false],
  ["Italia ", false],
  ["ITALIEN", false],
])("accepts the foreign postal code 6900 only if the address is abroad: '%s'", (country, isValid) => {
  const errorText = getFieldError(createClinic(postcodeSettings), createField("postcode"), "6900", {
    isRelative: false,
    country,
  });
  expect(errorText === undefined).toBe(isValid);
});

// The numbers have at least ten digits, so `minDigits` is never the reason for an error. What
// matters is whether a number without a country code belongs to an address outside the country of
// the default prefix. A leading 0031 counts as a country code.
it.each<[string, string, string, Partial<Field>, boolean]>([
  ["rejects a Dutch number without a country code", "0612345678", "Nederland", {}, false],
  ["accepts a Dutch number with its country code", "0031612345678", "Nederland", {}, true],
  ["accepts an Italian number without a country code, for an address in Italy", "3205551001", "Italia", {}, true],
  ["accepts a number without a country code, if there is no address", "0612345678", "", {}, true],
  ["accepts a locked number from an identity provider", "3205551001", "Schweiz", { isLocked: true }, true],
])("%s", (_, number, country, otherProperties, isValid) => {
  const checkContext = { isRelative: false, isRegistration: true, country };
  const errorText = getFieldError(
    createClinic(postcodeSettings),
    createField("tel", { minDigits: 7, ...otherProperties }),
    number,
    checkContext,
  );
  expect(errorText).toBe(isValid ? undefined : "Kiv Phone Country Missing");
});

describe("on 15 June 2024, the validation of a birthday", () => {
  // One limit is a number and the other a string, because both forms must work. On the frozen
  // date, a birthday of 15/06/2006 gives exactly 18 and passes, one day later gives 17, and
  // 15/06/1923 gives 101, which is above 100.
  const ageLimits = { kivRegistrationAgeLimits: { min: 18, max: "100" } };
  // Family members are exempt from the age limits but not from the date checks, so tomorrow is
  // invalid for them too. "1/2/1990" counts as incomplete, whereas 31/02/1990 is complete but does
  // not exist, which gives a different error.
  it.each<[string, string, Record<string, unknown>, boolean, string | undefined]>([
    ["an incomplete date", "1/2/1990", {}, false, "Birthday is required: whole"],
    ["a year of two digits", "14/02/91", {}, false, "Birthday is required: whole"],
    ["a missing date", "", {}, false, "missing"],
    ["an adult", "15/06/2006", ageLimits, false, undefined],
    ["a patient who is one day too young", "16/06/2006", ageLimits, false, "Kiv Age Limit Min"],
    ["a child as family member", "16/06/2016", ageLimits, true, undefined],
    ["a patient above the age limit", "15/06/1923", ageLimits, false, "Kiv Age Limit Max"],
    ["a date before 1900", "31/12/1899", {}, true, "Kiv Registration Invalid Date"],
    ["tomorrow", "16/06/2024", {}, true, "Kiv Registration Invalid Date"],
    ["today", "15/06/2024", {}, true, undefined],
    ["a date that does not exist", "31/02/1990", {}, false, "Kiv Registration Invalid Date"],
    ["a date in American order", "06/15/2006", { ...ageLimits, dateFormat: "us" }, false, undefined],
  ])("returns $4 for %s", (_, text, settings, isRelative, expectedError) => {
    // Months count from 0 in this constructor, so 5 is June.
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    expect(getFieldError(createClinic(settings), createField("birthday"), text, { isRelative })).toBe(expectedError);
  });

  it.each([
    ["and how to add a child, if accounts can contain family members", false, "Kiv Age Limit Min: for a child"],
    ["without mentioning accounts, if the link is for one-time users", true, "Kiv Age Limit Min"],
  ])("explains the age limit for a baby %s", (_, isOtuFirst, expectedError) => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    // The baby is 30 days old and fails the minimum age in both cases. Only `isOtuFirst` differs,
    // so it alone decides whether the hint about adding a child appears.
    const config = {
      getInstanceConfig: () => ageLimits.kivRegistrationAgeLimits,
      allowFamilies: () => true,
      isAllowedGuestRegistration: () => true,
      isOtuFirst: () => isOtuFirst,
    };
    const checkContext = { isRelative: false, isRegistration: true };
    expect(getFieldError(fakeKiv({ config }), createField("birthday"), "16/05/2024", checkContext)).toBe(expectedError);
  });

  // `isRelative` is false here, so the exemption of this seven-year-old comes from `isByStaff`
  // alone.
  it("ignores the age limits if staff register a child", () => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const checkContext = { isRelative: false, isByStaff: true };
    expect(getFieldError(createClinic(ageLimits), createField("birthday"), "16/06/2016", checkContext)).toBeUndefined();
  });

  // The same locked birthday gives an error in a registration and none elsewhere.
  it("applies the age limits to a locked birthday only in a registration", () => {
    vi.useFakeTimers({ now: new Date(2024, 5, 15, 12) });
    const lockedField = createField("birthday", { isLocked: true });
    const getError = (isRegistration: boolean) =>
      getFieldError(createClinic(ageLimits), lockedField, "16/06/2016", { isRelative: false, isRegistration });
    expect([getError(true), getError(false)]).toEqual(["Kiv Age Limit Min", undefined]);
  });
});

// The marker is the string "null", not the value null, and a text of blanks counts as cleared.
// `fname` stays empty instead of being marked.
it("replaces cleared optional fields by 'null', and adds no missing fields", () => {
  expect(parseEmptyData({ otherphone: "  ", fname: "", street_number: "4", payment_method: "" })).toEqual({
    otherphone: "null",
    fname: "",
    street_number: "4",
    payment_method: "null",
  });
});
