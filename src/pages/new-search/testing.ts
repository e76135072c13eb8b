/*
 * Builds settings, criteria and items for tests of the search page. Each builder starts from plain
 * defaults and lets the caller override only what a test is about, and `buildCriteria` passes its
 * settings through `createSettings` before the real criteria are built.
 */
import { buildSearchCriteria, type CriteriaInput } from "./criteria/build-criteria.ts";
import type { Criterion, CriterionItem, GroupedItem, PlatformRecord } from "./criteria/criterion-types.ts";
import type { SearchSettings } from "./criteria/search-settings.ts";

/** Settings of a clinic that turns all criteria on. Only the service is compulsory. */
export const createSettings = (changes: Partial<SearchSettings> = {}): SearchSettings => ({
  entryEntity: "activity",
  secondEntity: undefined,
  locationCriterionName: "areas",
  // Ignores which criterion is asked about, so a test that needs one turned off passes its own
  // function in `changes`.
  isEnabled: () => true,
  isCompulsory: () => false,
  insurancesOrder: 1,
  dayDivision: {},
  resourcesGroupedBy: "",
  hasTagsInUrl: false,
  hasInsuranceInUrl: false,
  insurancesGroupedByTags: 0,
  allowsSeveralAreas: false,
  allowsSeveralActivities: false,
  includesBundles: false,
  selectsWholeGroup: false,
  selectsOnlyChild: false,
  groupsServices: false,
  fetchesFirstDate: false,
  isOperator: false,
  selectsPatientFirst: false,
  searchesByPrescription: false,
  offersPosition: false,
  offersAddress: false,
  startsWithAddress: false,
  filtersByPosition: false,
  lastDoctorPatientId: undefined,
  lastInsurance: "",
  lastBookedArea: undefined,
  ...changes,
});

/**
 * `input` is spread last, so a `settings` object inside it replaces the merged settings
 * completely, including the first argument.
 */
export const buildCriteria = (settings: Partial<SearchSettings> = {}, input: Partial<CriteriaInput> = {}) =>
  buildSearchCriteria({
    settings: createSettings(settings),
    preselection: {},
    prefilters: {},
    lastAddress: {},
    ...input,
  });

/**
 * The bookability is taken from `raw`, so `createItem("10")` has the title "Title 10" and an
 * undefined bookability.
 */
export const createItem = (id: string, raw: PlatformRecord = {}): CriterionItem => ({
  id,
  title: `Title ${id}`,
  bookability: raw.kivBookability,
  raw,
});

/**
 * Only the inner item gets `raw`, whose values win over the default `isHiddenArea: 0`.
 */
export const createServiceItem = (raw: PlatformRecord = {}): GroupedItem => ({
  item: createItem("10"),
  subItem: createItem("101", { isHiddenArea: 0, ...raw }),
});

/** Returns the criteria with these selections, which are given by the criteria's names. */
export const applySelections = (
  criteria: Criterion[],
  selections: Partial<Record<Criterion["name"], Partial<Criterion>>>,
): Criterion[] => criteria.map((criterion) => ({ ...criterion, ...selections[criterion.name] }));
