/*
 * Checks how responses and clinic settings are brought into one form. Both normalizers change
 * their argument in place, so the tests look at the same object afterwards. Response cases pass
 * through one helper that reads `return` again, and some go on through `getResponseItems`;
 * settings cases call `normalizeSettings` directly.
 */
import { describe, expect, it } from "vitest";
import { getResponseItems, normalizeResponse, normalizeSettings } from "./platform-data.ts";

/** Normalizes the response, as the transport does. */
const normalizeAndGetReturn = (response: { return: unknown }) => {
  normalizeResponse(response);
  return response.return as never;
};

describe("A response", () => {
  const [firstReservation, thirdReservation] = [{ resid: "1" }, { resid: "3" }];

  // In the third case the numeric `resid` 1 becomes "1", as names ending in "id" hold texts. The
  // last case stays an object until `getResponseItems` turns its keys 0 and 2 into a list, because
  // `return` is no list field.
  it.each([
    ["a list with `results`", { results: [firstReservation, thirdReservation] }],
    ["a bare list", [firstReservation, thirdReservation]],
    ["a list with a removed item", { results: { 0: { resid: 1 }, 2: { resid: 3 } } }],
    ["a bare list with a removed item", { 0: firstReservation, 2: thirdReservation }],
  ])("returns its items if they are stored as %s", (_, value) => {
    expect(getResponseItems(normalizeAndGetReturn({ return: value }))).toEqual([firstReservation, thirdReservation]);
  });

  // With `results` null the record itself is taken for the list; its key is no number, so it stays
  // an object and counts as empty.
  it.each<[unknown]>([[undefined], [null], [""], [[]], [{}], [{ results: {} }], [{ results: null }]])(
    "has no items if its value is %j",
    (value) => {
      expect(getResponseItems(normalizeAndGetReturn({ return: value }))).toEqual([]);
    },
  );

  it("converts lists and timestamps in its records, but not objects with ids as keys", () => {
    // `startTime` and `amount` stay texts because neither is among the number fields.
    const slot = { start_datetime_timestamp: "1770000000", surcharges: { 1: { amount: "5" } }, startTime: "09:00" };
    const value = { solutions: { 1: { duration: "5400", availabilities: { 1: slot } } }, parents: { 12: "Leo" } };
    expect(normalizeAndGetReturn({ return: value })).toEqual({
      solutions: [
        {
          duration: 5400,
          availabilities: [
            { start_datetime_timestamp: 1_770_000_000, surcharges: [{ amount: "5" }], startTime: "09:00" },
          ],
        },
      ],
      parents: { 12: "Leo" },
    });
  });

  // The key `resource` keeps the outer object as it is, but is a list field itself, so the notices
  // below it are still converted.
  it("converts notices for staff, with or without their kind", () => {
    const notices = { 1: { description: "Knock first" } };
    const value = { results: [{ operator_notices: notices }, { operator_notices: { resource: notices } }] };
    expect(normalizeAndGetReturn({ return: value })).toEqual({
      results: [
        { operator_notices: [{ description: "Knock first" }] },
        { operator_notices: { resource: [{ description: "Knock first" }] } },
      ],
    });
  });

  // Digits alone cannot tell ids from positions; a conversion here would lose the 9201.
  it("does not convert a return value with ids as keys", () => {
    expect(normalizeAndGetReturn({ return: { 9201: "key" } })).toEqual({ 9201: "key" });
  });
});

describe("The clinic's settings", () => {
  const [searchItem, menuItem] = [{ page: "search" }, { icon: "dots" }];

  // Empty values become lists before null settings are deleted, so a list setting that is null
  // survives as an empty list.
  it.each([
    ["a list", [searchItem, menuItem], [searchItem, menuItem]],
    ["an object with positions as keys", { 0: searchItem, 3: menuItem }, [searchItem, menuItem]],
    ["an empty object", {}, []],
    ["an empty text", "", []],
    ["null", null, []],
  ])("become lists if they are stored as %s, at any depth", (_, storedValue, expected) => {
    const settings = {
      kivPatientBottomBar: storedValue,
      addMoreInfoOnSupportRequest: { dropdown: { 1: { values: storedValue } } },
    };
    normalizeSettings(settings);
    expect(settings).toEqual({
      kivPatientBottomBar: expected,
      addMoreInfoOnSupportRequest: { dropdown: [{ values: expected }] },
    });
  });

  it("keep objects with numbers as keys, and lose settings without a value", () => {
    const settings = { idtypes: { 1: "Tax code", 2: null }, areasConfigurations: { demo: { 12: {} } }, homeLogo: null };
    normalizeSettings(settings);
    expect(settings).toEqual({ idtypes: { 1: "Tax code" }, areasConfigurations: { demo: { 12: {} } } });
  });
});
