import { expect, it } from "vitest";
import { itemOf, settingsFor } from "../testing.ts";
import { groupInsurancesByTags, planTag } from "./insurance-groups.ts";
import { noSelectionItem } from "./items.ts";
import type { Item } from "./types.ts";

const insurance = (id: string, ...tags: string[]): Item => ({ ...itemOf(id), title: id, tags });
const tree = (items: Item[] | null): unknown =>
  items?.map(({ title, subData }) => (subData?.length ? [title, tree(subData)] : title));

it("lists an insurance in the group of each of its tags", () => {
  const items = [insurance("A", "10", "North side park"), insurance("B"), insurance("C", "2"), noSelectionItem("Any")];
  const groups = groupInsurancesByTags(
    "insurances",
    items,
    settingsFor({ insurancesGroupedByTags: 2, lastInsurance: "C" }),
  );
  expect(tree(groups)).toEqual([
    "KIV Last Insurance Used C",
    "Any",
    ["2", ["C"]],
    ["10", ["A"]],
    ["North side park", ["A"]],
    ["Untagged Insurances Group", ["B"]],
  ]);
  expect(groups?.[4]).toMatchObject({ id: "North_side park", subData: [{ insurance_tags: "North side park" }] });
  // For every rule it is the insurance itself.
  expect(groups?.[0]).toMatchObject({ insurance_id: "C", raw: items[2]?.raw });
});

it("lists groups, their plans and insurances", () => {
  const items = [
    insurance("i3", "Zeta"),
    insurance("i1", "Alfa::Silver"),
    insurance("i2", "Alfa::Gold::Plus", "Alfa"),
    insurance("Beta"),
  ];
  const groups = groupInsurancesByTags("insurances", items, settingsFor({ insurancesGroupedByTags: 2 }));
  const other = "Kiv Triple Level Other Plans";
  expect(tree(groups)).toEqual([
    [
      "Alfa",
      [
        ["Gold::Plus", ["i2"]],
        ["Silver", ["i1"]],
        [other, ["i2"]],
      ],
    ],
    "Beta",
    ["Zeta", ["i3"]],
  ]);
  expect([planTag("Alfa", "Gold::Plus"), planTag("Alfa", other), planTag("Zeta")]).toEqual([
    "Alfa::Gold::Plus",
    "Alfa",
    "Zeta",
  ]);
});

it("leaves the insurances in one list where the address names a group", () => {
  const settings = settingsFor({ insurancesGroupedByTags: 1, hasTagsInAddress: true });
  expect(groupInsurancesByTags("insurances", [insurance("A", "x")], settings)).toBeNull();
});
