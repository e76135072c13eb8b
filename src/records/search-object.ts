import type { Id } from "../core/platform-data.ts";
import { BaseModel } from "../core/requests/base-records.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { encodePlatformQuery } from "../utilities/query.ts";

type TextCriterion = Id;
type IdListCriterion = Id[];
type Values = Record<string, unknown>;

const createEmptyCriteria = () => ({
  insurance_tags: "" as TextCriterion,
  insurance_legacyid: "" as TextCriterion,
  insuranceid: "" as TextCriterion,
  insurance_title: "" as TextCriterion,
  typologyid: "" as TextCriterion,
  typologyTitle: "" as TextCriterion,
  activity_legacyid: "" as TextCriterion,
  activityid: "" as TextCriterion,
  activityTitle: "" as TextCriterion,
  areaid: [] as IdListCriterion | TextCriterion,
  areaTitle: "" as TextCriterion,
  resourceid: "" as TextCriterion,
  resourceName: "" as TextCriterion,
  resource_notes: "" as TextCriterion,
  /** In the clinic's date format. */
  start_date: "" as TextCriterion,
  /** Minutes after midnight. The same applies to `maxTime`. */
  minTime: "" as TextCriterion,
  maxTime: "" as TextCriterion,
  region: "" as TextCriterion,
  province: "" as TextCriterion,
  searchByAddress: "" as TextCriterion,
  latitude: "" as TextCriterion,
  longitude: "" as TextCriterion,
  member_name: "" as TextCriterion,
  member_code: "" as TextCriterion,
  members_name: "" as TextCriterion,
  priority: "" as TextCriterion,
  userid: "" as TextCriterion,
  reservationid: "" as TextCriterion,
  combinedEntity: "" as TextCriterion,
  init_start_date: "" as TextCriterion,
  activity_consumerid: "" as TextCriterion,
  typology_consumerid: "" as TextCriterion,
  area_consumerid: "" as TextCriterion,
  resource_consumerid: "" as TextCriterion,
  insurance_consumerid: "" as TextCriterion,
  prescription_code: "" as TextCriterion,
  user_idnumber: "" as TextCriterion,
  /** Only for a booking of several appointments: one id for each. The same applies to `all_activityids`. */
  all_typologyids: [] as IdListCriterion,
  all_activityids: [] as IdListCriterion,
  /** Doctors who were chosen for single services, in the order of the services. */
  all_resourceids: [] as IdListCriterion,
  cache_group: "" as TextCriterion,
  bundle_activityid: "" as TextCriterion,
  bundle_nominal_search_for: "" as TextCriterion,
  /** The services that a prescription allows. The same applies to `nre_typologyids`. */
  nre_activityids: [] as IdListCriterion,
  nre_typologyids: [] as IdListCriterion,
});

export type Criteria = ReturnType<typeof createEmptyCriteria>;
export type CriterionFieldName = keyof Criteria;

export interface SearchFields extends Criteria {
  /** The address near which the patient searches. The platform only gets its coordinates. */
  localization: TextCriterion;
}

const CRITERION_NAMES = new Set(Object.keys(createEmptyCriteria()));

const UNSENT_CRITERIA = ["combinedEntity", "searchByAddress", "nre_activityids", "nre_typologyids"];

const isEmptyText = (value: unknown) => value === "" || value === undefined || value === null;
const hasValue = (value: unknown) => !isEmptyText(value) && !(Array.isArray(value) && value.length === 0);
const pickCriteriaBy = (values: Values, test: (value: unknown, name: string) => boolean): Values =>
  Object.fromEntries(Object.entries(values).filter(([name, value]) => test(value, name)));

/** A patient's search criteria. Values from the page's URL (`preFilters`) take precedence over the patient's own. */
export class SearchObject extends BaseModel<SearchFields> {
  preFilters: Values = {};
  originalQuery: Values = {};

  override defaults(): Partial<SearchFields> {
    return createEmptyCriteria();
  }

  clone(): SearchObject {
    const copy = new SearchObject(this.toJSON());
    copy.preFilters = { ...this.preFilters };
    copy.originalQuery = { ...this.originalQuery };
    return copy;
  }

  /**
   * Returns only known criteria. Empties the texts "null" and "undefined", which a wrongly built URL may contain,
   * because the search would find nothing.
   */
  clean(values: Values): Values {
    const knownValues = Object.entries(values).filter(([name]) => CRITERION_NAMES.has(name));
    return Object.fromEntries(
      knownValues.map(([name, value]) => [name, /^(null|undefined)$/.test(String(value)) ? "" : value]),
    );
  }

  load(values: Values = {}, prefilters: Values = {}): void {
    this.preFilters = pickCriteriaBy(this.clean(prefilters), (value) => hasValue(value) && value !== 0);
    this.originalQuery = this.clean(values);
    this.set({ ...this.originalQuery, ...this.preFilters });
  }

  loadPrefilter(values: Values): void {
    this.preFilters = pickCriteriaBy(this.clean(values), (value) => !isEmptyText(value));
    this.set(this.preFilters);
  }

  resetAndLoad(values?: Values, prefilters?: Values): void {
    this.set(createEmptyCriteria());
    this.load(values, prefilters);
  }

  /**
   * Returns the criteria for the platform's lists and slot searches, without those that only the app uses.
   * `excludedNames` does not apply to `preFilters`.
   */
  getFiltersToSearch(excludedNames: readonly string[] = [], asLists = false, withPrescription = false): Values {
    const { preFilters } = this;
    const filterEntries = Object.entries(this.clean(this.toJSON()))
      .filter(([name]) => Object.hasOwn(preFilters, name) || !excludedNames.includes(name))
      .map(([name, chosenValue]) => {
        const value = Object.hasOwn(preFilters, name) ? preFilters[name] : chosenValue;
        return [name, asLists && !Array.isArray(value) ? [value] : value];
      });
    const filters: Values = Object.fromEntries(filterEntries);
    if (withPrescription && !realEmpty(this.get("prescription_code")))
      Object.assign(filters, this.getPrescribedFilters());
    for (const name of UNSENT_CRITERIA) delete filters[name];
    return filters;
  }

  toQuerystring(): string {
    return encodePlatformQuery(this.attributes);
  }

  toQuerystringNotEmpty(): string {
    const nonEmptyValues = pickCriteriaBy(this.attributes, (value) =>
      hasValue(typeof value === "string" ? value.trim() : value),
    );
    return encodePlatformQuery(nonEmptyValues).replaceAll("+", "%20");
  }

  private getPrescribedFilters(): Values {
    const { nre_activityids: activities, nre_typologyids: typologies } = this.preFilters;
    const hasSeveral = (list: unknown): list is IdListCriterion => Array.isArray(list) && list.length > 1;
    const getSingle = (list: unknown) => (Array.isArray(list) ? list[0] : list);
    return {
      ...(hasValue(activities) && { activityid: hasSeveral(activities) ? activities : getSingle(activities) }),
      ...(hasValue(typologies) &&
        (hasSeveral(typologies) ? { typologyids: typologies } : { typologyid: getSingle(typologies) })),
    };
  }
}
