/*
 * Checks how tagged insurances become groups, with and without plans, and when no grouping takes
 * place. Results are reduced to nested arrays of a title and its children, so order and depth can
 * be compared at once. Translated titles are expected as their phrase keys.
 */
import { expect, it } from "vitest";
import { createItem, createSettings } from "../testing.ts";
import { noSelectionItem } from "./criterion-items.ts";
import type { CriterionItem } from "./criterion-types.ts";
import { getPlanTag, groupInsurancesByTags } from "./insurance-groups.ts";

const createInsurance = (id: string, ...tags: string[]): CriterionItem => ({ ...createItem(id), title: id, tags });
/**
 * An item with an empty `subData` is shown as a bare title, just like one that has none.
 */
const getTitleTree = (items: CriterionItem[] | null): unknown =>
  items?.map(({ title, subData }) => (subData?.length ? [title, getTitleTree(subData)] : title));

it("lists an insurance in the group of each of its tags", () => {
  const items = [
    createInsurance("A", "10", "North side park"),
    createInsurance("B"),
    createInsurance("C", "2"),
    noSelectionItem("Any"),
  ];
  // Grouping 2 still gives plain tag groups here, because no tag contains "::".
  const groups = groupInsurancesByTags(
    "insurances",
    items,
    createSettings({ insurancesGroupedByTags: 2, lastInsurance: "C" }),
  );
  expect(getTitleTree(groups)).toEqual([
    "KIV Last Insurance Used C",
    "Any",
    ["2", ["C"]],
    ["10", ["A"]],
    ["North side park", ["A"]],
    ["Untagged Insurances Group", ["B"]],
  ]);
  // Only the first blank of the title is replaced in the id.
  expect(groups?.[4]).toMatchObject({ id: "North_side park", subData: [{ insurance_tags: "North side park" }] });
  // The first item suggests the patient's last insurance, and has the same id and record as C in its group.
  expect(groups?.[0]).toMatchObject({ insurance_id: "C", raw: items[2]?.raw });
});

it("lists groups with their plans and insurances", () => {
  // "i2" has two tags and appears under both plans of "Alfa". "Zeta" has no named plan, so its
  // insurances stand directly below it.
  const items = [
    createInsurance("i3", "Zeta"),
    createInsurance("i1", "Alfa::Silver"),
    createInsurance("i2", "Alfa::Gold::Plus", "Alfa"),
    createInsurance("Beta"),
  ];
  const groups = groupInsurancesByTags("insurances", items, createSettings({ insurancesGroupedByTags: 2 }));
  const otherPlans = "Kiv Triple Level Other Plans";
  expect(getTitleTree(groups)).toEqual([
    [
      "Alfa",
      [
        ["Gold::Plus", ["i2"]],
        ["Silver", ["i1"]],
        [otherPlans, ["i2"]],
      ],
    ],
    "Beta",
    ["Zeta", ["i3"]],
  ]);
  // Group and plan titles lead back to the original tags.
  expect([getPlanTag("Alfa", "Gold::Plus"), getPlanTag("Alfa", otherPlans), getPlanTag("Zeta")]).toEqual([
    "Alfa::Gold::Plus",
    "Alfa",
    "Zeta",
  ]);
});

it("does not group insurances if the URL contains a group", () => {
  // Grouping is on and the insurance has a tag, so only the tag in the URL can cause the null.
  const settings = createSettings({ insurancesGroupedByTags: 1, hasTagsInUrl: true });
  expect(groupInsurancesByTags("insurances", [createInsurance("A", "x")], settings)).toBeNull();
});
