/*
 * Describes the questions a search can ask as plain data: which entities they load, how fields of
 * the platform's records map to list items, which of those fields enter the search, and which
 * texts and icons belong to them. The two mapping helpers build the `keys`, the label table and
 * the field lists supply the shared parts, and `criterionDefinitions` assembles and copies all of
 * it. A caller works on its own copy, so it may fill in or replace parts without affecting the
 * next call. The labels and field lists at module level are only read.
 */
import { declareTranslationKeys } from "../../../translations/translator.ts";
import { COMBINED_CRITERION, DOUBLE_CRITERION, SINGLE_CRITERION } from "./constants.ts";
import type {
  CatalogueEntity,
  CriterionDefinition,
  CriterionFieldMapping,
  CriterionLabels,
  CriterionName,
} from "./criterion-types.ts";

/** Maps a field whose value is part of the search. */
const createSearchFieldMapping = (
  key_logic: string,
  key_ui: string,
  key_entity?: CatalogueEntity,
): CriterionFieldMapping => ({
  key_logic,
  key_ui,
  useInSearchObject: true,
  ...(key_entity && { key_entity }),
});
/** Maps a field that only the list uses. The search does not contain its value. */
const createDisplayFieldMapping = (
  key_logic: string,
  key_ui: string,
  key_entity?: CatalogueEntity,
): CriterionFieldMapping => ({
  ...createSearchFieldMapping(key_logic, key_ui, key_entity),
  useInSearchObject: false,
});

/**
 * The strings go through `declareTranslationKeys`, so they are keys to look up rather than final
 * text. `Record` makes the type check fail if a criterion has no entry. The three place questions
 * share their title, both main placeholders and `name`, so they read as the same question. They
 * differ in the input placeholder and, for provinces and regions, in the text for searching all
 * areas of one group. Dates and times use one text whether they are compulsory or not.
 */
const labels: Record<CriterionName, CriterionLabels> = declareTranslationKeys({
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
 * Comma-separated field lists for the `fields` parameter of an entity's request. An entry here
 * only makes a field part of the raw record, as with `price`; it takes a mapping in `keys` as well
 * to carry it into a list item or the search. The areas list must not end with a comma, since the
 * definitions for provinces and regions append to it: `areaid,areaTitle,areaAddress` becomes
 * `areaid,areaTitle,areaAddress,province`, so that an area also carries the province it belongs
 * to.
 */
const FETCHED_FIELDS = {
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
 * The area half of both two-level place questions. The third argument ties the mappings to
 * `areas`, because `id` and `title` also occur for the province or region, and without the entity
 * the two mappings for `id` could not be told apart. The plain `areas` question loads one entity
 * and needs no such mark. `structuredClone` keeps shared references within one call, so in one
 * result both questions hold the same two mapping objects: replace a mapping with a changed copy
 * instead of writing to it, or the other question changes too.
 */
const AREA_FIELD_MAPPINGS = [
  createSearchFieldMapping("areaid", "id", "areas"),
  createSearchFieldMapping("areaTitle", "title", "areas"),
];

/**
 * One definition per name. In the two-level ones, `entities` lists the group first and then its
 * members, and the keys of `additionalFetchParams` are these entities. Provinces and regions use a
 * single field as both `id` and `title`, of which only the `id` mapping enters the search. Dates
 * also map `start_date` twice, once for the search and once as the title. `timeid` serves the list
 * only: a part from 420 to 780 is searched by `minTime` and `maxTime`. `staticData` for times
 * starts empty. Activities and the combined criterion are the ones with `forcedCompulsory` set.
 */
type CriterionDefinitions = Record<CriterionName, CriterionDefinition>;

/** Creates the definitions of all criteria. Each call returns new objects, because the caller may change them. */
export const criterionDefinitions = (): CriterionDefinitions =>
  structuredClone<CriterionDefinitions>({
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
        createSearchFieldMapping("insuranceid", "id"),
        createSearchFieldMapping("insurance_title", "title"),
        createDisplayFieldMapping("kivNotice", "description"),
        createDisplayFieldMapping("tags", "tags"),
        createSearchFieldMapping("insurance_tags", "insurance_tags"),
        createDisplayFieldMapping("kivBookability", "bookability"),
      ],
      labels: labels.insurances,
      icon: ["ShieldLight"],
      forcedCompulsory: false,
      additionalFetchParams: { insurances: { fields: FETCHED_FIELDS.insurances } },
    },
    resources: {
      name: "resources",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [
        createSearchFieldMapping("resourceid", "id"),
        createSearchFieldMapping("resourceName", "title"),
        createSearchFieldMapping("resource_notes", "notes"),
        createDisplayFieldMapping("kivNotice", "description"),
        createDisplayFieldMapping("kivBookability", "bookability"),
      ],
      labels: labels.resources,
      icon: ["UserDoctorLight"],
      forcedCompulsory: false,
      additionalFetchParams: { resources: { fields: FETCHED_FIELDS.resources } },
    },
    areas: {
      name: "areas",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [createSearchFieldMapping("areaid", "id"), createSearchFieldMapping("areaTitle", "title")],
      labels: labels.areas,
      icon: ["BuildingLight"],
      forcedCompulsory: false,
      additionalFetchParams: { areas: { fields: FETCHED_FIELDS.areas } },
    },
    activities: {
      name: "activities",
      type: DOUBLE_CRITERION,
      entities: ["typologies", "activities"],
      keys: [
        createSearchFieldMapping("typologyid", "id", "typologies"),
        createSearchFieldMapping("typologyTitle", "title", "typologies"),
        createDisplayFieldMapping("description", "description", "typologies"),
        createSearchFieldMapping("activityid", "id", "activities"),
        createSearchFieldMapping("activityTitle", "title", "activities"),
        createDisplayFieldMapping("kivNotice", "description", "activities"),
        createDisplayFieldMapping("kivBookability", "bookability", "activities"),
        createDisplayFieldMapping("isHiddenArea", "isHiddenArea", "activities"),
        createDisplayFieldMapping("synonyms", "synonyms", "activities"),
        createDisplayFieldMapping("setid", "bundle_setid", "activities"),
      ],
      labels: labels.activities,
      icon: ["ClipboardLight"],
      forcedCompulsory: true,
      additionalFetchParams: {
        typologies: { fields: FETCHED_FIELDS.typologies },
        activities: { include_activity_web_titles: 1, fields: FETCHED_FIELDS.activities },
      },
    },
    times: {
      name: "times",
      type: SINGLE_CRITERION,
      entities: [],
      keys: [
        createSearchFieldMapping("minTime", "minTime"),
        createSearchFieldMapping("maxTime", "maxTime"),
        createDisplayFieldMapping("timeid", "id"),
        createDisplayFieldMapping("timeTitle", "title"),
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
      keys: [createSearchFieldMapping("start_date", "start_date"), createDisplayFieldMapping("start_date", "title")],
      labels: labels.dates,
      icon: ["CalendarLight"],
      forcedCompulsory: false,
      additionalFetchParams: {},
    },
    provinces_areas: {
      name: "provinces_areas",
      type: DOUBLE_CRITERION,
      entities: ["provinces", "areas"],
      keys: [
        createSearchFieldMapping("province", "id", "provinces"),
        createDisplayFieldMapping("province", "title", "provinces"),
        ...AREA_FIELD_MAPPINGS,
      ],
      labels: labels.provinces_areas,
      icon: ["BuildingLight"],
      forcedCompulsory: false,
      additionalFetchParams: {
        provinces: { fields: "province" },
        areas: { fields: `${FETCHED_FIELDS.areas},province` },
      },
    },
    regions_areas: {
      name: "regions_areas",
      type: DOUBLE_CRITERION,
      entities: ["regions", "areas"],
      keys: [
        createSearchFieldMapping("region", "id", "regions"),
        createDisplayFieldMapping("region", "title", "regions"),
        ...AREA_FIELD_MAPPINGS,
      ],
      labels: labels.regions_areas,
      icon: ["BuildingLight"],
      forcedCompulsory: false,
      additionalFetchParams: { regions: { fields: "region" }, areas: { fields: `${FETCHED_FIELDS.areas},region` } },
    },
  });
