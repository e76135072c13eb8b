/*
 * Covers the rules for adding services and places to a cart: what is excluded by its own fields,
 * what is excluded because it is already taken, and when nothing may be added at all. The helpers
 * build a criterion with a given list and cart, and flatten the result into ids for comparison.
 */
import { expect, it } from "vitest";
import { addressItem, localizationItem, noSelectionItem } from "../criteria/items.ts";
import type { Criterion, Item } from "../criteria/types.ts";
import { build, itemOf } from "../testing.ts";
import { areasToAdd, canAddService, servicesToAdd } from "./addable.ts";

const named = (name: string, changes: Partial<Criterion>): Criterion => {
  const criterion = build().criteria.find((one) => one.name === name);
  if (!criterion) throw new Error(`No ${name}`);
  return { ...criterion, ...changes };
};
/**
 * The later spread wins, so a test can override isHiddenArea, which is otherwise 0.
 */
const service = (id: string, more: Partial<Item> = {}): Item => ({ ...itemOf(id), isHiddenArea: 0, ...more });
const ids = (items: Item[]) => items.map(({ id, subData = [] }) => [id, ...subData.map((one) => one.id)].join());

it("offers services that can be booked on site together with others", () => {
  const odd = [
    service("2", { bundle_setid: 5 }),
    service("3", { isHiddenArea: 1 }),
    service("4", { bookability: 0 }),
    service("5", { bookability: 3 }),
  ];
  const data = [
    noSelectionItem("Select"),
    { ...itemOf("10"), subData: [service("1"), ...odd, service("6", { isHiddenArea: "0" })] },
    { ...itemOf("20"), subData: [service("7")] },
  ];
  const criterion = named("activities", { data });
  expect(ids(servicesToAdd(criterion, [{ activityid: "7" }]))).toEqual(["10,1,6"]);
  // Once 1, 6 and 7 are taken, only the four uncombinable services remain. Both groups end up
  // empty and are left out, which gives an empty array.
  expect(
    servicesToAdd(
      criterion,
      ["1", "6", "7"].map((activityid) => ({ activityid })),
    ),
  ).toEqual([]);
  // An uncombinable service cannot start a cart, although 1, 6 and 7 would still be free to add.
  expect(odd.map((item) => canAddService(criterion, item))).toEqual([false, false, false, false]);
  expect(canAddService(criterion, service("1"))).toBe(true);
});

const areas = ["1", "2", "3", "4"].map((id) => itemOf(id));
// One chosen place leaves three to offer. Three chosen places reach the maximum, so the fourth is
// withheld, and a position or an address blocks additions by itself.
it.each<[string, Item[], string[]]>([
  ["the others", areas.slice(0, 1), ["2", "3", "4"]],
  ["none beside three places", areas.slice(0, 3), []],
  ["none beside a position", [localizationItem("KIV Near Me")], []],
  ["none beside an address", [addressItem("KIV Select Address")], []],
])("offers %s", (_, cart, expected) => {
  const data = [localizationItem("KIV Near Me"), noSelectionItem("Select"), ...areas];
  expect(ids(areasToAdd(named("areas", { data, cart })))).toEqual(expected);
});
