/*
 * Checks what gets selected without the user's help once a list has loaded: in flat lists, in the
 * list of locations and in lists with groups. Each table row pairs a previous selection and a
 * loaded list with the expected ids. The criterion comes from the real builder with just its
 * previous selection replaced, so the name-dependent branches run as they do in a search. The
 * items are shared between rows, which works because the functions under test return items or
 * copies and change nothing.
 */
import { expect, test } from "vitest";
import { buildCriteria, createItem, createSettings } from "../testing.ts";
import { findAreasToAutoSelect, findGroupedItemToAutoSelect, findItemToAutoSelect } from "./auto-selection.ts";
import { localizationItem, noSelectionItem, subdataNoSelectionItem } from "./criterion-items.ts";
import type { Criterion, CriterionItem, CriterionName, PreviousSelection } from "./criterion-types.ts";
import type { SearchSettings } from "./search-settings.ts";

/**
 * Passing null keeps the previous selection that the builder set; it does not clear it.
 */
const createCriterion = (name: CriterionName, prevSelection: PreviousSelection | null = null): Criterion => {
  const locationName = name === "provinces_areas" ? name : "areas";
  // A search has one location criterion, so the builder must be told which one to create. The cast
  // relies on the name being found, which would not hold for `regions_areas`.
  const criterion = buildCriteria({ locationCriterionName: locationName }).criteria.find(
    (item) => item.name === name,
  ) as Criterion;
  return { ...criterion, prevSelection: prevSelection ?? criterion.prevSelection };
};
const [anyItem, nearbyItem, wholeProvinceItem] = [
  noSelectionItem("Any"),
  localizationItem("Near"),
  subdataNoSelectionItem("All"),
];
const [firstItem, secondItem] = [createItem("1"), createItem("2")];

// The row for times matches the string "780" with the number 780, because both sides go through
// `toInteger`. Insurance "9" is not in its list, so the search falls through to the only real
// item, "1".
test.each<[string, CriterionName, PreviousSelection | null, CriterionItem[], string | undefined]>([
  ["the only insurance", "insurances", null, [anyItem, firstItem], "1"],
  ["nothing if there are two insurances", "insurances", null, [anyItem, firstItem, secondItem], undefined],
  ["the previous insurance", "insurances", { id: "2" }, [anyItem, firstItem, secondItem], "2"],
  ["the only insurance if the previous one is not available", "insurances", { id: "9" }, [anyItem, firstItem], "1"],
  [
    "the previous day, even if the list does not contain it",
    "dates",
    { start_date: "01/02/2027" },
    [firstItem],
    "01/02/2027",
  ],
  [
    "the previous time of day",
    "times",
    { minTime: "780" },
    [
      { ...firstItem, minTime: 420 },
      { ...secondItem, minTime: 780 },
    ],
    "2",
  ],
])("after a list has loaded, selects %s", (_, name, previousSelection, data, expectedId) => {
  expect(findItemToAutoSelect(createCriterion(name, previousSelection), data, null, createSettings())?.id).toBe(
    expectedId,
  );
});

// Previous ids 2 and 9 against a list with 1 and 2 leave just 2. A single previous position is
// returned as it was stored, without a lookup in the list.
test.each<[string, PreviousSelection | null, CriterionItem[], string]>([
  ["the only location", null, [nearbyItem, anyItem, firstItem], "1"],
  ["nothing if the list contains only the user's position", null, [nearbyItem], ""],
  [
    "the previous locations that are still available",
    { type: "CART", values: [{ id: "2" }, { id: "9" }] },
    [anyItem, firstItem, secondItem],
    "2",
  ],
  [
    "the user's position if it was selected before",
    { type: "SIMPLE", values: [nearbyItem] },
    [nearbyItem, firstItem],
    nearbyItem.id,
  ],
])("in the list of locations, selects %s", (_, previousSelection, data, expectedIds) => {
  expect(
    findAreasToAutoSelect(createCriterion("areas", previousSelection), data)
      .map(({ id }) => id)
      .join(),
  ).toBe(expectedIds);
});

/**
 * The entry for the whole province has to come first: the code under test splits off the first
 * child and counts the rest as locations.
 */
const createProvince = (id: string, ...areas: CriterionItem[]): CriterionItem => ({
  id,
  title: id,
  subData: [wholeProvinceItem, ...areas],
});

// With two provinces, `selectsWholeGroup` has no effect, because the number of groups is checked
// first. The previous pair "pd" and "2" is then found by looking for the child inside its own
// group.
test.each<[string, PreviousSelection | null, CriterionItem[], Partial<SearchSettings>, string | undefined]>([
  ["the only location of the only province", null, [nearbyItem, anyItem, createProvince("vr", firstItem)], {}, "vr 1"],
  ["nothing if there are two locations", null, [anyItem, createProvince("vr", firstItem, secondItem)], {}, undefined],
  [
    "a whole province if the clinic offers no choice of location",
    null,
    [anyItem, createProvince("vr", firstItem, secondItem)],
    { selectsWholeGroup: true },
    `vr ${wholeProvinceItem.id}`,
  ],
  [
    "nothing if there are two provinces",
    null,
    [createProvince("vr", firstItem), createProvince("pd", secondItem)],
    { selectsWholeGroup: true },
    undefined,
  ],
  [
    "the previous location",
    { item: { id: "pd" }, subItem: { id: "2" } },
    [createProvince("vr", firstItem), createProvince("pd", secondItem, firstItem)],
    {},
    "pd 2",
  ],
  [
    "the user's position if it was selected before",
    nearbyItem,
    [nearbyItem, createProvince("vr", firstItem)],
    {},
    nearbyItem.id,
  ],
])("in the list of provinces, selects %s", (_, previousSelection, data, settings, expectedIds) => {
  const selection = findGroupedItemToAutoSelect(
    createCriterion("provinces_areas", previousSelection),
    data,
    createSettings(settings),
  );
  // The result is either a group with its child or a plain item such as the position, and the
  // `subItem` key tells them apart.
  const id = selection && ("subItem" in selection ? `${selection.item.id} ${selection.subItem.id}` : selection.id);
  expect(id).toBe(expectedIds);
});
