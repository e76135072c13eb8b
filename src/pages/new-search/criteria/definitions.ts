/*
 * Holds the starting definition of each search criterion: its labels, its icon, its field mappings
 * and the parameters for fetching its list. Two small helpers build the mappings, and the labels
 * and field lists are built once, when the module loads. Each call to `criterionDefinitions` then
 * puts these parts together and deep-copies the result, so callers can change their records
 * without touching the shared parts. When a list arrives, the mappings turn platform records into
 * list items, and the ones marked for the search also name the search fields. A mapping and the
 * matching field list therefore have to change together.
 */
import { phraseKeys } from "../../../phrases/translator.ts";
import { COMBINED_CRITERION, DOUBLE_CRITERION, SINGLE_CRITERION } from "./constants.ts";
import type { CriterionDefinition, CriterionKey, CriterionLabels, CriterionName, Entity } from "./types.ts";

/** A key whose value goes into the search. */
const sent = (key_logic: string, key_ui: string, key_entity?: Entity): CriterionKey => ({
  key_logic,
  key_ui,
  useInSearchObject: true,
  ...(key_entity && { key_entity }),
});
/** A key that only the list shows. */
const shown = (key_logic: string, key_ui: string, key_entity?: Entity): CriterionKey => ({
  ...sent(key_logic, key_ui, key_entity),
  useInSearchObject: false,
});

/**
 * These are keys and not finished texts: `placeholderTitle` and the item builders pass them to `t`
 * when they need a title. `compulsory` decides which of the two placeholders `placeholderTitle`
 * takes, and the not compulsory one also becomes the "no selection" item at the top of a list.
 * `notCompulsorySubdataPlaceholder` titles the entry for a whole group, which
 * `createGroupedListContent` adds only for provinces and regions. The `Record` type makes a new
 * criterion name fail to compile until it has labels here.
 */
const labels: Record<CriterionName, CriterionLabels> = phraseKeys({
  COMBINED_CRITERION: {
    title: "Combined",
    compulsoryPlaceholder: "Select combined",
    notCompulsoryPlaceholder: "Select combined",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "Search in combined",
    name: "Combined",
  },
  insurances: {
    title: "Which insurances?",
    compulsoryPlaceholder: "Select Insurance",
    notCompulsoryPlaceholder: "Select an insurance",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "Kiv Search Insurance Placeholder",
    name: "Insurances",
  },
  resources: {
    title: "Which Person",
    compulsoryPlaceholder: "Please select the resource",
    notCompulsoryPlaceholder: "Select All Resources",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "Kiv Search Resource Placeholder",
    name: "Kiv Criteria Combined Resources",
  },
  areas: {
    title: "Where to Reserve",
    compulsoryPlaceholder: "Select an Area",
    notCompulsoryPlaceholder: "Select the Area",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "Kiv Search Area Placeholder",
    name: "Kiv Criteria Combined Areas",
  },
  activities: {
    title: "What to Reserve",
    compulsoryPlaceholder: "Select",
    notCompulsoryPlaceholder: "Select",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "Kiv Search Activities Placeholder",
    name: "Kiv Criteria Combined Activities",
  },
  times: {
    title: "Time Preferences",
    compulsoryPlaceholder: "As soon as possible",
    notCompulsoryPlaceholder: "As soon as possible",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "",
    name: "Time",
  },
  dates: {
    title: "Date Preferences",
    compulsoryPlaceholder: "As soon as possible",
    notCompulsoryPlaceholder: "As soon as possible",
    notCompulsorySubdataPlaceholder: "",
    inputPlaceholder: "",
    name: "Date",
  },
  provinces_areas: {
    title: "Where to Reserve",
    compulsoryPlaceholder: "Select an Area",
    notCompulsoryPlaceholder: "Select the Area",
    notCompulsorySubdataPlaceholder: "Search All Areas In Province",
    inputPlaceholder: "Kiv Search Area And Province",
    name: "Kiv Criteria Combined Areas",
  },
  regions_areas: {
    title: "Where to Reserve",
    compulsoryPlaceholder: "Select an Area",
    notCompulsoryPlaceholder: "Select the Area",
    notCompulsorySubdataPlaceholder: "Search All Areas In Region",
    inputPlaceholder: "Kiv Search Area And Region",
    name: "Kiv Criteria Combined Areas",
  },
});

/**
 * The fields to request for each list, as one comma-separated text without spaces. A field that
 * has a mapping becomes a property of the item; one without a mapping can be read only from the
 * item's `raw` record. Some fields are needed to build the list itself: `typologyid` in
 * `activities` puts each service under its group, and `isActivityWebTitle` tells synonym records
 * from real services. If `typologyid` were left out, all services would be collected under an
 * empty group id and the groups would have no items.
 */
const fieldLists = {
  insurances:
    "insuranceid,insurance_title,kivNotice,tags,insurance_tags,isHiddenResource,kivBookability,kivBookabilityOptions,prescription_code_enabled,show_summary_page,res_custom_policy",
  resources:
    "resourceid,resourceName,kivNotice,kivBookability,isHiddenResourceByTypology,isHiddenResourceByInsurance,isAuxiliary",
  areas: "areaid,areaTitle,areaAddress",
  typologies: "typologyid,typologyTitle,description",
  activities:
    "id,activityid,activityTitle,typologyid,kivNotice,kivBookability,kivBookabilityOptions,res_custom_policy,synonyms,show_summary_page,isActivityWebTitle,isHiddenResource,isHiddenResourceByActivity,isHiddenResourceByInsurance,isHiddenArea,price,isHiddenPriceByInsurance,tags,setid",
};

/**
 * Used by both grouped location criteria. The entity is needed here because
 * `createGroupedListContent` picks the mappings of each level by `key_entity`; without it,
 * locations would get neither an id nor a title. The record `{ areaid: 7, areaTitle: "Centre" }`
 * becomes an item with the id "7" and the title "Centre". `structuredClone` keeps shared
 * references within one call, so a change to one of these mappings in `provinces_areas` also shows
 * in `regions_areas` of the same result.
 */
const areaKeys = [sent("areaid", "id", "areas"), sent("areaTitle", "title", "areas")];

/**
 * Has an entry for every criterion name, so a lookup by name cannot miss. Entries must be plain
 * data, because `structuredClone` throws on functions. Within `keys`, the group's mappings come
 * before those of its items: `idKeyLogic` without an entity returns the first match, so
 * `provinces_areas` gives `province`, and `areaid` only if "areas" is passed. One platform field
 * may fill two item fields: `start_date` is both the value for the search and the title of a date.
 * For `times` the search gets `minTime` and `maxTime`, while `timeid` only identifies the item in
 * the list.
 */
type Definitions = Record<CriterionName, CriterionDefinition>;

/** Every question that a search may ask. Each call gives new records, which the build may change. */
export const criterionDefinitions = (): Definitions =>
  structuredClone<Definitions>({
    COMBINED_CRITERION: {
      name: COMBINED_CRITERION,
      type: COMBINED_CRITERION,
      entities: [],
      keys: [],
      labels: labels.COMBINED_CRITERION,
      icon: [],
      forcedCompulsory: true,
      additionalFetchParams: {},
    },
    insurances: {
      name: "insurances",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [
        sent("insuranceid", "id"),
        sent("insurance_title", "title"),
        shown("kivNotice", "description"),
        shown("tags", "tags"),
        sent("insurance_tags", "insurance_tags"),
        shown("kivBookability", "bookability"),
      ],
      labels: labels.insurances,
      icon: ["ShieldLight"],
      forcedCompulsory: false,
      additionalFetchParams: { insurances: { fields: fieldLists.insurances } },
    },
    resources: {
      name: "resources",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [
        sent("resourceid", "id"),
        sent("resourceName", "title"),
        sent("resource_notes", "notes"),
        shown("kivNotice", "description"),
        shown("kivBookability", "bookability"),
      ],
      labels: labels.resources,
      icon: ["UserDoctorLight"],
      forcedCompulsory: false,
      additionalFetchParams: { resources: { fields: fieldLists.resources } },
    },
    areas: {
      name: "areas",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [sent("areaid", "id"), sent("areaTitle", "title")],
      labels: labels.areas,
      icon: ["BuildingLight"],
      forcedCompulsory: false,
      additionalFetchParams: { areas: { fields: fieldLists.areas } },
    },
    activities: {
      name: "activities",
      type: DOUBLE_CRITERION,
      entities: ["typologies", "activities"],
      keys: [
        sent("typologyid", "id", "typologies"),
        sent("typologyTitle", "title", "typologies"),
        shown("description", "description", "typologies"),
        sent("activityid", "id", "activities"),
        sent("activityTitle", "title", "activities"),
        shown("kivNotice", "description", "activities"),
        shown("kivBookability", "bookability", "activities"),
        shown("isHiddenArea", "isHiddenArea", "activities"),
        shown("synonyms", "synonyms", "activities"),
        shown("setid", "bundle_setid", "activities"),
      ],
      labels: labels.activities,
      icon: ["ClipboardLight"],
      forcedCompulsory: true,
      additionalFetchParams: {
        typologies: { fields: fieldLists.typologies },
        activities: { include_activity_web_titles: 1, fields: fieldLists.activities },
      },
    },
    times: {
      name: "times",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [
        sent("minTime", "minTime"),
        sent("maxTime", "maxTime"),
        shown("timeid", "id"),
        shown("timeTitle", "title"),
      ],
      labels: labels.times,
      icon: ["ClockLight"],
      forcedCompulsory: false,
      additionalFetchParams: {},
      staticData: [],
    },
    dates: {
      name: "dates",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [sent("start_date", "start_date"), shown("start_date", "title")],
      labels: labels.dates,
      icon: ["CalendarLight"],
      forcedCompulsory: false,
      additionalFetchParams: {},
    },
    provinces_areas: {
      name: "provinces_areas",
      type: DOUBLE_CRITERION,
      entities: ["provinces", "areas"],
      keys: [sent("province", "id", "provinces"), shown("province", "title", "provinces"), ...areaKeys],
      labels: labels.provinces_areas,
      icon: ["BuildingLight"],
      forcedCompulsory: false,
      additionalFetchParams: { provinces: { fields: "province" }, areas: { fields: `${fieldLists.areas},province` } },
    },
    regions_areas: {
      name: "regions_areas",
      type: DOUBLE_CRITERION,
      entities: ["regions", "areas"],
      keys: [sent("region", "id", "regions"), shown("region", "title", "regions"), ...areaKeys],
      labels: labels.regions_areas,
      icon: ["BuildingLight"],
      forcedCompulsory: false,
      additionalFetchParams: { regions: { fields: "region" }, areas: { fields: `${fieldLists.areas},region` } },
    },
  });
