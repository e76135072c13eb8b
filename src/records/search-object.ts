import type { Id } from "../core/envelope.ts";
import { BaseModel } from "../core/requests/base-records.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { encodeFormData } from "../utilities/query.ts";

type Text = Id;
type List = Id[];
type Values = Record<string, unknown>;

const emptyCriteria = () => ({
  insurance_tags: "" as Text,
  insurance_legacyid: "" as Text,
  insuranceid: "" as Text,
  insurance_title: "" as Text,
  typologyid: "" as Text,
  typologyTitle: "" as Text,
  activity_legacyid: "" as Text,
  activityid: "" as Text,
  activityTitle: "" as Text,
  areaid: [] as List | Text,
  areaTitle: "" as Text,
  resourceid: "" as Text,
  resourceName: "" as Text,
  resource_notes: "" as Text,
  /** In the clinic's date format. */
  start_date: "" as Text,
  /** Minutes after midnight, as is `maxTime`. */
  minTime: "" as Text,
  maxTime: "" as Text,
  region: "" as Text,
  province: "" as Text,
  searchByAddress: "" as Text,
  latitude: "" as Text,
  longitude: "" as Text,
  member_name: "" as Text,
  member_code: "" as Text,
  members_name: "" as Text,
  priority: "" as Text,
  userid: "" as Text,
  reservationid: "" as Text,
  combinedEntity: "" as Text,
  init_start_date: "" as Text,
  activity_consumerid: "" as Text,
  typology_consumerid: "" as Text,
  area_consumerid: "" as Text,
  resource_consumerid: "" as Text,
  insurance_consumerid: "" as Text,
  prescription_code: "" as Text,
  user_idnumber: "" as Text,
  /** Of a booking of several appointments, one for each; as is `all_activityids`. */
  all_typologyids: [] as List,
  all_activityids: [] as List,
  /** Doctors chosen for single services, at the service's place in the list. */
  all_resourceids: [] as List,
  cache_group: "" as Text,
  bundle_activityid: "" as Text,
  bundle_nominal_search_for: "" as Text,
  /** What a prescription allows, as does `nre_typologyids`. */
  nre_activityids: [] as List,
  nre_typologyids: [] as List,
});

export type Criteria = ReturnType<typeof emptyCriteria>;
export type Criterion = keyof Criteria;

export interface SearchFields extends Criteria {
  /** Address of the place to search near by; the platform only wants its position. */
  localization: Text;
}

const criterionNames = new Set(Object.keys(emptyCriteria()));

/** These steer the app's own pages. */
const neverSent = ["combinedEntity", "searchByAddress", "nre_activityids", "nre_typologyids"];

const isEmptyText = (value: unknown) => value === "" || value === undefined || value === null;
const isGiven = (value: unknown) => !isEmptyText(value) && !(Array.isArray(value) && value.length === 0);
const filter = (values: Values, test: (value: unknown, name: string) => boolean): Values =>
  Object.fromEntries(Object.entries(values).filter(([name, value]) => test(value, name)));

/** What a patient searches for. Values forced by the page's address win over the patient's own. */
export class SearchObject extends BaseModel<SearchFields> {
  preFilters: Values = {};
  originalQuery: Values = {};

  override defaults(): Partial<SearchFields> {
    return emptyCriteria();
  }

  clone(): SearchObject {
    const copy = new SearchObject(this.toJSON());
    copy.preFilters = { ...this.preFilters };
    copy.originalQuery = { ...this.originalQuery };
    return copy;
  }

  /** Only criteria. Addresses that were put together from missing answers spell them out, and would find nothing. */
  clean(values: Values): Values {
    const known = Object.entries(values).filter(([name]) => criterionNames.has(name));
    return Object.fromEntries(
      known.map(([name, value]) => [name, /^(null|undefined)$/.test(String(value)) ? "" : value]),
    );
  }

  load(values: Values = {}, prefilters: Values = {}): void {
    this.preFilters = filter(this.clean(prefilters), (value) => isGiven(value) && value !== 0);
    this.originalQuery = this.clean(values);
    this.set({ ...this.originalQuery, ...this.preFilters });
  }

  loadPrefilter(values: Values): void {
    this.preFilters = filter(this.clean(values), (value) => !isEmptyText(value));
    this.set(this.preFilters);
  }

  resetAndLoad(values?: Values, prefilters?: Values): void {
    this.set(emptyCriteria());
    this.load(values, prefilters);
  }

  /** The criteria as the platform's lists and slot searches take them; a forced value is sent even when left out. */
  getFiltersToSearch(leftOut: readonly string[] = [], asLists = false, withPrescription = false): Values {
    const { preFilters } = this;
    const wanted = Object.entries(this.clean(this.toJSON()))
      .filter(([name]) => Object.hasOwn(preFilters, name) || !leftOut.includes(name))
      .map(([name, own]) => {
        const value = Object.hasOwn(preFilters, name) ? preFilters[name] : own;
        return [name, asLists && !Array.isArray(value) ? [value] : value];
      });
    const filters: Values = Object.fromEntries(wanted);
    if (withPrescription && !realEmpty(this.get("prescription_code"))) Object.assign(filters, this.prescribed());
    for (const name of neverSent) delete filters[name];
    return filters;
  }

  toQuerystring(): string {
    return encodeFormData(this.attributes);
  }

  toQuerystringNotEmpty(): string {
    const given = filter(this.attributes, (value) => isGiven(typeof value === "string" ? value.trim() : value));
    return encodeFormData(given).replaceAll("+", "%20");
  }

  private prescribed(): Values {
    const { nre_activityids: activities, nre_typologyids: typologies } = this.preFilters;
    const several = (list: unknown): list is List => Array.isArray(list) && list.length > 1;
    const single = (list: unknown) => (Array.isArray(list) ? list[0] : list);
    return {
      ...(isGiven(activities) && { activityid: several(activities) ? activities : single(activities) }),
      ...(isGiven(typologies) &&
        (several(typologies) ? { typologyids: typologies } : { typologyid: single(typologies) })),
    };
  }
}
