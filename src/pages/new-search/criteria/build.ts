/*
 * Turns a clinic's settings into the ordered list of questions for a new search. `arrangeCriteria`
 * takes new definitions, puts their names in order, drops the questions that are not enabled, and
 * only then decides whether two of them share one box. If one of the pair is already answered or
 * named, it takes the pair's place and `reinsertionIndex` finds the spot for the other; otherwise
 * a combined criterion stands in for both. Preselection is applied last, to the list in its final
 * order.
 */
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { COMBINED_CRITERION } from "./constants.ts";
import { criterionDefinitions } from "./definitions.ts";
import { isNoSelection, placeholderTitle } from "./items.ts";
import { isLocation, reinsertionIndex, searchObjectKeys } from "./keys.ts";
import { applyPreselection, readDoublePreselection, readSinglePreselection, type Wishes } from "./preselection.ts";
import type { SearchEntity, SearchSettings } from "./settings.ts";
import type { AddressOfArea, Criterion, CriterionDefinition, CriterionName, PlatformRecord } from "./types.ts";

type NamedEntity = Exclude<SearchEntity, "prescriptions">;

/** A question nobody has touched yet. */
function fresh(definition: CriterionDefinition): Criterion {
  // The spread is shallow: `keys`, `labels` and `icon` are still the definition's own objects, so
  // replace them instead of changing them in place.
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
    isFilledIn: false,
    missed: null,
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

/** The parts of the day, in minutes after midnight. */
function partsOfDay({ dayDivision }: SearchSettings): PlatformRecord[] {
  // Gives a list of one part or none, so that the spreads below simply skip a missing part. Both
  // bounds must be set; with only one, the usual hours are used as a pair, never a mix. A morning
  // with just an end of 700 therefore stays 420 to 780.
  const part = (timeid: number, timeTitle: string, name: keyof typeof dayDivision, usual?: [number, number]) => {
    const { start, end } = dayDivision[name] ?? {};
    const isSet = !empty(start) && !empty(end);
    if (!isSet && !usual) return [];
    return [{ timeid, timeTitle, minTime: isSet ? start : usual?.[0], maxTime: isSet ? end : usual?.[1] }];
  };
  // The evening has no usual hours, so it appears only when the clinic sets both bounds.
  return [
    ...part(1, "Morning", "morning", [420, 780]),
    ...part(2, "Afternoon", "afternoon", [780, 1380]),
    ...part(3, "Evening", "evening"),
  ];
}

/**
 * Prescriptions bring no question of their own: with insurances at position 1 the list becomes
 * "dates,insurances,times".
 */
const orders: Record<SearchEntity, NamedEntity[]> = {
  activity: ["activity", "area", "resource"],
  area: ["area", "activity", "resource"],
  resource: ["resource", "activity", "area"],
  prescriptions: [],
};

const frontNames = ["insurances", "activities", "areas", "regions_areas", "provinces_areas", "resources"];

/** Every question in the clinic's order, whether it is asked or not. */
function orderedNames(settings: SearchSettings, reorderCriteria: unknown): CriterionName[] {
  const nameOf: Record<NamedEntity, CriterionName> = {
    activity: "activities",
    area: settings.locationName,
    resource: "resources",
  };
  const names = [...orders[settings.entryEntity].map((entity) => nameOf[entity]), "dates", "times"] as CriterionName[];
  // `splice` limits a position beyond the end to the end, so 99 puts insurances last.
  names.splice(settings.insurancesOrder, 0, "insurances");
  if (reorderCriteria !== "in_ac_ar_re") return names;
  // Filtering `frontNames`, not `names`, is what gives the fixed order. Names that are not in the
  // clinic's list drop out here, and the remaining questions follow in their old order.
  const front = frontNames.filter((name): name is CriterionName => names.some((one) => one === name));
  return [...front, ...names.filter((name) => !front.includes(name))];
}

/** Nothing when the clinic does not ask it. */
function enableCriterion(criterion: Criterion, settings: SearchSettings): Criterion | undefined {
  const widget = isLocation(criterion.name) ? "areas" : criterion.name;
  if (!criterion.forcedCompulsory && !settings.isEnabled(widget)) return undefined;
  const compulsory = criterion.forcedCompulsory || settings.isCompulsory(widget);
  // The placeholder is worked out from a criterion with the new `compulsory`, because the value
  // that `fresh` has set is still false.
  return { ...criterion, compulsory, selectedTitle: placeholderTitle({ ...criterion, compulsory }) };
}

/** The two questions that one box asks. */
function combinedPair({ entryEntity, secondEntity, locationName }: SearchSettings): CriterionName[] {
  // If both entities are the same, the pair holds one name twice. `arrangeCriteria` then finds a
  // single matching question and does not combine.
  const pair = [entryEntity, secondEntity];
  if (!secondEntity || pair.includes("prescriptions")) return [];
  return pair.map((entity) => (entity === "activity" ? "activities" : entity === "area" ? locationName : "resources"));
}

/**
 * Builds the box from copies of the two questions, so the originals keep `insideCombined` false.
 * One compulsory question makes the whole box compulsory.
 */
function combine(definition: CriterionDefinition, pair: Criterion[]): Criterion {
  const names = pair.map(({ name }) => t(name));
  const hint = t("Kiv Search Combined Hint", names);
  return {
    ...fresh(definition),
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

function isWanted(criterion: Criterion, wishes: Wishes, settings: SearchSettings): boolean {
  if (criterion.entities.length > 0) return readDoublePreselection(criterion, wishes) !== null;
  const wanted = readSinglePreselection(criterion, wishes, settings);
  // A wish for "no selection" is no answer, so it does not take the pair apart.
  return wanted !== null && !isNoSelection(wanted);
}

export interface BuildInput {
  settings: SearchSettings;
  /** What the route and the person's last booking want to be answered. */
  wishes: Wishes;
  /** What the page's address fixes. */
  prefilters: Wishes;
  reorderCriteria?: unknown;
  lastAddress: AddressOfArea;
}

export interface BuiltCriteria {
  criteria: Criterion[];
  /**
   * Names of the enabled questions in their order before combining. Both questions of a combined
   * pair are listed, and never the box itself.
   */
  criteriaSkeleton: CriterionName[];
  /** Which criterion of a combined one is answered already. */
  combinedEntity: CriterionName | undefined;
}

/** The questions of a new search. */
export function arrangeCriteria(input: BuildInput): BuiltCriteria {
  const { settings, wishes, prefilters, lastAddress } = input;
  const definitions = criterionDefinitions();
  definitions.times.staticData = partsOfDay(settings);
  const doctors = { ...fresh(definitions.resources) };
  if (settings.resourcesGroupedBy) {
    doctors.overwriteAPI = "resources/_distinct";
    doctors.keys = doctors.keys.map((key) => {
      if (key.key_logic === "resourceid") return { ...key, key_logic: settings.resourcesGroupedBy };
      return key.key_logic === "resourceName" ? { ...key, useInSearchObject: false } : key;
    });
  }
  const single = orderedNames(settings, input.reorderCriteria).flatMap((name) => {
    const criterion = name === "resources" ? doctors : fresh(definitions[name]);
    return enableCriterion(criterion, settings) ?? [];
  });
  const criteriaSkeleton = single.map(({ name }) => name);
  const wanted = (criteria: Criterion[]) => applyPreselection(criteria, wishes, settings, lastAddress);

  const pairNames = combinedPair(settings);
  const pair = single.filter(({ name }) => pairNames.includes(name));
  // A clinic that does not ask one of the two has nothing to combine.
  if (pair.length < 2) return { criteria: wanted(single), criteriaSkeleton, combinedEntity: undefined };

  const named = pair.find(({ name }) => name === wishes.combinedEntity);
  const fixed = pair.find(({ name, keys }) =>
    // Grouped doctors go by another field.
    [...searchObjectKeys(keys), ...(name === "resources" ? ["resourceid"] : [])].some((key) => !empty(prefilters[key])),
  );
  const chosen = fixed ?? named ?? pair.find((criterion) => isWanted(criterion, wishes, settings));
  // No question of the pair stands before this index, so it is also the right place in `others`,
  // from which the pair is removed. For insurances, activities, areas, resources the pair starts
  // at 1, and the box lands between insurances and resources.
  const position = single.findIndex(({ name }) => pairNames.includes(name));
  const others = single.filter((criterion) => !pair.includes(criterion));
  const around = (criterion: Criterion) => [...others.slice(0, position), criterion, ...others.slice(position)];
  if (!chosen) {
    const criteria = around(combine(definitions[COMBINED_CRITERION], pair));
    return { criteria: wanted(criteria), criteriaSkeleton, combinedEntity: undefined };
  }
  const criteria = around(chosen);
  for (const other of pair.filter((criterion) => criterion !== chosen)) {
    criteria.splice(reinsertionIndex(other.name, chosen.name, position, criteria, criteriaSkeleton), 0, other);
  }
  return { criteria: wanted(criteria), criteriaSkeleton, combinedEntity: chosen.name };
}
