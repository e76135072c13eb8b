import type { SearchFields } from "../records/search-object.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";

type Criterion = keyof SearchFields;

/** What a visit is put together from, by the names under which the address carries it. */
export const questions = {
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
  place: [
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
} as const satisfies Record<string, readonly Criterion[]>;

export type Question = keyof typeof questions;
export type VisitFields = Partial<Record<Criterion, unknown>>;

export interface Answer {
  fields: VisitFields;
  /** The page gave it, since nothing else was possible: it ends as soon as there is a choice again. */
  isFilledIn: boolean;
  /** What the person had answered before the page filled it in; comes back when it fits again. */
  own: VisitFields;
  /** The insurance of the address that opened the app: whoever has sent it may pay in another way. */
  isOfLink?: boolean;
  /** The patients in whose place this one was chosen: addresses in the browser's history still name them. */
  inPlaceOf?: string[];
}

export type Answers = Partial<Record<Question, Answer>>;

/**
 * What can happen to an answer, and what then stands for it:
 *
 * | before | event | answer | the person's own |
 * |---|---|---|---|
 * | any | give A | A | A |
 * | A | fillIn B | B, filled in | A |
 * | B, filled in | fillIn C | C, filled in | A |
 * | B, filled in | open, as the list has a choice again | A, if it still fits | A |
 * | any | follow an address with the same answer | as it was | as it was |
 * | any | follow an address with another one, or without | that of the address | that of the address |
 * | any | follow an address for another service, or one that asks for nothing | that of the address | that of the address |
 * | patient A | follow an address for the same service that names no patient | A | A |
 * | patient A, given in place of B | follow an address for the same service that names B | A | A |
 */
export type AnswerEvent =
  | { type: "give" | "fillIn"; question: Question; fields: VisitFields }
  | { type: "open"; question: Question }
  | { type: "follow"; criteria: VisitFields; isPayerLinked?: boolean };

const given = (fields: VisitFields, names: readonly Criterion[]): VisitFields =>
  Object.fromEntries(names.filter((name) => !realEmpty(fields[name])).map((name) => [name, fields[name]]));

/** Titles may be missing, or be worded anew: two answers are the same when they name the same. */
export const identity = (fields: VisitFields): string =>
  Object.entries(fields)
    .filter(([name]) => !/title|name$|^init_/i.test(name))
    .map(([name, value]) => `${name}=${[value].flat().map(String)}`)
    .sort()
    .join("&");

const replaced = (before: Answer | undefined, { userid }: VisitFields): string[] =>
  [...(before?.inPlaceOf ?? []), String(before?.fields.userid ?? "")].filter(
    (id) => id !== "" && id !== String(userid),
  );

const isOfLink = (before: Answer | undefined, { insuranceid }: VisitFields, event: AnswerEvent): boolean | undefined =>
  event.type === "follow"
    ? event.isPayerLinked
    : before?.isOfLink && String(before.fields.insuranceid) === String(insuranceid);

const ownOf = (answer: Answer | undefined): VisitFields => answer?.own ?? {};

function answered(before: Answer | undefined, names: readonly Criterion[], event: AnswerEvent): Answer {
  if (event.type === "open") return { fields: ownOf(before), isFilledIn: false, own: ownOf(before) };
  const fields = given(event.type === "follow" ? event.criteria : event.fields, names);
  if (event.type === "fillIn") return { fields, isFilledIn: true, own: ownOf(before) };
  if (event.type === "follow" && before && identity(before.fields) === identity(fields)) return before;
  const answer: Answer = { fields, isFilledIn: false, own: fields };
  if (isOfLink(before, fields, event)) answer.isOfLink = true;
  if (event.type === "give")
    return event.question === "patient" ? { ...answer, inPlaceOf: replaced(before, fields) } : answer;
  // Whoever was registered for this visit comes by the address, and is still in place of the patients before.
  const inPlaceOf = before?.inPlaceOf?.filter((id) => id !== String(fields.userid));
  return inPlaceOf ? { ...answer, inPlaceOf } : answer;
}

const servicesOf = (fields: VisitFields): string => identity(given(fields, ["activityid", "all_activityids"]));

/** The same, also where a link names the service by the clinic's own number. */
export const linkedServicesOf = (fields: VisitFields = {}): string =>
  servicesOf(fields) || identity(given(fields, ["activity_legacyid", "activity_consumerid"]));

const wishes = [...questions.service, ...questions.insurance, ...questions.place, ...questions.doctor];

/** A person's wish that no list offered at present is not in the address, and must not come back in another search. */
const beginsAnew = ({ service }: Answers, criteria: VisitFields): boolean =>
  wishes.every((name) => realEmpty(criteria[name])) || servicesOf(criteria) !== servicesOf(service?.fields ?? {});

/** An address may be older than the choice of the patient, as in the browser's history. */
const isOlderThanPatient = ({ patient, service }: Answers, criteria: VisitFields): boolean =>
  patient !== undefined &&
  (realEmpty(criteria.userid) || Boolean(patient.inPlaceOf?.includes(String(criteria.userid)))) &&
  linkedServicesOf(criteria) !== "" &&
  linkedServicesOf(criteria) === linkedServicesOf(service?.fields);

export function changeAnswers(answers: Answers, event: AnswerEvent): Answers {
  const changed = event.type === "follow" ? (Object.keys(questions) as Question[]) : [event.question];
  const before = event.type === "follow" && beginsAnew(answers, event.criteria) ? {} : answers;
  const entries = changed.map((name) => [name, answered(before[name], questions[name], event)]);
  const next: Answers = { ...answers, ...Object.fromEntries(entries) };
  const keepsPatient = event.type === "follow" && isOlderThanPatient(answers, event.criteria);
  return keepsPatient ? { ...next, patient: answers.patient } : next;
}

/** The criteria with what the person had wanted in place of what a page has filled in. */
export function withoutFilledIn<Fields extends object>(answers: Answers, criteria: Fields): Fields {
  const filled = (Object.keys(questions) as Question[]).filter((name) => answers[name]?.isFilledIn);
  const left = omitKeys(
    criteria as Record<string, unknown>,
    filled.flatMap((name) => [...questions[name]]),
  );
  return Object.assign(left, ...filled.map((name) => answers[name]?.own)) as Fields;
}
