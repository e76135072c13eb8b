/*
 * Checks how two insurances are compared by waiting days, price and choice of doctor, and how
 * slots are grouped for the comparison. The comparison tests run through `compare`, which starts a
 * search, puts one result for each insurance into the store and evaluates the resulting state. The
 * clock is fixed at 1 March 2026, while the searches start on 2 March, the day from which waiting
 * days count.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { compareInsurances, type SuggestedInsurance } from "./insurance-comparison.ts";
import type { Availability } from "./slot.ts";
import { groupSlotsForComparison } from "./store/compared-columns.ts";
import { loadAvailabilitiesSearch } from "./store/index.ts";
import { searchActions } from "./store/list-reducers.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "./testing.ts";

// Months count from 0, so 2 is March. Only `Date` is replaced, and real timers keep running.
beforeAll(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 1, 9) }));
afterAll(() => void vi.useRealTimers());

/** Compares the slots of the searched insurance with those of another insurance. */
function compare(
  ownSlots: Availability[],
  otherSlots: Availability[],
  { otherInsurance = {}, ...settings }: Record<string, unknown> & { otherInsurance?: SuggestedInsurance } = {},
) {
  const { KIV } = fakeKivWithSlotList({ price: 1, ...settings });
  // Has to run before the store is read, and sets the start date that the waiting days are
  // measured from.
  loadAvailabilitiesSearch(KIV, { activityid: "12", init_start_date: "02/03/2026" }, false);
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  // Takes the first date from the first slot, so the lists must begin with their earliest day. An
  // empty list gives null, which counts as 0 waiting days.
  const createSearchResult = (slots: Availability[], otherFields = {}) => ({
    rawResponse: [createSlotResponse(slots, otherFields)],
    firstStartDate: slots[0]?.start_date ?? null,
  });
  // The suggested insurance belongs to the response of the searched insurance, because
  // `compareInsurances` looks for it there.
  store.dispatch(searchActions.main.change(createSearchResult(ownSlots, { additional_data: otherInsurance })));
  store.dispatch(searchActions.compared.change(createSearchResult(otherSlots)));
  return compareInsurances(KIV, store.getState());
}

/**
 * Works for days 1 to 9 only, because the zero before the day is fixed.
 */
const createSlotOnDay = (day: number, activityPrice?: string, fields: Partial<Availability> = {}) =>
  createSlot(`2026-03-0${day} 09:00`, { activityPrice, insurance_isHiddenPrice: "0", ...fields });

// The expected values are the waiting days of the searched and the other insurance, the lowest
// other price, whether it is cheaper, and whether it is hidden. In the first case, 6 March is 4
// days after 2 March and 3 March is 1 day after; the lower of 50 and 70 is 50, which is below 80.
test.each([
  [
    "sooner and cheaper",
    [createSlotOnDay(6, "80")],
    [createSlotOnDay(3, "50"), createSlotOnDay(4, "70")],
    {},
    [4, 1, 50, true, false],
  ],
  ["the other insurance has no price", [createSlotOnDay(6, "80")], [createSlotOnDay(3)], {}, [4, 1, -1, true, false]],
  [
    "the searched insurance has no price",
    [createSlotOnDay(6)],
    [createSlotOnDay(3, "50")],
    {},
    [4, 1, 50, false, false],
  ],
  ["the searched insurance has no slots", [], [createSlotOnDay(3, "50")], {}, [0, 1, 50, false, false]],
  [
    "the clinic hides prices",
    [createSlotOnDay(6, "80")],
    [createSlotOnDay(3, "50")],
    { price: "0" },
    [4, 1, 50, true, true],
  ],
  [
    "the insurance hides its prices",
    [createSlotOnDay(6, "80")],
    [createSlotOnDay(3, "50", { insurance_isHiddenPrice: "1" })],
    {},
    [4, 1, 50, true, true],
  ],
] as const)(
  "compares waiting days and price of another insurance: %s",
  (_, ownSlots, otherSlots, settings, expected) => {
    // The spreads turn the readonly tuples made by `as const` into the mutable arrays that
    // `compare` accepts.
    const comparison = compare([...ownSlots], [...otherSlots], settings);
    expect([
      comparison.currentAvailabilityInDays,
      comparison.comparedAvailabilityInDays,
      comparison.lowestPriceCompared,
      comparison.comparedPriceConvinient,
      comparison.hiddenPriceCompared,
    ]).toEqual(expected);
  },
);

// The flag is set once in the response and once in the slot, which shows that either is enough to
// rule out the doctor.
test.each([
  ["can be chosen unless the platform hides doctors", {}, {}, true],
  [
    "cannot be chosen if the search response says so",
    { insurance_comparison_insurance_title: "Self", insurance_comparison_isHiddenResource: "1" },
    {},
    false,
  ],
  ["cannot be chosen if the slot says so", {}, { insurance_isHiddenResource: "1" }, false],
] as const)("with another insurance, the doctor %s", (_, otherInsurance, fields, expected) => {
  expect(compare([createSlotOnDay(6)], [createSlotOnDay(3, "50", fields)], { otherInsurance }).resourceSelectable).toBe(
    expected,
  );
});

test("groups slots by day and doctor, the earliest first", () => {
  const { KIV } = fakeKivWithSlotList({ price: 1, currencySymbol: "€" });
  const slots = [
    createSlotOnDay(4, "70", { resourceName: "Dr. Bo" }),
    createSlotOnDay(3, "60", { resourceName: "Dr. Ann", resourceid: "8" }),
    createSlot("2026-03-03 08:00", { resourceName: "Dr. Ann", resourceid: "8", activityPrice: "50" }),
    createSlotOnDay(3, "90", { resourceName: "Dr. Bo" }),
  ];
  const groups = groupSlotsForComparison(KIV, slots);
  // Both slots of Dr. Ann on 3 March form one group with the time 08:00, although the slot at
  // 09:00 comes first in the input. Dr. Bo has two groups, because his slots are on different
  // days.
  expect(groups.map(({ subtitle, startDate, time, slotCount }) => [subtitle, startDate, time, slotCount])).toEqual([
    ["Dr. Ann", "03/03/2026", "08:00", 2],
    ["Dr. Bo", "03/03/2026", "09:00", 1],
    ["Dr. Bo", "04/03/2026", "09:00", 1],
  ]);
});
