import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { COMBINED_CRITERION } from "./constants.ts";
import { criterionDefinitions } from "./criterion-definitions.ts";
import { isLocationCriterion, reinsertionIndex, searchObjectKeys } from "./criterion-helpers.ts";
import { isNoSelection, placeholderTitle } from "./criterion-items.ts";
import type {
  Criterion,
  CriterionDefinition,
  CriterionName,
  PlatformRecord,
  SearchAddress,
} from "./criterion-types.ts";
import {
  applyPreselection,
  type PreselectionFields,
  readDoublePreselection,
  readSinglePreselection,
} from "./preselection.ts";
import type { SearchEntity, SearchSettings } from "./search-settings.ts";

type CriterionEntity = Exclude<SearchEntity, "prescriptions">;

/** Creates a criterion without list and selection. */
function createCriterion(definition: CriterionDefinition): Criterion {
  return {
    ...definition,
    compulsory: false,
    isHidden: false,
    insideCombined: false,
    combinedCriteria: [],
    overwriteAPI: null,
    selected: null,
    selectedTitle: "",
    cart: [],
    autoSelect: false,
    isPrefilled: false,
    unavailableSelection: null,
    prevSelection: definition.name === "areas" ? { type: "SIMPLE", values: [] } : null,
    prevSelectionTitle: null,
    prevSelectionCart: null,
    prevSelectionBundleId: null,
    response: null,
    data: null,
    error: null,
    specialData: null,
    isFetching: false,
    hasFetched: false,
  };
}

/** Returns morning, afternoon and, if the clinic has set it, evening. Their limits are in minutes after midnight. */
function getPartsOfDay({ dayDivision }: SearchSettings): PlatformRecord[] {
  const createPartOfDay = (
    timeid: number,
    timeTitle: string,
    name: keyof typeof dayDivision,
    defaultMinutes?: [number, number],
  ) => {
    const { start, end } = dayDivision[name] ?? {};
    const isSet = !empty(start) && !empty(end);
    if (!isSet && !defaultMinutes) return [];
    return [
      { timeid, timeTitle, minTime: isSet ? start : defaultMinutes?.[0], maxTime: isSet ? end : defaultMinutes?.[1] },
    ];
  };
  return [
    ...createPartOfDay(1, "Morning", "morning", [420, 780]),
    ...createPartOfDay(2, "Afternoon", "afternoon", [780, 1380]),
    ...createPartOfDay(3, "Evening", "evening"),
  ];
}

const orders: Record<SearchEntity, CriterionEntity[]> = {
  activity: ["activity", "area", "resource"],
  area: ["area", "activity", "resource"],
  resource: ["resource", "activity", "area"],
  prescriptions: [],
};

const INSURANCE_FIRST_ORDER = ["insurances", "activities", "areas", "regions_areas", "provinces_areas", "resources"];

/**
 * Returns the names of the criteria in the clinic's order, even of those that the clinic has turned off. The URL can
 * ask for an order that begins with the insurance.
 */
function getOrderedCriterionNames(settings: SearchSettings, reorderCriteria: unknown): CriterionName[] {
  const criterionNames: Record<CriterionEntity, CriterionName> = {
    activity: "activities",
    area: settings.locationCriterionName,
    resource: "resources",
  };
  const names = [
    ...orders[settings.entryEntity].map((entity) => criterionNames[entity]),
    "dates",
    "times",
  ] as CriterionName[];
  names.splice(settings.insurancesOrder, 0, "insurances");
  if (reorderCriteria !== "in_ac_ar_re") return names;
  const reorderedNames = INSURANCE_FIRST_ORDER.filter((name): name is CriterionName =>
    names.some((orderedName) => orderedName === name),
  );
  return [...reorderedNames, ...names.filter((name) => !reorderedNames.includes(name))];
}

/**
 * Adds whether the criterion is compulsory. Returns undefined if the clinic has turned the criterion off. Services
 * cannot be turned off.
 */
function enableCriterion(criterion: Criterion, settings: SearchSettings): Criterion | undefined {
  const widget = isLocationCriterion(criterion.name) ? "areas" : criterion.name;
  if (!criterion.forcedCompulsory && !settings.isEnabled(widget)) return undefined;
  const compulsory = criterion.forcedCompulsory || settings.isCompulsory(widget);
  return { ...criterion, compulsory, selectedTitle: placeholderTitle({ ...criterion, compulsory }) };
}

/** Returns the names of the two criteria that the clinic wants to search in one field, or an empty list. */
function getCombinedNames({ entryEntity, secondEntity, locationCriterionName }: SearchSettings): CriterionName[] {
  const pair = [entryEntity, secondEntity];
  if (!secondEntity || pair.includes("prescriptions")) return [];
  return pair.map((entity) =>
    entity === "activity" ? "activities" : entity === "area" ? locationCriterionName : "resources",
  );
}

function createCombinedCriterion(definition: CriterionDefinition, pair: Criterion[]): Criterion {
  const names = pair.map(({ name }) => t(name));
  const hint = t("Kiv Search Combined Hint", names);
  return {
    ...createCriterion(definition),
    combinedCriteria: pair.map((criterion) => ({ ...criterion, insideCombined: true })),
    icon: pair.flatMap(({ icon }) => icon),
    compulsory: pair.some(({ compulsory }) => compulsory),
    selectedTitle: hint,
    labels: {
      ...definition.labels,
      inputPlaceholder: t("Kiv Search Combined Placeholder", names),
      compulsoryPlaceholder: hint,
      notCompulsoryPlaceholder: hint,
    },
  };
}

function hasPreselection(criterion: Criterion, preselection: PreselectionFields, settings: SearchSettings): boolean {
  if (criterion.entities.length > 0) return readDoublePreselection(criterion, preselection) !== null;
  const selection = readSinglePreselection(criterion, preselection, settings);
  return selection !== null && !isNoSelection(selection);
}

export interface CriteriaInput {
  settings: SearchSettings;
  /** Criteria to preselect, from the route and the user's last booking. */
  preselection: PreselectionFields;
  /** Criteria from the URL that filter every list, whatever the user selects. */
  prefilters: PreselectionFields;
  reorderCriteria?: unknown;
  lastAddress: SearchAddress;
}

export interface BuiltCriteria {
  criteria: Criterion[];
  criteriaSkeleton: CriterionName[];
  /**
   * Set if the page shows two combined criteria separately, because one of them was already used. Contains the name of
   * that criterion.
   */
  combinedEntity: CriterionName | undefined;
}

export function buildSearchCriteria(input: CriteriaInput): BuiltCriteria {
  const { settings, preselection, prefilters, lastAddress } = input;
  const definitions = criterionDefinitions();
  definitions.times.staticData = getPartsOfDay(settings);
  const resources = { ...createCriterion(definitions.resources) };
  if (settings.resourcesGroupedBy) {
    resources.overwriteAPI = "resources/_distinct";
    resources.keys = resources.keys.map((key) => {
      if (key.key_logic === "resourceid") return { ...key, key_logic: settings.resourcesGroupedBy };
      return key.key_logic === "resourceName" ? { ...key, useInSearchObject: false } : key;
    });
  }
  const singleCriteria = getOrderedCriterionNames(settings, input.reorderCriteria).flatMap((name) => {
    const criterion = name === "resources" ? resources : createCriterion(definitions[name]);
    return enableCriterion(criterion, settings) ?? [];
  });
  const criteriaSkeleton = singleCriteria.map(({ name }) => name);
  const withPreselection = (criteria: Criterion[]) => applyPreselection(criteria, preselection, settings, lastAddress);

  const pairNames = getCombinedNames(settings);
  const pair = singleCriteria.filter(({ name }) => pairNames.includes(name));
  // Combines nothing if the clinic wants no combined criterion, or has turned one of the two criteria off.
  if (pair.length < 2)
    return { criteria: withPreselection(singleCriteria), criteriaSkeleton, combinedEntity: undefined };

  const restoredCriterion = pair.find(({ name }) => name === preselection.combinedEntity);
  const forcedCriterion = pair.find(({ name, keys }) =>
    // Also looks for `resourceid`, because the criterion for doctors has another id field if the doctors are grouped.
    [...searchObjectKeys(keys), ...(name === "resources" ? ["resourceid"] : [])].some((key) => !empty(prefilters[key])),
  );
  const firstCriterion =
    forcedCriterion ??
    restoredCriterion ??
    pair.find((criterion) => hasPreselection(criterion, preselection, settings));
  const position = singleCriteria.findIndex(({ name }) => pairNames.includes(name));
  const otherCriteria = singleCriteria.filter((criterion) => !pair.includes(criterion));
  const insertCriterion = (criterion: Criterion) => [
    ...otherCriteria.slice(0, position),
    criterion,
    ...otherCriteria.slice(position),
  ];
  if (!firstCriterion) {
    const criteria = insertCriterion(createCombinedCriterion(definitions[COMBINED_CRITERION], pair));
    return { criteria: withPreselection(criteria), criteriaSkeleton, combinedEntity: undefined };
  }
  const criteria = insertCriterion(firstCriterion);
  for (const secondCriterion of pair.filter((criterion) => criterion !== firstCriterion)) {
    criteria.splice(
      reinsertionIndex(secondCriterion.name, firstCriterion.name, position, criteria, criteriaSkeleton),
      0,
      secondCriterion,
    );
  }
  return { criteria: withPreselection(criteria), criteriaSkeleton, combinedEntity: firstCriterion.name };
}
