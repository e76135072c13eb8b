/*
 * Checks how platform answers and clinic settings are brought into one form. Both readers change
 * the object in place, so the tests look at the object that they passed in. The main case is a
 * list that arrives as a record with positions as keys, which must become a list again, while
 * records keyed by id must stay as they are.
 */
import { describe, expect, it } from "vitest";
import { itemsOf, readFields, readSettings } from "./envelope.ts";

/** As it comes out of the transport. */
const read = (answer: { return: unknown }) => {
  readFields(answer);
  return answer.return as never;
};

describe("An answer", () => {
  const [one, three] = [{ resid: "1" }, { resid: "3" }];

  // The third row has numeric ids and still gives texts, because a number in a field whose name
  // ends with "id" becomes a string.
  it.each([
    ["a list with `results`", { results: [one, three] }],
    ["a bare list", [one, three]],
    ["a list that an entry was taken out of", { results: { 0: { resid: 1 }, 2: { resid: 3 } } }],
    ["a bare list that an entry was taken out of", { 0: one, 2: three }],
  ])("gives the items of %s", (_, value) => {
    expect(itemsOf(read({ return: value }))).toEqual([one, three]);
  });

  // With `{ results: null }`, `itemsOf` falls back to the record itself, which is not a list, and
  // so returns an empty one.
  it.each([undefined, null, "", [], {}, { results: {} }, { results: null }])("has no items in %j", (value) => {
    expect(itemsOf(read({ return: value }))).toEqual([]);
  });

  // Only listed names are converted: `duration` turns from "5400" into 5400, but `amount` stays
  // "5". `parents` is not a known list, so its key 12 survives.
  it("reads the lists and moments inside its records, and leaves what is kept by id", () => {
    const slot = { start_datetime_timestamp: "1770000000", surcharges: { 1: { amount: "5" } }, startTime: "09:00" };
    const value = { solutions: { 1: { duration: "5400", availabilities: { 1: slot } } }, parents: { 12: "Leo" } };
    expect(read({ return: value })).toEqual({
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

  // In the second record the key `resource` is not a number, so `operator_notices` stays a record.
  // The remarks below it become a list because `resource` is itself a list name.
  it("reads a remark for staff, whether it belongs to a record or names its kind", () => {
    const remarks = { 1: { description: "Knock first" } };
    const value = { results: [{ operator_notices: remarks }, { operator_notices: { resource: remarks } }] };
    expect(read({ return: value })).toEqual({
      results: [
        { operator_notices: [{ description: "Knock first" }] },
        { operator_notices: { resource: [{ description: "Knock first" }] } },
      ],
    });
  });

  // Numeric keys alone do not make a list here, since `return` is not among the list names.
  it("keeps what is held by id, as the keys of single results are", () => {
    expect(read({ return: { 9201: "key" } })).toEqual({ 9201: "key" });
  });
});

describe("The clinic's settings", () => {
  const [search, menu] = [{ page: "search" }, { icon: "dots" }];

  it.each([
    ["a list", [search, menu], [search, menu]],
    ["a list by position", { 0: search, 3: menu }, [search, menu]],
    ["an empty record", {}, []],
    ["an empty text", "", []],
    ["null", null, []],
  ])("give a list for %s, at any depth", (_, written, expected) => {
    // Places the same value at the top level and inside `dropdown`, to show that the reader goes
    // down through lists that it has just converted.
    const settings = {
      kivPatientBottomBar: written,
      addMoreInfoOnSupportRequest: { dropdown: { 1: { values: written } } },
    };
    readSettings(settings);
    expect(settings).toEqual({
      kivPatientBottomBar: expected,
      addMoreInfoOnSupportRequest: { dropdown: [{ values: expected }] },
    });
  });

  // `idtypes` and `demo` have numeric keys but are not list settings. Null entries are deleted at
  // both levels, while the empty record under 12 stays.
  it("keep records whose names are numbers, and lose what has no value", () => {
    const settings = { idtypes: { 1: "Tax code", 2: null }, areasConfigurations: { demo: { 12: {} } }, homeLogo: null };
    readSettings(settings);
    expect(settings).toEqual({ idtypes: { 1: "Tax code" }, areasConfigurations: { demo: { 12: {} } } });
  });
});
