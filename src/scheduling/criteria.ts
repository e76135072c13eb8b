import type { SearchFields } from "../records/search-object.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";

type CriterionFieldName = keyof SearchFields;

/** The criteria of a booking, grouped by what they are about. The names are those in the URL. */
export const CRITERIA_GROUPS = {
  patient: ["userid", "cache_group"],
  service: [
    "typologyid",
    "typologyTitle",
    "activityid",
    "activityTitle",
    "activity_legacyid",
    "activity_consumerid",
    "typology_consumerid",
    "all_typologyids",
    "all_activityids",
    "bundle_activityid",
  ],
  insurance: ["insuranceid", "insurance_title", "insurance_tags", "insurance_legacyid", "insurance_consumerid"],
  location: [
    "areaid",
    "areaTitle",
    "area_consumerid",
    "province",
    "region",
    "localization",
    "latitude",
    "longitude",
    "searchByAddress",
  ],
  doctor: ["resourceid", "resourceName", "resource_consumerid"],
  day: ["start_date", "init_start_date"],
  hours: ["minTime", "maxTime"],
} as const satisfies Record<string, readonly CriterionFieldName[]>;

export type CriteriaGroupName = keyof typeof CRITERIA_GROUPS;
export type CriteriaFields = Partial<Record<CriterionFieldName, unknown>>;

export interface BookingDraftCriterion {
  fields: CriteriaFields;
  /**
   * The app has replaced the user's choice: by the only option, or by nothing if the choice is not available. The
   * user's own choice returns as soon as it is available again.
   */
  isPrefilled: boolean;
  /** What the user had chosen before the app prefilled the criterion. */
  userChoice: CriteriaFields;
  /**
   * The insurance comes from the link that opened the app. The sender of the link may have another insurance than the
   * patient.
   */
  isFromLink?: boolean;
  /** Ids of patients who were chosen before this one. URLs in the browser's history still contain them. */
  replacedPatientIds?: string[];
}

export type BookingDraftCriteria = Partial<Record<CriteriaGroupName, BookingDraftCriterion>>;

/**
 * An event that changes a criterion:
 * - `choose`: the user has chosen a value.
 * - `prefill`: the app prefills the only option, or clears a choice that is not available.
 * - `restore`: there are several options again.
 * - `follow`: the user has opened a URL with criteria.
 *
 * | before | event | criterion afterwards | the user's own choice afterwards |
 * |---|---|---|---|
 * | any | choose A | A | A |
 * | A | prefill B | B, prefilled | A |
 * | B, prefilled | prefill C | C, prefilled | A |
 * | B, prefilled | restore | A | A |
 * | any | follow a URL with the same value | unchanged | unchanged |
 * | any | follow a URL with another value, or without | value of the URL | value of the URL |
 * | any | follow a URL for another service, or without criteria | value of the URL | value of the URL |
 * | patient A | follow a URL for the same service without a patient | A | A |
 * | patient A, who replaced B | follow a URL for the same service with patient B | A | A |
 */
export type CriterionEvent =
  | { type: "choose" | "prefill"; group: CriteriaGroupName; fields: CriteriaFields }
  | { type: "restore"; group: CriteriaGroupName }
  | { type: "follow"; criteria: CriteriaFields; isInsuranceFromLink?: boolean };

const pickNonEmptyCriteria = (fields: CriteriaFields, names: readonly CriterionFieldName[]): CriteriaFields =>
  Object.fromEntries(names.filter((name) => !realEmpty(fields[name])).map((name) => [name, fields[name]]));

/**
 * Returns a text that is equal for equal criteria. Ignores `init_start_date`. Also ignores titles and names, because
 * they may be missing or translated.
 */
export const getCriteriaKey = (fields: CriteriaFields): string =>
  Object.entries(fields)
    .filter(([name]) => !/title|name$|^init_/i.test(name))
    .map(([name, value]) => `${name}=${[value].flat().map(String)}`)
    .sort()
    .join("&");

const getReplacedPatientIds = (
  previousCriterion: BookingDraftCriterion | undefined,
  { userid }: CriteriaFields,
): string[] =>
  [...(previousCriterion?.replacedPatientIds ?? []), String(previousCriterion?.fields.userid ?? "")].filter(
    (id) => id !== "" && id !== String(userid),
  );

const isInsuranceStillFromLink = (
  previousCriterion: BookingDraftCriterion | undefined,
  { insuranceid }: CriteriaFields,
  event: CriterionEvent,
): boolean | undefined =>
  event.type === "follow"
    ? event.isInsuranceFromLink
    : previousCriterion?.isFromLink && String(previousCriterion.fields.insuranceid) === String(insuranceid);

const getUserChoice = (criterion: BookingDraftCriterion | undefined): CriteriaFields => criterion?.userChoice ?? {};

function getCriterionAfterEvent(
  previousCriterion: BookingDraftCriterion | undefined,
  names: readonly CriterionFieldName[],
  event: CriterionEvent,
): BookingDraftCriterion {
  if (event.type === "restore")
    return {
      fields: getUserChoice(previousCriterion),
      isPrefilled: false,
      userChoice: getUserChoice(previousCriterion),
    };
  const fields = pickNonEmptyCriteria(event.type === "follow" ? event.criteria : event.fields, names);
  if (event.type === "prefill") return { fields, isPrefilled: true, userChoice: getUserChoice(previousCriterion) };
  if (
    event.type === "follow" &&
    previousCriterion &&
    getCriteriaKey(previousCriterion.fields) === getCriteriaKey(fields)
  )
    return previousCriterion;
  const criterion: BookingDraftCriterion = { fields, isPrefilled: false, userChoice: fields };
  if (isInsuranceStillFromLink(previousCriterion, fields, event)) criterion.isFromLink = true;
  if (event.type === "choose")
    return event.group === "patient"
      ? { ...criterion, replacedPatientIds: getReplacedPatientIds(previousCriterion, fields) }
      : criterion;
  // Keeps the list of replaced patients when the new patient comes from a URL, for example after a registration.
  const replacedPatientIds = previousCriterion?.replacedPatientIds?.filter((id) => id !== String(fields.userid));
  return replacedPatientIds ? { ...criterion, replacedPatientIds } : criterion;
}

const getServiceKey = (fields: CriteriaFields): string =>
  getCriteriaKey(pickNonEmptyCriteria(fields, ["activityid", "all_activityids"]));

/** Like `getServiceKey`, but also recognises a service that a link names by the clinic's own number. */
export const getServiceKeyFromAnyId = (fields: CriteriaFields = {}): string =>
  getServiceKey(fields) || getCriteriaKey(pickNonEmptyCriteria(fields, ["activity_legacyid", "activity_consumerid"]));

const CRITERION_NAMES_EXCEPT_PATIENT_AND_TIME = [
  ...CRITERIA_GROUPS.service,
  ...CRITERIA_GROUPS.insurance,
  ...CRITERIA_GROUPS.location,
  ...CRITERIA_GROUPS.doctor,
];

/**
 * Whether a URL starts a new search. The draft's older criteria are ignored then, because otherwise choices that are
 * not in the URL would return.
 */
const isUrlForNewSearch = ({ service }: BookingDraftCriteria, criteria: CriteriaFields): boolean =>
  CRITERION_NAMES_EXCEPT_PATIENT_AND_TIME.every((name) => realEmpty(criteria[name])) ||
  getServiceKey(criteria) !== getServiceKey(service?.fields ?? {});

/**
 * Whether a URL is older than the choice of the patient, for example after going back in the browser's history. Such a
 * URL contains no patient, or a patient who was replaced since.
 */
const isUrlOlderThanChosenPatient = ({ patient, service }: BookingDraftCriteria, criteria: CriteriaFields): boolean =>
  patient !== undefined &&
  (realEmpty(criteria.userid) || Boolean(patient.replacedPatientIds?.includes(String(criteria.userid)))) &&
  getServiceKeyFromAnyId(criteria) !== "" &&
  getServiceKeyFromAnyId(criteria) === getServiceKeyFromAnyId(service?.fields);

export function getDraftCriteriaAfterEvent(
  draftCriteria: BookingDraftCriteria,
  event: CriterionEvent,
): BookingDraftCriteria {
  const changedGroups = event.type === "follow" ? (Object.keys(CRITERIA_GROUPS) as CriteriaGroupName[]) : [event.group];
  const previousCriteria =
    event.type === "follow" && isUrlForNewSearch(draftCriteria, event.criteria) ? {} : draftCriteria;
  const entries = changedGroups.map((name) => [
    name,
    getCriterionAfterEvent(previousCriteria[name], CRITERIA_GROUPS[name], event),
  ]);
  const next: BookingDraftCriteria = { ...draftCriteria, ...Object.fromEntries(entries) };
  const keepsPatient = event.type === "follow" && isUrlOlderThanChosenPatient(draftCriteria, event.criteria);
  return keepsPatient ? { ...next, patient: draftCriteria.patient } : next;
}

/** Returns the criteria with the user's own choices instead of the values that the app has prefilled. */
export function replacePrefilledWithUserChoices<Fields extends object>(
  draftCriteria: BookingDraftCriteria,
  criteria: Fields,
): Fields {
  const prefilledGroups = (Object.keys(CRITERIA_GROUPS) as CriteriaGroupName[]).filter(
    (name) => draftCriteria[name]?.isPrefilled,
  );
  const otherCriteria = omitKeys(
    criteria as Record<string, unknown>,
    prefilledGroups.flatMap((name) => [...CRITERIA_GROUPS[name]]),
  );
  return Object.assign(otherCriteria, ...prefilledGroups.map((name) => draftCriteria[name]?.userChoice)) as Fields;
}
