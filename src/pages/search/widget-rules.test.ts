import { expect, test } from "vitest";
import {
  createWidgetRules,
  getIgnoredFilters,
  isWidgetActive,
  type SearchWidgetSettings,
  WIDGET_NAMES,
  type WidgetName,
  type WidgetRules,
  type WidgetStates,
} from "./widget-rules.ts";

const createSettings = (changes: Partial<SearchWidgetSettings> = {}): SearchWidgetSettings => ({
  entity: "activity",
  insurances: "optional",
  province: false,
  areas: "optional",
  hasNearbySearch: false,
  resources: "optional",
  dates: true,
  times: true,
  ...changes,
});

const getActiveWidgets = (allRules: WidgetRules[], states: WidgetStates) =>
  allRules.filter((rules) => isWidgetActive(allRules, rules, states)).map(({ name }) => name);

/**
 * Creates the states of the widgets from marks: `+` selected by the user, `~` selected by the app, `=` set by the URL.
 */
function createWidgetStates(allRules: WidgetRules[], marks: string): WidgetStates {
  const marksByWidget = new Map(marks.split(" ").map((mark) => [mark.slice(1), mark[0]]));
  return Object.fromEntries(
    allRules.map(({ name }) => [
      name,
      {
        hasValue: marksByWidget.has(name),
        isPrefilled: marksByWidget.get(name) === "~",
        isForced: marksByWidget.get(name) === "=",
      },
    ]),
  );
}

test.each<[string, Partial<SearchWidgetSettings>, string, string]>([
  ["by service", {}, "", "Insurance TypologyActivity"],
  ["by service", {}, "+TypologyActivity", "Insurance TypologyActivity Area Resource Date Time"],
  ["with an insurance first", { insurances: "compulsory" }, "", "Insurance"],
  [
    "with an insurance first, after a link with a service",
    { insurances: "compulsory" },
    "+TypologyActivity",
    "Insurance",
  ],
  ["by province", { province: true }, "", "Insurance Province"],
  ["by province", { province: true }, "+Province", "Insurance Province TypologyActivity"],
  [
    "by province, without locations",
    { province: true, areas: "off" },
    "+Province",
    "Insurance Province TypologyActivity",
  ],
  ["by location", { entity: "area" }, "", "Insurance Area"],
  ["by location in a province", { entity: "area", province: true }, "+Province", "Insurance Province Area"],
  ["by doctor", { entity: "resource", province: true }, "", "Insurance Resource"],
  ["by doctor", { entity: "resource" }, "+Resource", "Insurance Resource TypologyActivity"],
  [
    "with a compulsory doctor",
    { resources: "compulsory" },
    "+TypologyActivity",
    "Insurance TypologyActivity Area Resource Date",
  ],
])("a search %s, with the settings %j and the selections %j, shows %s", (_, settings, marks, expected) => {
  const allRules = createWidgetRules(createSettings(settings));
  expect(getActiveWidgets(allRules, createWidgetStates(allRules, marks)).join(" ")).toBe(expected);
});

const modes = ["off", "optional", "compulsory"] as const;
const booleans = [true, false];
const allSettings = (["activity", "area", "resource"] as const).flatMap((entity) =>
  modes.flatMap((insurances) =>
    modes.flatMap((areas) =>
      modes.flatMap((resources) =>
        booleans.flatMap((province) =>
          booleans.map((hasNearbySearch) =>
            createSettings({ entity, insurances, areas, resources, province, hasNearbySearch }),
          ),
        ),
      ),
    ),
  ),
);

test("with any settings, no selection hides an earlier widget, and the user can always reach the service", () => {
  for (const settings of allSettings) {
    const allRules = createWidgetRules(settings);
    // Tests a service that hides all other widgets, and one that hides none.
    for (const hiddenWidgets of [WIDGET_NAMES, []]) {
      const states: WidgetStates = createWidgetStates(allRules, "");
      const activeNames: WidgetName[] = [];
      for (const { name } of allRules) {
        if (!getActiveWidgets(allRules, states).includes(name)) continue;
        states[name] = { hasValue: true, hiddenWidgets: name === "TypologyActivity" ? hiddenWidgets : [] };
        activeNames.push(name);
        expect(getActiveWidgets(allRules, states), JSON.stringify(settings)).toEqual(
          expect.arrayContaining(activeNames),
        );
      }
      expect(activeNames, JSON.stringify(settings)).toContain("TypologyActivity");
      if (hiddenWidgets.length === 0) expect(activeNames).toEqual(allRules.map(({ name }) => name));
    }
  }
});

test.each<[string, Partial<SearchWidgetSettings>, WidgetName, string, string]>([
  ["later selections", {}, "TypologyActivity", "+TypologyActivity +Resource", "TypologyActivity Area Resource"],
  ["no later value of a link while it has no value itself", {}, "TypologyActivity", "+Resource", "TypologyActivity"],
  ["no selection of a mutual filter", {}, "Area", "+TypologyActivity +Resource", "Area"],
  ["a mutual filter that the app has selected", {}, "Area", "+TypologyActivity ~Resource", "Area Resource"],
  ["no value that the URL sets", {}, "TypologyActivity", "+TypologyActivity =Area", "TypologyActivity Resource"],
  ["the service", { entity: "resource" }, "Resource", "+Resource +TypologyActivity", "Resource TypologyActivity Area"],
  ["the values of all widgets", {}, "Insurance", "+TypologyActivity", "Insurance TypologyActivity Area Resource"],
  ["the service", { province: true }, "Province", "+Province", "Province TypologyActivity Area Resource"],
  ["no earlier selections", { province: true }, "Area", "+Province +TypologyActivity +Area", "Area"],
])("a list ignores %s (settings %j, list %s, selections %j)", (_, settings, name, marks, expected) => {
  const allRules = createWidgetRules(createSettings({ times: false, ...settings }));
  const rules = allRules.find((otherRules) => otherRules.name === name) as WidgetRules;
  expect(getIgnoredFilters(allRules, rules, createWidgetStates(allRules, marks)).join(" ")).toBe(expected);
});
