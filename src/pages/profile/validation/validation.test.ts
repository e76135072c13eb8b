import { afterEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { type DemandedField, fieldProblem, fieldProblems, isEmailAddress, parseEmptyData } from "./index.ts";

const clinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

const field = (kind: DemandedField["kind"], value: unknown, more: Partial<DemandedField> = {}): DemandedField => ({
  name: kind,
  kind,
  value,
  message: "missing",
  ...more,
});

afterEach(() => vi.useRealTimers());

it.each([
  ["anna+news@clinic.example", true],
  ["anna.rossi+news@clinic.example", false],
  ["anna.rossi@clinic.co.uk", true],
  ["anna@clinic.museum", true],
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

it.each<[string, DemandedField, Record<string, unknown>, string | undefined]>([
  ["a text of blanks", field("text", "   "), {}, "missing"],
  ["a text", field("text", "Anna"), {}, undefined],
  ["a consent", field("consent", true), {}, undefined],
  ["no consent", field("consent", false), {}, "missing"],
  ["a year, blank", field("date", "   ", { length: 4 }), {}, "missing"],
  ["a year", field("date", "2019", { length: 4 }), {}, undefined],
  ["three digits of a year", field("date", "201", { length: 4 }), {}, "missing"],
  ["any postal code where none is checked", field("postcode", "?"), { defaultPrefix: "+39" }, undefined],
  ["a missing postal code", field("postcode", ""), { defaultPrefix: "+39", kivValidateZipCode: 1 }, "missing"],
  ["a postal code", field("postcode", " 37121 "), { defaultPrefix: "+39", kivValidateZipCode: 1 }, undefined],
  [
    "a wrong postal code",
    field("postcode", "3712"),
    { defaultPrefix: "+39", kivValidateZipCode: 1 },
    "KIV Invalid Zip Code Format",
  ],
])("%s", (_, demanded, settings, problem) => {
  expect(fieldProblem(clinic(settings), demanded)).toBe(problem);
});

describe("a birthday on 15 June 2024", () => {
  const limits = { kivRegistrationAgeLimits: { min: 18, max: "100" } };
  it.each<[string, string, Record<string, unknown>, boolean, string | undefined]>([
    ["incomplete", "1/2/1990", {}, false, "missing"],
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
    expect(fieldProblem(clinic(settings), field("birthday", text), isRelative)).toBe(problem);
  });
});

it("tells all problems at once", () => {
  const fields = [field("email", "anna"), field("text", "Anna"), field("consent", false)];
  expect(fieldProblems(clinic(), fields)).toEqual({ email: "missing", consent: "missing" });
});

it("clears emptied fields, and leaves what the form does not hold", () => {
  expect(parseEmptyData({ otherphone: "  ", fname: "", street_number: "4", payment_method: "" })).toEqual({
    otherphone: "null",
    fname: "",
    street_number: "4",
    payment_method: "null",
  });
});
