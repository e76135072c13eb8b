/*
 * Checks the text filters for lists with one, two and three levels. Small lists are filtered, and
 * the result is mostly compared as one line of text that shows titles and nesting. The cases fix
 * how words, accents, synonyms and group titles take part in a match, and that filtering leaves
 * the source items unchanged.
 */
import { expect, it, test } from "vitest";
import type { CriterionItem } from "./criterion-types.ts";
import { filterOneLevelItems, filterThreeLevelItems, filterTwoLevelItems } from "./filter-items.ts";

const createItem = (title: string, fields: Partial<CriterionItem> = {}): CriterionItem => ({
  id: title,
  title,
  ...fields,
});
/**
 * Calls itself for nested items. A group left without items would print as "Any []", so it cannot
 * go unnoticed.
 */
const formatTitles = (items: CriterionItem[]): string =>
  items.map(({ title, subData }) => (subData ? `${title} [${formatTitles(subData)}]` : title)).join(", ");

const items = ["Pediatric cardiology", "Cardiología", "Visit (first)", "C++ therapy"].map((title) => createItem(title));

// Words match in any order and inside longer words, accents count on neither side, and "(" and "+"
// are plain characters. Blank text keeps the whole list.
test.each([
  ["cardio ped", "Pediatric cardiology"],
  ["cárdio", "Pediatric cardiology, Cardiología"],
  ["(", "Visit (first)"],
  ["+", "C++ therapy"],
  ["  ", "Pediatric cardiology, Cardiología, Visit (first), C++ therapy"],
  [" cardiologia  ", "Cardiología"],
])("the filter %j finds the items %j of a list", (text, expectedTitles) => {
  expect(formatTitles(filterOneLevelItems(items, text))).toBe(expectedTitles);
});

it("finds no item of a list if no title matches", () => {
  expect(filterOneLevelItems(items, "surgery")).toEqual([]);
});

it("finds a service by its synonym and returns the synonym", () => {
  const service = createItem("Electrocardiogram", { synonyms: ["ECG", "Heart tracing", "Tracé"] });
  expect(filterOneLevelItems([service], "tracE")).toMatchObject([
    { synonymsFiltered: ["Tracé"], filteredValue: "tracE" },
  ]);
  // The space at the end is ignored.
  expect(filterOneLevelItems([service], "ECG ")[0]?.synonymsFiltered).toEqual(["ECG"]);
  expect(filterOneLevelItems([service], "heart tracing")[0]?.synonymsFiltered).toEqual(["Heart tracing"]);
  // The whole text must be part of a synonym. In titles, each word is searched separately.
  expect(filterOneLevelItems([service], "tracing heart")).toEqual([]);
  expect(filterOneLevelItems([service], " ")[0]?.synonymsFiltered).toBeUndefined();
  // The matches are put on a copy, so an old match cannot stay on the source item.
  expect(service).not.toHaveProperty("synonymsFiltered");
});

const groups = [
  createItem("Any", { subData: [] }),
  createItem("Cardiology", {
    subData: [createItem("First visit"), createItem("Check of the heart", { synonyms: ["ECG", "Tracé"] })],
  }),
  createItem("Eyes and sight", { subData: [createItem("First visit"), createItem("Lenses")] }),
];

// The words may be spread over the group's title, the item's title and its synonyms. If the
// group's title alone matches, all its items stay. "Any" has no items and is dropped even for
// blank text.
test.each([
  ["cardiology", "Cardiology [First visit, Check of the heart]"],
  ["visit first", "Cardiology [First visit], Eyes and sight [First visit]"],
  ["Cardiology: First visit", "Cardiology [First visit]"],
  ["trace cardio", "Cardiology [Check of the heart]"],
  ["heart ecg", "Cardiology [Check of the heart]"],
  ["visit sight", "Eyes and sight [First visit]"],
  [" ", "Cardiology [First visit, Check of the heart], Eyes and sight [First visit, Lenses]"],
])("the filter %j finds the groups and items %j", (text, expectedTitles) => {
  expect(formatTitles(filterTwoLevelItems(groups, text))).toBe(expectedTitles);
});

// "visit" and "ecg" both occur in Cardiology, but in different items, so they do not count
// together.
test.each(["visit ecg", ": "])("the filter %j finds no group", (text) => {
  expect(filterTwoLevelItems(groups, text)).toEqual([]);
});

it("returns the synonym if a service is found only together with its group's title", () => {
  const [group] = filterTwoLevelItems(groups, "cardiology tracé");
  // Only the word that the synonym contains is returned, without its accent.
  expect(group?.subData).toMatchObject([{ synonymsFiltered: ["Tracé"], filteredValue: "trace" }]);
});

/**
 * In this data only plans have an `insurance_id`, which sets them apart from groups.
 */
const createInsurance = (title: string) => createItem(title, { insurance_id: title });
const insurances = [
  createItem("Any", { subData: [] }),
  createInsurance("Alone"),
  createItem("Générale", {
    subData: [
      createItem("Gold", { subData: [createInsurance("Gold family"), createInsurance("Gold one")] }),
      createItem("Other", { subData: [createInsurance("Basic")] }),
    ],
  }),
  createItem("Mutua", { subData: [createInsurance("Mutua one"), createInsurance("Mutua family")] }),
];

// Three levels become two: the upper titles are joined, as in "Generale: Gold", and lose their
// accents. "Mutua" has only two levels and keeps its own title.
test.each([
  ["generale", "Generale: Gold [Gold family, Gold one], Generale: Other [Basic]"],
  ["gold", "Generale: Gold [Gold family, Gold one]"],
  ["family", "Generale: Gold [Gold family], Mutua [Mutua family]"],
  ["alone", "Alone"],
])("the filter %j finds the insurance plans %j", (text, expectedTitles) => {
  expect(formatTitles(filterThreeLevelItems(insurances, text))).toBe(expectedTitles);
});
