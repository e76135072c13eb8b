import { catalogue } from "../demo/catalogue.ts";
import { mayManage, mayUseBackOffice, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { type Call, type Endpoint, rest } from "../kernel/endpoint.ts";
import { type Fields, flag, isRecord, text, texts } from "../kernel/fields.ts";
import { DAY, startOfDay } from "../kernel/time.ts";
import { appointments } from "./appointments-store.ts";
import { criteriaFields } from "./criteria.ts";
import { refuseCrowd } from "./crowds.ts";
import { requestWay } from "./request-way.ts";
import { slotWriter } from "./slot-record.ts";
import { type FoundSlot, firstDayWanted, slotFinder } from "./slot-search.ts";
import { findSolutions } from "./solutions.ts";

const searchFields = `${criteriaFields} mergerType localization distance orders searchid providerSessionId bypass_availabilities_fallback prefiltered_area prefiltered_reseource prescription_priority return_reserved`;

/** Whoever moves an appointment searches with its id alone. */
const movedCriteria = ({ clinic, person: caller }: Call, criteria: Fields): Fields => {
  const resid = text(criteria.reservationid);
  if (!resid) return criteria;
  const one = appointments(clinic).get(resid);
  const patient = one && people(clinic).get(one.userid);
  if (!one || !caller || !patient || !mayManage(caller, patient)) throw refusal("We could not find this appointment.");
  return {
    ...criteria,
    activityid: text(criteria.activityid) || one.activityid,
    insuranceid: text(criteria.insuranceid) || one.insuranceid,
  };
};

const isOldTime = ({ clinic }: Call, { reservationid }: Fields, slot: FoundSlot) => {
  const one = appointments(clinic).get(text(reservationid));
  return one?.start === slot.start && one.resourceid === slot.resourceid;
};

const searchid = (criteria: Fields, next: number) => `${texts(criteria.areaid).join("_") || "all"}-${next}`;

/** The day after the last one that the named search has shown; only for a search without a day of its own. */
const nextDay = (criteria: Fields) =>
  text(criteria.start_date) ? undefined : Number(text(criteria.searchid).split("-").at(-1)) || undefined;

const findWeek = (call: Call, criteria: Fields) =>
  slotFinder(call, criteria)
    .nextWeek(nextDay(criteria) ?? firstDayWanted(call.clinic, criteria))
    .filter((slot) => !isOldTime(call, criteria, slot));

/** What the embedding page forced and may be given up when nothing is free there. */
const widened = ({ clinic }: Call, criteria: Fields): Fields | undefined => {
  const fallback = clinic.settings.searchAvailabilitiesFallback;
  const allowed = isRecord(fallback) && flag(fallback.enabled) && !flag(criteria.bypass_availabilities_fallback);
  const given = [
    ...(flag(criteria.prefiltered_area) ? ["areaid"] : []),
    ...(flag(criteria.prefiltered_reseource) ? ["resourceid"] : []),
  ].filter((name) => texts(criteria[name]).length);
  return allowed && given.length ? { ...criteria, ...Object.fromEntries(given.map((name) => [name, ""])) } : undefined;
};

/** Facts beside the list: another insurance worth a look, or that this is arranged by request. */
const additionalData = ({ clinic }: Call, criteria: Fields): Fields => {
  const { activities, insurances } = catalogue(clinic);
  const activity = activities.find((one) => texts(criteria.activityid).includes(one.activityid));
  const insurance = insurances.find((one) => one.insuranceid === text(criteria.insuranceid));
  const other = insurances.find((one) => one.insuranceid === insurance?.comparedWith);
  const byRequest = activity?.byRequest ? activity : insurance?.byRequest ? { byRequest: true, ownForm: false } : null;
  return {
    ...(byRequest ? { ...requestWay(clinic, byRequest), from_fallback: 0 } : {}),
    ...(other && activity && !activity.byRequest && !other.without.includes(activity.typologyid)
      ? {
          insurance_comparison_insuranceid: other.insuranceid,
          insurance_comparison_insurance_title: other.insurance_title,
          insurance_comparison_isHiddenResource: other.hidesDoctor ? 1 : 0,
          insurance_comparison_is_deferred: other.byRequest ? 1 : 0,
        }
      : {}),
  };
};

const writer = ({ clinic, lang, person }: Call) =>
  slotWriter(clinic, lang, person !== undefined && mayUseBackOffice(person));

const serviceNames = [
  "activityid",
  "activity_legacyid",
  "activity_consumerid",
  "typologyid",
  "typologyids",
  "typology_consumerid",
];

export const availabilities: Endpoint[] = [
  rest("GET", "availabilities", "anyone", { accepts: searchFields }, (call) => {
    const criteria = movedCriteria(call, call.data);
    if (!serviceNames.some((name) => texts(criteria[name]).length)) throw refusal("Please choose a service.");
    refuseCrowd(call.clinic, "search", texts(criteria.activityid));
    const found = findWeek(call, criteria);
    const wider = found.length ? undefined : widened(call, criteria);
    const elsewhere = wider ? findWeek(call, wider) : [];
    const slots = found.length ? found : elsewhere;
    const last = slots[0] ? startOfDay(slots[0].start) + 7 * DAY : firstDayWanted(call.clinic, criteria);
    return ok(
      { results: { availabilities: slots.map(writer(call)) }, searchid: searchid(criteria, last) },
      { fallbacked: elsewhere.length ? 1 : 0, additional_data: additionalData(call, criteria) },
    );
  }),

  rest("POST", "availabilities", "anyone", { accepts: "activities nextResults", query: searchFields }, (call) => {
    const { solutions, nextResults } = findSolutions(call);
    const write = writer(call);
    return ok(
      {
        solutions: solutions.map(({ slots, ...solution }) => ({ ...solution, availabilities: slots.map(write) })),
        nextResults,
        searchid: searchid(call.data, nextResults),
      },
      solutions.length ? {} : { msg: "There is no day on which we can offer you all of these together." },
    );
  }),

  rest("POST", "surveys/ava_kiv_satisfaction/_response", "anyone", { accepts: "ava_kiv_choice_1 ava_kiv_text_1" }, () =>
    ok(),
  ),
];
