/*
 * Runs the one-, two- and three-level filters on small lists that the cases share. The tables
 * write a result as one line of text, with a group's entries in brackets after its title, so
 * matches, order and nesting are checked together. Separate cases check which synonym led to a
 * match.
 */
import { expect, it, test } from "vitest";
import { filterOneLevelItems, filterThreeLevelItems, filterTwoLevelItems } from "./filters.ts";
import type { Item } from "./types.ts";

const named = (title: string, more: Partial<Item> = {}): Item => ({ id: title, title, ...more });
/**
 * An empty `subData` still prints brackets, as in "Any []", so a group that wrongly stays without
 * entries shows up.
 */
const titles = (items: Item[]): string =>
  items.map(({ title, subData }) => (subData ? `${title} [${titles(subData)}]` : title)).join(", ");

const entries = ["Pediatric cardiology", "Cardiología", "Visit (first)", "C++ therapy"].map((title) => named(title));

// Words may stand in any order, and signs such as "(" are plain text. Two blanks trim to nothing,
// so the untrimmed text is split into empty words, which every title contains.
test.each([
  ["cardio ped", "Pediatric cardiology"],
  ["cárdio", "Pediatric cardiology, Cardiología"],
  ["(", "Visit (first)"],
  ["+", "C++ therapy"],
  ["  ", "Pediatric cardiology, Cardiología, Visit (first), C++ therapy"],
  ["surgery", ""],
  [" cardiologia  ", "Cardiología"],
])("finds in a list what %j means", (text, found) => {
  expect(titles(filterOneLevelItems(entries, text))).toBe(found);
});

it("keeps a service by another name and says by which", () => {
  const service = named("Electrocardiogram", { synonyms: ["ECG", "Heart tracing", "Tracé"] });
  // `filteredValue` loses accents but keeps the typed capitals; only the comparison uses lower
  // case.
  expect(filterOneLevelItems([service], "tracE")).toMatchObject([
    { synonymsFiltered: ["Tracé"], filteredValue: "tracE" },
  ]);
  expect(filterOneLevelItems([service], "ECG ")[0]?.synonymsFiltered).toEqual(["ECG"]);
  expect(filterOneLevelItems([service], "heart tracing")[0]?.synonymsFiltered).toEqual(["Heart tracing"]);
  // The other names are looked at as a whole, the title word by word.
  expect(filterOneLevelItems([service], "tracing heart")).toEqual([]);
  expect(filterOneLevelItems([service], " ")[0]?.synonymsFiltered).toBeUndefined();
  // The match is added to a copy, because the same item serves every search.
  expect(service).not.toHaveProperty("synonymsFiltered");
});

const groups = [
  named("Any", { subData: [] }),
  named("Cardiology", { subData: [named("First visit"), named("Check of the heart", { synonyms: ["ECG", "Tracé"] })] }),
  named("Eyes and sight", { subData: [named("First visit"), named("Lenses")] }),
];

// "Cardiology: First visit" fails in the first pass, since no title contains "cardiology:". The
// second pass splits at the colon and finds both parts. In "visit ecg", no synonym contains
// "visit", so nothing fits.
test.each([
  ["cardiology", "Cardiology [First visit, Check of the heart]"],
  ["visit first", "Cardiology [First visit], Eyes and sight [First visit]"],
  ["Cardiology: First visit", "Cardiology [First visit]"],
  ["trace cardio", "Cardiology [Check of the heart]"],
  ["heart ecg", "Cardiology [Check of the heart]"],
  ["visit sight", "Eyes and sight [First visit]"],
  ["visit ecg", ""],
  [": ", ""],
  [" ", "Cardiology [First visit, Check of the heart], Eyes and sight [First visit, Lenses]"],
])("finds in groups what %j means", (text, found) => {
  expect(titles(filterTwoLevelItems(groups, text))).toBe(found);
});

it("says by which other name a service is found that fits with its group only", () => {
  const [found] = filterTwoLevelItems(groups, "cardiology tracé");
  // Here the second pass found the item, and it reports the word in lower case without accents.
  expect(found?.subData).toMatchObject([{ synonymsFiltered: ["Tracé"], filteredValue: "trace" }]);
});

/**
 * The `insurance_id` marks an insurance; a child without one counts as a plan.
 */
const leaf = (title: string) => named(title, { insurance_id: title });
const insurances = [
  named("Any", { subData: [] }),
  leaf("Alone"),
  named("Générale", {
    subData: [
      named("Gold", { subData: [leaf("Gold family"), leaf("Gold one")] }),
      named("Other", { subData: [leaf("Basic")] }),
    ],
  }),
  named("Mutua", { subData: [leaf("Mutua one"), leaf("Mutua family")] }),
];

// "family" matches neither "Générale" nor "Gold", so the plan keeps only its fitting insurance.
// "Mutua" holds insurances directly and keeps its own title.
test.each([
  ["generale", "Generale: Gold [Gold family, Gold one], Generale: Other [Basic]"],
  ["gold", "Generale: Gold [Gold family, Gold one]"],
  ["family", "Generale: Gold [Gold family], Mutua [Mutua family]"],
  ["alone", "Alone"],
])("finds in groups with plans what %j means", (text, found) => {
  expect(titles(filterThreeLevelItems(insurances, text))).toBe(found);
});
