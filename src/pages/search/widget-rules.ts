import type { StartEntity } from "./page-state.ts";

export const WIDGET_NAMES = [
  "Insurance",
  "Province",
  "TypologyActivity",
  "Area",
  "AreaLocalization",
  "Resource",
  "Date",
  "Time",
] as const;

export type WidgetName = (typeof WIDGET_NAMES)[number];

export type WidgetMode = "off" | "optional" | "compulsory";

export interface SearchWidgetSettings {
  /** The criterion that starts the search, after insurance and province. */
  entity: StartEntity;
  insurances: WidgetMode;
  province: boolean;
  areas: WidgetMode;
  /** True if patients can search near an address instead of choosing one of the clinic's locations. */
  hasNearbySearch: boolean;
  resources: WidgetMode;
  dates: boolean;
  times: boolean;
}

export interface WidgetRules {
  name: WidgetName;
  isCompulsory: boolean;
  /** The widget is shown after these compulsory widgets have a value. */
  requiredBefore: readonly WidgetName[];
  /** The values of these earlier widgets filter the list. */
  earlierFilters: readonly WidgetName[];
  /** These widgets and this widget filter each other, whichever the user selects first. */
  mutualFilters: readonly WidgetName[];
  /** A new selection in one of these widgets resets this widget. */
  resetBy: readonly WidgetName[];
}

type RuleRow = Partial<Omit<WidgetRules, "isCompulsory" | "earlierFilters">> & { name: WidgetName; mode: WidgetMode };

/**
 * Returns the rules of all widgets in the order of the page. `createWidgetRules` removes the widgets that are not
 * compulsory from `requiredBefore`.
 */
function createRuleRows({
  entity,
  insurances,
  province,
  areas,
  hasNearbySearch,
  resources,
  dates,
  times,
}: SearchWidgetSettings): RuleRow[] {
  const insuranceRow: RuleRow = { name: "Insurance", mode: insurances };
  const provinceRow: RuleRow = {
    name: "Province",
    mode: province ? "compulsory" : "off",
    requiredBefore: ["Insurance"],
  };
  const isByProvince = province && entity !== "resource";
  const firstEntityRules: Omit<RuleRow, "name"> = { mode: "compulsory", requiredBefore: ["Insurance", "Province"] };
  // Another insurance resets the service, because the insurance may not cover it. If the search has a province, the
  // insurance only filters the services.
  const createServiceRow = (...resetBy: WidgetName[]): RuleRow => ({
    name: "TypologyActivity",
    mode: "compulsory",
    resetBy: isByProvince ? resetBy : ["Insurance", ...resetBy],
  });
  const areaRow: RuleRow = { name: "Area", mode: areas, requiredBefore: ["TypologyActivity"] };
  const doctorRow: RuleRow = { name: "Resource", mode: resources, requiredBefore: ["TypologyActivity"] };
  const date: RuleRow = { name: "Date", mode: dates ? "optional" : "off", requiredBefore: ["TypologyActivity"] };
  const timeRow: RuleRow = { name: "Time", mode: times ? "optional" : "off" };
  switch (entity) {
    case "activity":
      return [
        insuranceRow,
        provinceRow,
        { ...createServiceRow(), ...firstEntityRules },
        { ...areaRow, mutualFilters: ["Resource"] },
        { ...areaRow, name: "AreaLocalization", mode: hasNearbySearch ? areas : "off" },
        { ...doctorRow, mutualFilters: ["Area"] },
        date,
        { ...timeRow, requiredBefore: ["TypologyActivity", resources === "off" ? "Area" : "Resource"] },
      ];
    case "area":
      return [
        insuranceRow,
        provinceRow,
        { ...firstEntityRules, name: "Area" },
        { ...createServiceRow("Area"), requiredBefore: ["Area"] },
        doctorRow,
        date,
        { ...timeRow, requiredBefore: ["TypologyActivity", "Resource"] },
      ];
    case "resource":
      return [
        insuranceRow,
        { ...firstEntityRules, name: "Resource" },
        { ...createServiceRow("Resource"), requiredBefore: ["Resource"] },
        areaRow,
        date,
        { ...timeRow, requiredBefore: ["TypologyActivity", "Area"] },
      ];
  }
}

/** Returns the rules of the widgets that the clinic has turned on, in their order. */
export function createWidgetRules(settings: SearchWidgetSettings): WidgetRules[] {
  const rows = createRuleRows(settings).filter(({ mode }) => mode !== "off");
  const keepExistingNames = (names: readonly WidgetName[] = [], isOnlyCompulsory = false) =>
    names.filter((name) => rows.some((row) => row.name === name && (!isOnlyCompulsory || row.mode === "compulsory")));
  return rows.map(({ name, mode, requiredBefore, mutualFilters = [], resetBy }, index) => {
    const earlierNames = rows.slice(0, index).map((row) => row.name);
    return {
      name,
      isCompulsory: mode === "compulsory",
      requiredBefore: keepExistingNames(requiredBefore, true),
      // The calendar offers every day, so it neither filters a list nor is filtered.
      earlierFilters:
        name === "Date" ? [] : earlierNames.filter((other) => other !== "Date" && !mutualFilters.includes(other)),
      mutualFilters: keepExistingNames(mutualFilters),
      resetBy: keepExistingNames(resetBy),
    };
  });
}

export interface WidgetState {
  hasValue: boolean;
  /** True if the app has selected the value, or has removed the user's selection. */
  isPrefilled?: boolean;
  /**
   * True if the user cannot change the value, because the URL sets it or because it applies to several appointments.
   */
  isForced?: boolean;
  /** Widgets that this value makes unnecessary. For example, a video appointment has no location. */
  hiddenWidgets?: readonly WidgetName[];
}

export type WidgetStates = Partial<Record<WidgetName, WidgetState>>;

/**
 * True if an earlier selection makes the widget unnecessary. Later selections do not hide it. False for a widget whose
 * value the user cannot change.
 */
export function isWidgetHidden(allRules: readonly WidgetRules[], name: WidgetName, states: WidgetStates): boolean {
  if (states[name]?.isForced) return false;
  const widgetIndex = allRules.findIndex((rules) => rules.name === name);
  return allRules
    .slice(0, widgetIndex)
    .some((earlierRules) => states[earlierRules.name]?.hiddenWidgets?.includes(name));
}

/**
 * True if the widget is not hidden and each required widget has a value or is hidden. A value from a link counts only
 * after its own widget can be shown.
 */
export function isWidgetActive(
  allRules: readonly WidgetRules[],
  { name, requiredBefore }: WidgetRules,
  states: WidgetStates,
): boolean {
  const isReady = (requiredRules: WidgetRules) =>
    isWidgetHidden(allRules, requiredRules.name, states) ||
    (states[requiredRules.name]?.hasValue !== false && isWidgetActive(allRules, requiredRules, states));
  return (
    !isWidgetHidden(allRules, name, states) &&
    allRules.filter((rules) => requiredBefore.includes(rules.name)).every(isReady)
  );
}

/**
 * Returns the widgets whose values do not filter this list: the widget itself and the later ones, so that the user can
 * always select another item. Later values do filter the list if the user cannot change them, or if this widget is
 * compulsory and has no value yet.
 */
export function getIgnoredFilters(
  allRules: readonly WidgetRules[],
  rules: WidgetRules,
  states: WidgetStates,
): WidgetName[] {
  const { name, isCompulsory, mutualFilters } = rules;
  const needsValue = isCompulsory && !states[name]?.hasValue;
  return allRules
    .filter((otherRules) => {
      // Ignores a value that the app has selected, because it would limit this list. For example, the selected doctor's
      // only location would hide the doctors of other locations.
      if (mutualFilters.includes(otherRules.name)) return states[otherRules.name]?.isPrefilled;
      return (
        otherRules.name === name ||
        (!needsValue && !states[otherRules.name]?.isForced && otherRules.earlierFilters.includes(name))
      );
    })
    .map((otherRules) => otherRules.name);
}
