/*
 * Searches for free slots, either for one choice of service or for several services together. The
 * single search completes its criteria from a rescheduled appointment, asks the slot finder, and
 * may repeat the search without the location and doctor preset by the page. No search state is
 * kept here between requests: the `searchid` in each response carries the day from which the next
 * request continues. The last endpoint accepts a survey's answers and does nothing with them.
 */
import { catalogue } from "../demo/catalogue.ts";
import { mayManage, mayUseBackOffice, people } from "../demo/people.ts";
import { type Endpoint, type EndpointCall, rest } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, isRecord, toInteger, toText, toTextList } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { DAY_SECONDS, getStartOfDay } from "../kernel/time.ts";
import { appointments } from "./appointments-store.ts";
import { createBookabilityFields } from "./bookability.ts";
import { criteriaFields } from "./criteria.ts";
import { simulateOverload } from "./simulate-overload.ts";
import { createSlotRecordFactory } from "./slot-record.ts";
import { type BookableSlot, createSlotFinder, getDaysPerResponse, getSearchStart } from "./slot-search.ts";
import { findSolutions } from "./solutions.ts";

const slotSearchFields = `${criteriaFields} mergerType localization distance orders searchid providerSessionId bypass_availabilities_fallback prefiltered_area prefiltered_reseource prescription_priority return_reserved`;

/**
 * Adds the service of the appointment that is being rescheduled, because the app may send only the appointment's id.
 */
const addAppointmentCriteria = ({ clinic, person: user }: EndpointCall, criteria: Fields): Fields => {
  const resid = toText(criteria.reservationid);
  if (!resid) return criteria;
  const appointment = appointments(clinic).get(resid);
  const patient = appointment && people(clinic).get(appointment.userid);
  // An unknown appointment, a missing sign-in and a missing permission all give the same refusal,
  // so the caller cannot tell them apart.
  if (!appointment || !user || !patient || !mayManage(user, patient))
    throw refusal("We could not find this appointment.");
  // A service in the request takes precedence; the appointment's service only fills the gap.
  return {
    ...criteria,
    activityid: toText(criteria.activityid) || appointment.activityid,
  };
};

/**
 * Both the start and the doctor must match, so the same time with another doctor is still offered.
 * Without a known appointment the start is undefined, which equals no slot's start, and all slots
 * remain.
 */
const isSlotOfRescheduledAppointment = ({ clinic }: EndpointCall, { reservationid }: Fields, slot: BookableSlot) => {
  const appointment = appointments(clinic).get(toText(reservationid));
  return appointment?.start === slot.start && appointment.resourceid === slot.resourceid;
};

/**
 * For the locations 3 and 5 and the day 1767225600 the result is "3_5-1767225600". The day must
 * stay behind the last hyphen, because `getNextSearchDay` reads it from there. If that part is not
 * a number, the request counts as a first search.
 */
const createSearchid = (criteria: Fields, next: number) => `${toTextList(criteria.areaid).join("_") || "all"}-${next}`;

/**
 * Returns the day on which the search continues after the previous response, whose `searchid` contains this day.
 * Returns undefined for a first search, or if the criteria contain a date.
 */
const getNextSearchDay = (criteria: Fields) =>
  toText(criteria.start_date) ? undefined : Number(toText(criteria.searchid).split("-").at(-1)) || undefined;

/**
 * Slots are filtered after the finder has chosen them. If the only slot found is that of the
 * rescheduled appointment, the result is empty, and the caller may go on to the wider search.
 */
const findResponseSlots = (call: EndpointCall, criteria: Fields) =>
  createSlotFinder(call, criteria)
    .findNextSlots(getNextSearchDay(criteria) ?? getSearchStart(call.clinic, criteria))
    .filter((slot) => !isSlotOfRescheduledAppointment(call, criteria, slot));

/**
 * Removes the location and doctor that come from the page's URL, so that the search can find other slots. Returns
 * undefined if the URL contained neither, or if a wider search is not allowed.
 */
const removePresetLocationAndDoctor = ({ clinic }: EndpointCall, criteria: Fields): Fields | undefined => {
  const fallback = clinic.settings.searchAvailabilitiesFallback;
  // The clinic must have enabled the wider search, and the request must not bypass it.
  const isFallbackAllowed =
    isRecord(fallback) && isFlagOn(fallback.enabled) && !isFlagOn(criteria.bypass_availabilities_fallback);
  // A preset counts only if its flag is on and the field has a value. With both flags on but only
  // a location given, just `areaid` is cleared. The names are request parameters, so their
  // spelling must match `slotSearchFields`.
  const presetNames = [
    ...(isFlagOn(criteria.prefiltered_area) ? ["areaid"] : []),
    ...(isFlagOn(criteria.prefiltered_reseource) ? ["resourceid"] : []),
  ].filter((name) => toTextList(criteria[name]).length);
  return isFallbackAllowed && presetNames.length
    ? { ...criteria, ...Object.fromEntries(presetNames.map((name) => [name, ""])) }
    : undefined;
};

/**
 * Returns additional fields of a search response: how patients request a service that they cannot book online, and
 * another insurance for comparison.
 */
const createAdditionalData = ({ clinic }: EndpointCall, criteria: Fields): Fields => {
  const { activities, insurances } = catalogue(clinic);
  // If the request names several services, the first match in the catalogue's order is used.
  const activity = activities.find((activity) => toTextList(criteria.activityid).includes(activity.activityid));
  const insurance = insurances.find((insurance) => insurance.insuranceid === toText(criteria.insuranceid));
  const comparisonInsurance = insurances.find(
    (candidate) => candidate.insuranceid === insurance?.comparisonInsuranceid,
  );
  // The service's own setting comes first. If only the insurance requires a request, a small
  // substitute entry without the clinic's form takes its place.
  const requestOnlyEntry = activity?.byRequest
    ? activity
    : insurance?.byRequest
      ? { byRequest: true, usesClinicForm: false }
      : null;
  // The comparison is left out if the service itself needs a request or if the other insurance
  // excludes this type of service.
  return {
    ...(requestOnlyEntry ? { ...createBookabilityFields(clinic, requestOnlyEntry), from_fallback: 0 } : {}),
    ...(comparisonInsurance &&
    activity &&
    !activity.byRequest &&
    !comparisonInsurance.without.includes(activity.typologyid)
      ? {
          insurance_comparison_insurance_title: comparisonInsurance.insurance_title,
          insurance_comparison_isHiddenResource: comparisonInsurance.hidesDoctor ? 1 : 0,
          insurance_comparison_is_deferred: comparisonInsurance.byRequest ? 1 : 0,
        }
      : {}),
  };
};

/**
 * Visitors who are not signed in have no `person` and get the same records as users without
 * back-office rights.
 */
const createSlotRecordFactoryForUser = ({ clinic, lang, person }: EndpointCall) =>
  createSlotRecordFactory(clinic, lang, person !== undefined && mayUseBackOffice(person));

const serviceFieldNames = [
  "activityid",
  "activity_legacyid",
  "activity_consumerid",
  "typologyid",
  "typologyids",
  "typology_consumerid",
];

export const availabilityEndpoints: Endpoint[] = [
  rest("GET", "availabilities", "anyone", { accepts: slotSearchFields }, (call) => {
    // Must run before the check for a service, because a request for rescheduling may contain only
    // the appointment's id.
    const criteria = addAppointmentCriteria(call, call.data);
    if (!serviceFieldNames.some((name) => toTextList(criteria[name]).length)) throw refusal("Please choose a service.");
    simulateOverload(call.clinic, "search", toTextList(criteria.activityid));
    const matchingSlots = findResponseSlots(call, criteria);
    // The second search runs only if the first found nothing, so the two results are never mixed.
    const widerCriteria = matchingSlots.length ? undefined : removePresetLocationAndDoctor(call, criteria);
    const fallbackSlots = widerCriteria ? findResponseSlots(call, widerCriteria) : [];
    const slots = matchingSlots.length ? matchingSlots : fallbackSlots;
    // Counts from the day of the first slot found, not from the day requested. If a response
    // covers 7 days and the first slot is on the 6th, the next search starts on the 13th.
    const nextStart = slots[0]
      ? getStartOfDay(slots[0].start) + getDaysPerResponse(criteria) * DAY_SECONDS
      : getSearchStart(call.clinic, criteria);
    // Uses the original criteria even after a wider search, so the id still names the requested
    // locations. For location 4, 4 % 3 = 1 puts the id into `results`.
    const searchidField = { searchid: createSearchid(criteria, nextStart) };
    // Platforms may send this number in any of these three places. The location selects one of them.
    const searchidContainer = (["response", "results", "return"] as const)[toInteger(criteria.areaid) % 3];
    return ok(
      {
        results: {
          availabilities: slots.map(createSlotRecordFactoryForUser(call)),
          ...(searchidContainer === "results" && searchidField),
        },
        ...(searchidContainer === "return" && searchidField),
      },
      {
        fallbacked: fallbackSlots.length ? 1 : 0,
        additional_data: createAdditionalData(call, criteria),
        ...(searchidContainer === "response" && searchidField),
      },
    );
  }),

  rest("POST", "availabilities", "anyone", { accepts: "activities nextResults", query: slotSearchFields }, (call) => {
    const { solutions, nextResults } = findSolutions(call);
    // Created once, so that all solutions share the same language and viewing rights.
    const createSlotRecord = createSlotRecordFactoryForUser(call);
    // Finding no common day is not an error: the response is still successful, with an empty list
    // and a message.
    return ok(
      {
        solutions: solutions.map(({ slots, ...solution }) => ({
          ...solution,
          availabilities: slots.map(createSlotRecord),
        })),
        nextResults,
        searchid: createSearchid(call.data, nextResults),
      },
      solutions.length ? {} : { msg: "There is no day on which we can offer you all of these together." },
    );
  }),

  rest("POST", "surveys/ava_kiv_satisfaction/_response", "anyone", { accepts: "ava_kiv_choice_1 ava_kiv_text_1" }, () =>
    ok(),
  ),
];
