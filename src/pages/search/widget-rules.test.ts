/*
 * Builds widget rules from clinic settings and checks two things: which widgets the page shows for
 * given selections, and which filters a widget's list ignores. Selections are written as short
 * marks, which a helper turns into widget states, and results are compared as names joined in page
 * order. Two tables cover chosen cases, while a loop over combined settings checks that selecting
 * widgets one after another never hides an earlier one.
 */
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

/**
 * Describes a search by service in which nothing but the service is compulsory. The changes are
 * spread last, so a test names just the settings in which it differs.
 */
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

/**
 * Filtering keeps the order of the rules, so the expected names have to be written in page order.
 */
const getActiveWidgets = (allRules: WidgetRules[], states: WidgetStates) =>
  allRules.filter((rules) => isWidgetActive(allRules, rules, states)).map(({ name }) => name);

/**
 * Creates the states of the widgets from marks: `+` selected by the user, `~` selected by the app, `=` set by the URL.
 */
function createWidgetStates(allRules: WidgetRules[], marks: string): WidgetStates {
  // Splits each mark into its widget and its sign: `~Resource` becomes the key `Resource` with the
  // value `~`.
  const marksByWidget = new Map(marks.split(" ").map((mark) => [mark.slice(1), mark[0]]));
  // Gives each widget an explicit `hasValue`, because `isWidgetActive` counts a widget without a
  // state as one that has a value. A mark for a widget that the settings turn off has no effect.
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

// Each row holds a title, the changed settings, the marks and the widgets that should be shown.
// With a compulsory insurance and `+TypologyActivity`, for example, the insurance has no value, so
// the service is not active. Location, doctor and date need an active service, so its value from
// the link does not show them either.
test.each<[string, Partial<SearchWidgetSettings>, string, string]>([
  ["by service first shows insurance and service", {}, "", "Insurance TypologyActivity"],
  [
    "by service shows all criteria after a service is selected",
    {},
    "+TypologyActivity",
    "Insurance TypologyActivity Area Resource Date Time",
  ],
  ["with a compulsory insurance first shows only the insurance", { insurances: "compulsory" }, "", "Insurance"],
  [
    "with a compulsory insurance first shows only the insurance, even if a link contains a service",
    { insurances: "compulsory" },
    "+TypologyActivity",
    "Insurance",
  ],
  ["by province first shows insurance and province", { province: true }, "", "Insurance Province"],
  [
    "by province shows the services after a province is selected",
    { province: true },
    "+Province",
    "Insurance Province TypologyActivity",
  ],
  [
    "by province shows the services, even if the clinic has turned off the locations",
    { province: true, areas: "off" },
    "+Province",
    "Insurance Province TypologyActivity",
  ],
  ["by location first shows insurance and location", { entity: "area" }, "", "Insurance Area"],
  [
    "by location shows the locations after a province is selected",
    { entity: "area", province: true },
    "+Province",
    "Insurance Province Area",
  ],
  [
    "by doctor first shows insurance and doctor, but no provinces",
    { entity: "resource", province: true },
    "",
    "Insurance Resource",
  ],
  [
    "by doctor shows the services after a doctor is selected",
    { entity: "resource" },
    "+Resource",
    "Insurance Resource TypologyActivity",
  ],
  [
    "with a compulsory doctor shows no times before a doctor is selected",
    { resources: "compulsory" },
    "+TypologyActivity",
    "Insurance TypologyActivity Area Resource Date",
  ],
])("a search %s", (_, settings, marks, expected) => {
  const allRules = createWidgetRules(createSettings(settings));
  expect(getActiveWidgets(allRules, createWidgetStates(allRules, marks)).join(" ")).toBe(expected);
});

/**
 * The modes and booleans combine to 3 × 3 × 3 × 3 × 2 × 2 = 324 settings. Dates and times stay
 * turned on in all of them.
 */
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

// Plays a user who goes down the page and selects a value in each widget that is active at that
// moment.
test("with any settings, no selection hides an earlier widget, and the user can always reach the service", () => {
  for (const settings of allSettings) {
    const allRules = createWidgetRules(settings);
    // Tests a service that hides all other widgets, and one that hides none.
    for (const hiddenWidgets of [WIDGET_NAMES, []]) {
      // Needs new states for each pass, because the loop below adds selections to them.
      const states: WidgetStates = createWidgetStates(allRules, "");
      const activeNames: WidgetName[] = [];
      for (const { name } of allRules) {
        // Asks again for each widget, because the previous selection may have shown or hidden it.
        if (!getActiveWidgets(allRules, states).includes(name)) continue;
        // `WIDGET_NAMES` also contains the service itself and the widgets before it. They must
        // stay visible all the same, since a selection hides only later widgets.
        states[name] = { hasValue: true, hiddenWidgets: name === "TypologyActivity" ? hiddenWidgets : [] };
        activeNames.push(name);
        // Other widgets may be active too, so this checks only that those already used are still
        // among them.
        expect(getActiveWidgets(allRules, states), JSON.stringify(settings)).toEqual(
          expect.arrayContaining(activeNames),
        );
      }
      expect(activeNames, JSON.stringify(settings)).toContain("TypologyActivity");
      // If nothing is hidden, the single pass must reach all widgets in order. A widget that
      // required a later one would be skipped here and fail the check.
      if (hiddenWidgets.length === 0) expect(activeNames).toEqual(allRules.map(({ name }) => name));
    }
  }
});

// Each row names the list to load, between the settings and the marks, and ends with the widgets
// whose values do not filter it.
test.each<[string, Partial<SearchWidgetSettings>, WidgetName, string, string]>([
  [
    "services ignores location and doctor, so that the user can select another service",
    {},
    "TypologyActivity",
    "+TypologyActivity +Resource",
    "TypologyActivity Area Resource",
  ],
  [
    "services is filtered by the doctor until a service is selected",
    {},
    "TypologyActivity",
    "+Resource",
    "TypologyActivity",
  ],
  ["locations is filtered by the doctor whom the user has selected", {}, "Area", "+TypologyActivity +Resource", "Area"],
  ["locations ignores a doctor whom the app has selected", {}, "Area", "+TypologyActivity ~Resource", "Area Resource"],
  [
    "services is filtered by a location that the URL sets",
    {},
    "TypologyActivity",
    "+TypologyActivity =Area",
    "TypologyActivity Resource",
  ],
  [
    "doctors ignores the service in a search by doctor",
    { entity: "resource" },
    "Resource",
    "+Resource +TypologyActivity",
    "Resource TypologyActivity Area",
  ],
  [
    "insurances ignores all other selections",
    {},
    "Insurance",
    "+TypologyActivity",
    "Insurance TypologyActivity Area Resource",
  ],
  [
    "provinces ignores service, location and doctor",
    { province: true },
    "Province",
    "+Province",
    "Province TypologyActivity Area Resource",
  ],
  [
    "locations is filtered by province and service",
    { province: true },
    "Area",
    "+Province +TypologyActivity +Area",
    "Area",
  ],
])("the list of %s", (_, settings, name, marks, expected) => {
  // Turns the times off, because the time widget comes last and would otherwise appear among the
  // ignored filters in most rows.
  const allRules = createWidgetRules(createSettings({ times: false, ...settings }));
  const rules = allRules.find((otherRules) => otherRules.name === name) as WidgetRules;
  expect(getIgnoredFilters(allRules, rules, createWidgetStates(allRules, marks)).join(" ")).toBe(expected);
});
