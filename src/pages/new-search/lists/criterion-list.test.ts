/*
 * Checks which rows the list of a criterion shows, both when it has just been opened and while a
 * filter is typed. createList builds the model from a real criterion, test data and changed
 * settings, and formatRows turns its rows into one short string. An expected value therefore
 * covers order, kind, title and selection of the rows at once.
 */
import { expect, test } from "vitest";
import { noSelectionItem, subdataNoSelectionItem } from "../criteria/criterion-items.ts";
import type { Criterion, CriterionItem, CriterionName } from "../criteria/criterion-types.ts";
import { groupInsurancesByTags } from "../criteria/insurance-groups.ts";
import type { SearchSettings } from "../criteria/search-settings.ts";
import { buildCriteria, createItem, createSettings } from "../testing.ts";
import { createCriterionListModel, type ListRow } from "./criterion-list.ts";

/**
 * The id is the title in lower case, which the expected ids of the filter test rely on. subData is
 * left out when not given, so that a plain item has no such key.
 */
const createNamedItem = (
  title: string,
  subData?: CriterionItem[],
  fields: Partial<CriterionItem> = {},
): CriterionItem => ({
  ...createItem(title.toLowerCase()),
  title,
  ...(subData && { subData }),
  ...fields,
});

/**
 * Heart has two items and Eyes only one, so the same data covers normal groups and groups with an
 * only child.
 */
const services = [
  createNamedItem("Heart", [createNamedItem("Visit"), createNamedItem("ECG")]),
  createNamedItem("Eyes", [createNamedItem("Lenses")]),
];
const wholeProvince = subdataNoSelectionItem("All");
/**
 * The entry for the whole province does not count as a location: Verona has one real location and
 * can be selected at once, while Padova has two and stays a group.
 */
const provinces = [
  noSelectionItem("Any"),
  createNamedItem("Verona", [wholeProvince, createNamedItem("Centro")]),
  createNamedItem("Padova", [wholeProvince, createNamedItem("Nord"), createNamedItem("Sud")]),
];
/**
 * Alfa Two has two tags and appears under both when insurances are grouped by tag. Its second tag
 * names only the group, without a plan after the "::".
 */
const insurances = [
  noSelectionItem("Any"),
  createNamedItem("Alfa One", undefined, { tags: ["Alfa::Gold"] }),
  createNamedItem("Alfa Two", undefined, { tags: ["Alfa::Silver", "Alfa"] }),
  createNamedItem("Beta", undefined, { tags: ["Beta"] }),
];

function createList(
  name: CriterionName,
  data: CriterionItem[],
  changedSettings: Partial<SearchSettings>,
  selection: Partial<Criterion> = {},
) {
  const settings = createSettings(changedSettings);
  // The criteria contain the location criterion that is asked for here, so provinces_areas has to
  // be requested by name. Other lists do with the default.
  const locationName = name === "provinces_areas" ? name : "areas";
  const criterion = buildCriteria({ locationCriterionName: locationName }).criteria.find(
    (item) => item.name === name,
  ) as Criterion;
  // The groups come from the real grouping function, so these cases also cover how it works
  // together with the list.
  const specialData = groupInsurancesByTags(name, data, settings);
  // The selection comes last so that it overrides the empty one of the new criterion.
  return createCriterionListModel({ ...criterion, data, specialData, ...selection }, settings);
}

/**
 * "#Heart Visit ECG*" reads as a title, an item and a selected item; ">" marks a closed group.
 */
const MARKS_BY_ROW_KIND = { title: "#", group: ">", answer: "" };
const formatRows = (rows: ListRow[]) =>
  rows.map((row) => MARKS_BY_ROW_KIND[row.kind] + row.title + (row.isSelected ? "*" : "")).join(" ");
/**
 * The child is found by its title within the group, so "All" selects the entry for the whole
 * province. The casts hide a misspelt title, which would give an undefined subItem.
 */
const createSelection = (group: CriterionItem | undefined, child: string) => {
  const subItem = group?.subData?.find(({ title }) => title === child);
  return { selected: { item: group as CriterionItem, subItem: subItem as CriterionItem } };
};

// With grouping 2 the part before "::" forms the group, so Gold and Silver both end up in >Alfa. A
// selected insurance opens only its own plan: Alfa::Gold shows Alfa One and leaves out Alfa Two.
test.each<[string, CriterionName, CriterionItem[], Partial<SearchSettings>, Partial<Criterion>, string]>([
  ["closed groups", "activities", services, {}, {}, ">Heart >Eyes"],
  [
    "the items of the group that contains the selected item",
    "activities",
    services,
    {},
    createSelection(services[0], "ECG"),
    "Visit ECG*",
  ],
  ["the items of the only group", "activities", services.slice(0, 1), {}, {}, "Visit ECG"],
  [
    "the items of all groups if the clinic wants no closed groups",
    "activities",
    services,
    { groupsServices: true },
    {},
    "#Heart Visit ECG #Eyes Lenses",
  ],
  [
    "a group with only one item as an item that can be selected at once",
    "activities",
    services,
    { selectsOnlyChild: true },
    createSelection(services[1], "Lenses"),
    ">Heart Eyes: Lenses*",
  ],
  [
    "a province with only one location as an item that can be selected at once",
    "provinces_areas",
    provinces,
    { selectsOnlyChild: true },
    {},
    "Any Verona >Padova",
  ],
  [
    "provinces without their locations if the clinic offers no choice of location",
    "provinces_areas",
    provinces,
    { selectsWholeGroup: true },
    createSelection(provinces[2], "All"),
    "Any Verona Padova: All*",
  ],
  [
    "insurances below the titles of their groups",
    "insurances",
    insurances,
    { insurancesGroupedByTags: 1 },
    {},
    "Any #Alfa::Gold Alfa One #Alfa::Silver Alfa Two #Alfa Alfa Two #Beta Beta",
  ],
  ["closed groups of insurance plans", "insurances", insurances, { insurancesGroupedByTags: 2 }, {}, "Any >Alfa >Beta"],
  [
    "the insurances of the plan that contains the selected insurance",
    "insurances",
    insurances,
    { insurancesGroupedByTags: 2 },
    { selected: { ...(insurances[1] as CriterionItem), insurance_tags: "Alfa::Gold" } },
    "Alfa One*",
  ],
  // An insurance without a plan has only its group as a tag.
  [
    "the insurances without a plan if one of them is selected",
    "insurances",
    insurances,
    { insurancesGroupedByTags: 2 },
    { selected: { ...(insurances[2] as CriterionItem), insurance_tags: "Alfa" } },
    "Alfa Two*",
  ],
])("a list that has just been opened shows %s", (_, name, data, settings, selection, expectedRows) => {
  const list = createList(name, data, settings, selection);
  // The empty filter shows the list as it is on opening, and getInitialGroups tells getRows which
  // groups start open.
  expect(formatRows(list.getRows("", list.getInitialGroups()))).toBe(expectedRows);
});

// "two" matches a single insurance but gives two rows, one for each of its tags, and the row for
// the tag without a plan gets a title of its own.
test.each<[string, CriterionName, CriterionItem[], number, string, string]>([
  ["vis", "activities", services, 0, "#Heart Visit", '"item":"heart","subItem":"visit"'],
  [
    "two",
    "insurances",
    insurances,
    2,
    "#Alfa: Silver Alfa Two #Alfa: Kiv Triple Level Other Plans Alfa Two",
    '"Alfa::Silver"',
  ],
  ["beta", "insurances", insurances, 1, "#Beta Beta", '"Beta"'],
])(
  "the filter %j finds items, and shows them below the titles of their groups",
  (filterText, name, data, insurancesGroupedByTags, expectedRows, expectedId) => {
    const list = createList(name, data, { insurancesGroupedByTags });
    // No open groups are passed: a filter has to find items in closed groups too.
    const foundRows = list.getRows(filterText);
    expect(formatRows(foundRows)).toBe(expectedRows);
    // Only the first row that can be selected is checked, since titles carry no answer.
    const selection = foundRows.find(({ kind }) => kind === "answer")?.selection;
    // A pair is reduced to its two ids, in the order that the expected text has them. An insurance
    // is kept whole, so that its tag can be found in the text.
    const ids =
      selection && "subItem" in selection ? { item: selection.item.id, subItem: selection.subItem.id } : selection;
    expect(JSON.stringify(ids)).toContain(expectedId);
  },
);
