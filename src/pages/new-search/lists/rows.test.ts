/*
 * Checks answerList by building a criterion from small fixtures and comparing its rows as one
 * compact string. The first table feeds opened() into rows() to see what is listed before anything
 * is typed. The second types a text and also looks at what the first answer would select. Both go
 * through listFor, which groups the insurances before the list is built.
 */
import { expect, test } from "vitest";
import { groupInsurancesByTags } from "../criteria/insurance-groups.ts";
import { noSelectionItem, subdataNoSelectionItem } from "../criteria/items.ts";
import type { SearchSettings } from "../criteria/settings.ts";
import type { Criterion, CriterionName, Item } from "../criteria/types.ts";
import { build, itemOf, settingsFor } from "../testing.ts";
import { answerList, type Row } from "./rows.ts";

const named = (title: string, subData?: Item[], more: Partial<Item> = {}): Item => ({
  ...itemOf(title.toLowerCase()),
  title,
  ...(subData && { subData }),
  ...more,
});

const services = [named("Heart", [named("Visit"), named("ECG")]), named("Eyes", [named("Lenses")])];
/**
 * Both provinces share this entry, so its id alone does not tell which province was chosen. It
 * also counts as a child: Verona has two and Padova three, so choosesOnlyChild turns only Verona
 * into an answer.
 */
const all = subdataNoSelectionItem("All");
const places = [
  noSelectionItem("Any"),
  named("Verona", [all, named("Centro")]),
  named("Padova", [all, named("Nord"), named("Sud")]),
];
/**
 * Alfa Two has two tags and is therefore expected under two headings.
 */
const insurances = [
  noSelectionItem("Any"),
  named("Alfa One", undefined, { tags: ["Alfa::Gold"] }),
  named("Alfa Two", undefined, { tags: ["Alfa::Silver", "Alfa"] }),
  named("Beta", undefined, { tags: ["Beta"] }),
];

/**
 * The cast relies on build returning a criterion called name, which is why the location name is
 * switched for provinces_areas. The answer is spread last so that its selected replaces the one
 * from build.
 */
function listFor(name: CriterionName, data: Item[], changes: Partial<SearchSettings>, answer: Partial<Criterion> = {}) {
  const settings = settingsFor(changes);
  const locationName = name === "provinces_areas" ? name : "areas";
  const found = build({ locationName }).criteria.find((one) => one.name === name) as Criterion;
  const specialData = groupInsurancesByTags(name, data, settings);
  return answerList({ ...found, data, specialData, ...answer }, settings);
}

const marks = { title: "#", group: ">", answer: "" };
/**
 * With Heart open and ECG selected, this gives "Visit ECG*"; closed groups read ">Heart >Eyes".
 */
const text = (rows: Row[]) => rows.map((row) => marks[row.kind] + row.title + (row.isChosen ? "*" : "")).join(" ");
/**
 * The casts hide a title that matches nothing, so child must be spelled as in the fixture.
 */
const pair = (group: Item | undefined, child: string) => {
  const subItem = group?.subData?.find(({ title }) => title === child);
  return { selected: { item: group as Item, subItem: subItem as Item } };
};

test.each<[string, CriterionName, Item[], Partial<SearchSettings>, Partial<Criterion>, string]>([
  ["groups to open", "activities", services, {}, {}, ">Heart >Eyes"],
  ["the group with the answer", "activities", services, {}, pair(services[0], "ECG"), "Visit ECG*"],
  ["the only group", "activities", services.slice(0, 1), {}, {}, "Visit ECG"],
  ["all groups at once", "activities", services, { groupsServices: true }, {}, "#Heart Visit ECG #Eyes Lenses"],
  [
    "a group with one entry as that entry",
    "activities",
    services,
    { choosesOnlyChild: true },
    pair(services[1], "Lenses"),
    ">Heart Eyes: Lenses*",
  ],
  [
    "provinces with one place as that place",
    "provinces_areas",
    places,
    { choosesOnlyChild: true },
    {},
    "Any Verona >Padova",
  ],
  [
    "provinces as a whole",
    "provinces_areas",
    places,
    { choosesWholeGroup: true },
    pair(places[2], "All"),
    "Any Verona Padova: All*",
  ],
  [
    "insurances by group",
    "insurances",
    insurances,
    { insurancesGroupedByTags: 1 },
    {},
    "Any #Alfa::Gold Alfa One #Alfa::Silver Alfa Two #Alfa Alfa Two #Beta Beta",
  ],
  ["insurances by plan", "insurances", insurances, { insurancesGroupedByTags: 2 }, {}, "Any >Alfa >Beta"],
  [
    "the plan of the answer",
    "insurances",
    insurances,
    { insurancesGroupedByTags: 2 },
    { selected: { ...(insurances[1] as Item), insurance_tags: "Alfa::Gold" } },
    "Alfa One*",
  ],
  // An insurance that is in no plan is found again by its group alone.
  [
    "the other plans",
    "insurances",
    insurances,
    { insurancesGroupedByTags: 2 },
    { selected: { ...(insurances[2] as Item), insurance_tags: "Alfa" } },
    "Alfa Two*",
  ],
])("opens with %s", (_, name, data, changes, answer, rows) => {
  const one = listFor(name, data, changes, answer);
  // For ECG, opened() returns Heart, so only its children are listed. For Lenses with
  // choosesOnlyChild it returns nothing, because Eyes stands for its single entry and stays on the
  // top level.
  expect(text(one.rows("", one.opened()))).toBe(rows);
});

test.each<[string, CriterionName, Item[], number, string, string]>([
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
])("finds %j", (typed, name, data, insurancesGroupedByTags, rows, chosen) => {
  const one = listFor(name, data, { insurancesGroupedByTags });
  // No open groups are needed, because typed text makes rows() search the whole tree.
  const found = one.rows(typed);
  expect(text(found)).toBe(rows);
  const selection = found.find(({ kind }) => kind === "answer")?.selection;
  // A pair is cut down to its two ids, while an insurance is serialised whole, including the tag
  // it was found under.
  const ids =
    selection && "subItem" in selection ? { item: selection.item.id, subItem: selection.subItem.id } : selection;
  expect(JSON.stringify(ids)).toContain(chosen);
});
