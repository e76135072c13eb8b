import { arrangeCriteria, type BuildInput } from "./criteria/build.ts";
import type { SearchSettings } from "./criteria/settings.ts";
import type { Criterion, Item, PairChoice, PlatformRecord } from "./criteria/types.ts";

/** A clinic that asks everything and demands nothing but the service. */
export const settingsFor = (changes: Partial<SearchSettings> = {}): SearchSettings => ({
  entryEntity: "activity",
  secondEntity: undefined,
  locationName: "areas",
  isEnabled: () => true,
  isCompulsory: () => false,
  insurancesOrder: 1,
  dayDivision: {},
  resourcesGroupedBy: "",
  hasTagsInAddress: false,
  hasInsuranceInAddress: false,
  insurancesGroupedByTags: 0,
  allowsSeveralAreas: false,
  allowsSeveralActivities: false,
  includesBundles: false,
  choosesWholeGroup: false,
  choosesOnlyChild: false,
  groupsServices: false,
  asksFirstDate: false,
  isOperator: false,
  selectsPatientFirst: false,
  searchesByPrescription: false,
  offersPosition: false,
  offersAddress: false,
  startsWithAddress: false,
  narrowsByPosition: false,
  lastResourceOf: undefined,
  lastInsurance: "",
  lastArea: undefined,
  ...changes,
});

export const build = (settings: Partial<SearchSettings> = {}, input: Partial<BuildInput> = {}) =>
  arrangeCriteria({ settings: settingsFor(settings), wishes: {}, prefilters: {}, lastAddress: {}, ...input });

export const itemOf = (id: string, raw: PlatformRecord = {}): Item => ({
  id,
  title: `Title ${id}`,
  bookability: raw.kivBookability,
  raw,
});

export const serviceOf = (raw: PlatformRecord = {}): PairChoice => ({
  item: itemOf("10"),
  subItem: itemOf("101", { isHiddenArea: 0, ...raw }),
});

/** The criteria with these answers, by name. */
export const answered = (
  criteria: Criterion[],
  answers: Partial<Record<Criterion["name"], Partial<Criterion>>>,
): Criterion[] => criteria.map((criterion) => ({ ...criterion, ...answers[criterion.name] }));
