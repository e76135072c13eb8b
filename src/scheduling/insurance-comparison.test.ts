import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { compareInsurances, groupSlotsForComparison, type SuggestedInsurance } from "./insurance-comparison.ts";
import type { Availability } from "./slot.ts";
import { loadAvailabilitiesSearch } from "./store/index.ts";
import { searchActions } from "./store/list-fields.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "./testing.ts";

beforeAll(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 1, 9) }));
afterAll(() => void vi.useRealTimers());

/** Compares the slots of the searched insurance with those of another insurance. */
function compare(
  ownSlots: Availability[],
  otherSlots: Availability[],
  { facts: otherInsurance = {}, ...settings }: Record<string, unknown> & { facts?: SuggestedInsurance } = {},
) {
  const { KIV } = fakeKivWithSlotList({ price: 1, ...settings });
  loadAvailabilitiesSearch(KIV, { activityid: "12", init_start_date: "02/03/2026" }, false);
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  const search = (slots: Availability[], beside = {}) => ({
    rawResponse: [createSlotResponse(slots, beside)],
    firstStartDate: slots[0]?.start_date ?? null,
  });
  store.dispatch(searchActions.main.change(search(ownSlots, { additional_data: otherInsurance })));
  store.dispatch(searchActions.compared.change(search(otherSlots)));
  return compareInsurances(KIV, store.getState());
}

const slot = (day: number, activityPrice?: string, fields: Partial<Availability> = {}) =>
  createSlot(`2026-03-0${day} 09:00`, { activityPrice, insurance_isHiddenPrice: "0", ...fields });

test.each([
  ["sooner and cheaper", [slot(6, "80")], [slot(3, "50"), slot(4, "70")], {}, [4, 1, 50, true, false]],
  ["the other insurance has no price", [slot(6, "80")], [slot(3)], {}, [4, 1, -1, true, false]],
  ["the searched insurance has no price", [slot(6)], [slot(3, "50")], {}, [4, 1, 50, false, false]],
  ["the searched insurance has no slots", [], [slot(3, "50")], {}, [0, 1, 50, false, false]],
  ["the clinic hides prices", [slot(6, "80")], [slot(3, "50")], { price: "0" }, [4, 1, 50, true, true]],
  [
    "the insurance hides its prices",
    [slot(6, "80")],
    [slot(3, "50", { insurance_isHiddenPrice: "1" })],
    {},
    [4, 1, 50, true, true],
  ],
] as const)("compares waiting days and price of another insurance: %s", (_, own, other, settings, expected) => {
  const comparison = compare([...own], [...other], settings);
  expect([
    comparison.currentAvailabilityInDays,
    comparison.comparedAvailabilityInDays,
    comparison.lowestPriceCompared,
    comparison.comparedPriceConvinient,
    comparison.hiddenPriceCompared,
  ]).toEqual(expected);
});

test.each([
  ["can be chosen by default", {}, {}, true],
  [
    "cannot be chosen if the search response says so",
    { insurance_comparison_insurance_title: "Self", insurance_comparison_isHiddenResource: "1" },
    {},
    false,
  ],
  ["cannot be chosen if the slot says so", {}, { insurance_isHiddenResource: "1" }, false],
] as const)("with another insurance, the doctor %s", (_, facts, fields, expected) => {
  expect(compare([slot(6)], [slot(3, "50", fields)], { facts }).resourceSelectable).toBe(expected);
});

test("groups slots by day and doctor, the earliest first", () => {
  const { KIV } = fakeKivWithSlotList({ price: 1, currencySymbol: "€" });
  const slots = [
    slot(4, "70", { resourceName: "Dr. Bo" }),
    slot(3, "60", { resourceName: "Dr. Ann", resourceid: "8" }),
    createSlot("2026-03-03 08:00", { resourceName: "Dr. Ann", resourceid: "8", activityPrice: "50" }),
    slot(3, "90", { resourceName: "Dr. Bo" }),
  ];
  const groups = groupSlotsForComparison(KIV, slots);
  expect(groups.map(({ subtitle, startDate, time, slotCount }) => [subtitle, startDate, time, slotCount])).toEqual([
    ["Dr. Ann", "03/03/2026", "08:00", 2],
    ["Dr. Bo", "03/03/2026", "09:00", 1],
    ["Dr. Bo", "04/03/2026", "09:00", 1],
  ]);
});
