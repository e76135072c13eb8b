/*
 * Checks which services and locations may join a cart, using criteria built by the shared test
 * helpers with their list and cart replaced. Results are reduced to strings of ids, so that a
 * comparison covers both the groups and their order.
 */
import { expect, it } from "vitest";
import { addressItem, localizationItem, noSelectionItem } from "../criteria/criterion-items.ts";
import type { Criterion, CriterionItem } from "../criteria/criterion-types.ts";
import { buildCriteria, createItem } from "../testing.ts";
import { canAddAnotherService, getAddableAreas, getAddableServicesByGroup } from "./addable-items.ts";

/**
 * Spreads the changes over a copy, so a test states just the fields that matter to it. An unknown
 * name throws at once instead of failing later on undefined.
 */
const createCriterion = (name: string, changes: Partial<Criterion>): Criterion => {
  const criterion = buildCriteria().criteria.find((item) => item.name === name);
  if (!criterion) throw new Error(`No ${name}`);
  return { ...criterion, ...changes };
};
const createService = (id: string, changes: Partial<CriterionItem> = {}): CriterionItem => ({
  ...createItem(id),
  isHiddenArea: 0,
  ...changes,
});
/**
 * Writes a group and its children as one string: group 10 with services 1 and 6 becomes "10,1,6",
 * and an item without children gives its id alone.
 */
const getIds = (items: CriterionItem[]) =>
  items.map(({ id, subData = [] }) => [id, ...subData.map((item) => item.id)].join());

it("offers only services that can be booked on site together with others", () => {
  // Each entry breaks one condition of canCombineService, so a lost condition shows up as a wrong
  // result for its entry.
  const uncombinableServices = [
    createService("2", { bundle_setid: 5 }),
    createService("3", { isHiddenArea: 1 }),
    createService("4", { bookability: 0 }),
    createService("5", { bookability: 3 }),
  ];
  // Service 6 has the text "0" as isHiddenArea, which must count as empty just like the number 0.
  const data = [
    noSelectionItem("Select"),
    {
      ...createItem("10"),
      subData: [createService("1"), ...uncombinableServices, createService("6", { isHiddenArea: "0" })],
    },
    { ...createItem("20"), subData: [createService("7")] },
  ];
  const criterion = createCriterion("activities", { data });
  // With 7 in the cart, group 20 has nothing left and is dropped together with its heading.
  expect(getIds(getAddableServicesByGroup(criterion, [{ activityid: "7" }]))).toEqual(["10,1,6"]);
  expect(
    getAddableServicesByGroup(
      criterion,
      ["1", "6", "7"].map((activityid) => ({ activityid })),
    ),
  ).toEqual([]);
  expect(uncombinableServices.map((item) => canAddAnotherService(criterion, item))).toEqual([
    false,
    false,
    false,
    false,
  ]);
  // Service 1 can start a cart because 6 and 7 remain for it.
  expect(canAddAnotherService(criterion, createService("1"))).toBe(true);
});

const areas = ["1", "2", "3", "4"].map((id) => createItem(id));
it.each<[string, CriterionItem[], string[]]>([
  ["the other locations", areas.slice(0, 1), ["2", "3", "4"]],
  ["no location if three are selected", areas.slice(0, 3), []],
  ["no location if the user searches near a position", [localizationItem("KIV Near Me")], []],
  ["no location if the user searches near an address", [addressItem("KIV Select Address")], []],
])("offers %s", (_, cart, expected) => {
  // The list also holds a position and the empty choice, and neither may be offered in any of the
  // cases.
  const data = [localizationItem("KIV Near Me"), noSelectionItem("Select"), ...areas];
  expect(getIds(getAddableAreas(createCriterion("areas", { data, cart })))).toEqual(expected);
});
