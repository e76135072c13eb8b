import { usesNewerPage } from "../core/config/front-ends.ts";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { untilNextVisit, type WindowValues } from "../core/memory/remembered.ts";
import { endOfLink } from "../core/navigation/page-address.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { keepFoundPrescription, keptPrescription, leavePrescribed } from "../records/prescription-search.ts";
import type { DeferredObject } from "../services/deferred.ts";
import type { UnfinishedWork } from "../shell/words-question.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { encodeFormData, encodeQuery } from "../utilities/query.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import {
  type AnswerEvent,
  type Answers,
  changeAnswers,
  type Question,
  questions,
  type VisitFields,
  withoutFilledIn,
} from "./answers.ts";
import type { KeptAnswers } from "./deferred/kept-answers.ts";
import type { Availability, SlotAnswer, Solution } from "./slot.ts";
import type { BookingData, BookingMode } from "./store/booking-state.ts";
import type { AreaSearchState } from "./store/state.ts";

/** A time that was chosen, as it was found: a later search may begin in another week, or ask for another insurance. */
export interface ChosenTime {
  id: Id;
  answers: SlotAnswer[];
  areaStates: Record<string, AreaSearchState>;
  /** In which the platform named what was found. */
  lang: string;
  /** The session in which it was chosen. A platform may go on holding it for that one after its end. */
  sessionid?: string | undefined;
  /** Milliseconds, by this device's clock: when it was chosen. */
  at?: number;
  /** It was found for an insurance that somebody has named. */
  isPayerChosen?: boolean;
  /** The app has done so, with the patient's own: another price was shown before. */
  isPayerFilledIn?: boolean;
  /** How the person came to it when two insurances were compared, as the platform counts it. */
  comparisonFlow?: 0 | 1 | 2 | undefined;
}

/** What was typed for a booking, for when the person comes back to it. */
export interface KeptForm {
  /** Slot or solution. */
  id: Id | null;
  bookingData: BookingData;
  bookingMode: BookingMode | null;
  /** The code of a coupon that was in use. What it takes off is asked anew, as other times may not allow it. */
  coupon?: string | undefined;
  /** Upload fields with a file. */
  files: (string | undefined)[];
  /** What was to be booked: another time of the same service asks the same. */
  activityids: string[];
  insuranceid: Id | undefined;
  /** Set if the user has written something, so that a sign-out asks about it. */
  work?: UnfinishedWork | undefined;
  places: Partial<Pick<Availability, "areaid" | "member_name">>[];
}

/**
 * The visit that is being put together, as far as the address cannot carry it. The address is the written form of the
 * answers, and wins over what is known here.
 */
export interface Visit {
  answers: Answers;
  time: ChosenTime;
  /** What a sign-in, a registration or the profile tells of the visit on whose way the person is. */
  selected: Availability | Solution;
  selectedFor: VisitFields;
  /** The searches of several appointments that are booked together. */
  several: object[];
  /** What the clinic is asked to arrange, and where the person goes on once it has been asked. */
  request: DeferredObject;
  requestRoute: string;
  /** Services that the clinic has been asked for already, where it has not got the whole request. */
  asked: string[];
  /** What was typed for either. */
  form: KeptForm;
  requestForm: KeptAnswers<unknown>;
}

/** Under which name the session's store keeps each part. */
const places = {
  answers: "visitAnswers",
  time: "visitTime",
  selected: "last_availability_selected",
  selectedFor: "last_availability_searchObject",
  several: "searchObjects",
  request: "deferredObject",
  requestRoute: "deferredAutoRequestRoute",
  asked: "deferredAsked",
  form: "summaryBookingData",
  requestForm: "deferredAnswers",
} as const satisfies { [Part in keyof Visit]: keyof WindowValues };

/** `ownerid` is whose visit it is, where the session may have ended since. */
export const readVisit = <Part extends keyof Visit>(KIV: Kiv, part: Part, ownerid?: Id): Visit[Part] | undefined =>
  KIV.localStorage.of(ownerid)?.get(places[part]) as Visit[Part] | undefined;

/** Replaces the named parts; one that is nothing is forgotten. */
export function changeVisit(KIV: Kiv, change: { [Part in keyof Visit]?: Visit[Part] | undefined }, ownerid?: Id): void {
  const changed = Object.entries(change).map(([part, value]) => [places[part as keyof Visit], value]);
  KIV.localStorage.of(ownerid)?.set(Object.fromEntries(changed));
}

/** Notes what has happened to an answer, and tells what stands then. */
export function noteAnswer(KIV: Kiv, ...events: AnswerEvent[]): Answers {
  const answers = events.reduce(changeAnswers, readVisit(KIV, "answers") ?? {});
  changeVisit(KIV, { answers });
  return answers;
}

/** Whether the address that opened the app names an insurance, as long as it has not been followed. */
let isPayerLinked = /insuranceid[=%]\w/.test(window.location.hash);

/**
 * What an address asks for, with the patient whom it was chosen for since. Staff for whom the app was opened with a
 * patient have no other: a route from before the sign-in may name somebody by a number of the clinic's own.
 */
export function followAddress<Fields extends object>(KIV: Kiv, criteria: Fields): Fields & VisitFields {
  const { patient } = noteAnswer(KIV, { type: "follow", criteria, isPayerLinked });
  isPayerLinked = false;
  if (KIV.isAdminLoggedIn() && KIV.querystring.userid) return { ...criteria, userid: KIV.querystring.userid };
  if (!KIV.isLoggedIn()) return criteria;
  const forAnybody = omitKeys(criteria as Record<string, unknown>, questions.patient) as Fields;
  return { ...forAnybody, ...patient?.fields };
}

/** The same for a search that asks everything anew: what a page has filled in there is no wish of the person's. */
export function followAsWish<Fields extends object>(KIV: Kiv, criteria: Fields): Fields & VisitFields {
  const followed = followAddress(KIV, criteria);
  return withoutFilledIn(readVisit(KIV, "answers") ?? {}, followed);
}

/** What an account knows of its owner's earlier visits says nothing of a relative, nor of the patients of staff. */
export const isForAccountOwner = (KIV: Kiv, userid: unknown): boolean =>
  !KIV.isAdminLoggedIn() && (realEmpty(userid) || String(userid) === String(KIV.getLoggedUserId()));

/** The visit is booked. */
export const endVisit = (KIV: Kiv): void => void KIV.localStorage.unset(...Object.values(places));

/** Another way to search asks everything anew, but for the same person. */
export function routeForSamePerson(route: string, criteria: VisitFields): string {
  const named = questions.patient.filter((name) => !realEmpty(criteria[name]));
  if (named.length === 0) return route;
  const person = Object.fromEntries(named.map((name) => [name, criteria[name]]));
  return `${route ? `${route}/` : ""}query/${encodeQuery(encodeFormData(person))}`;
}

export interface VisitStart {
  /** The search asks for what is still missing; the free times follow at once where the answers suffice. */
  at?: "search" | "times";
  /** What the search by steps begins with, where a clinic has several. */
  entity?: "activity" | "area" | "resource";
  /** Where a way back from the search leads. */
  anchor?: { page: string; route?: string };
  alert?: AlertOptions;
  /** Nobody has chosen the answers: what the app was opened for counts more. */
  isSuggestion?: boolean;
  /** The service stands on the prescription that this patient has just been asked for. */
  isPrescribed?: boolean;
}

/**
 * What the address that opened the app asks for holds for every search, whatever a person chooses there. Another doctor
 * than that of the link would be booked, and an appointment would be moved to the link's service. A link's place stays
 * for other doctors: it may stand for a clinic's branch. The clinic's system opens the app for one patient, and staff book
 * for no other one there.
 */
export function leaveLink(KIV: Kiv, answers: VisitFields): void {
  // The same holds for a prescribed service.
  leavePrescribed(KIV, answers.activityid);
  // An address that names its patient would be taken for one of the visit before, where somebody else was chosen since.
  changeVisit(KIV, { answers: undefined });
  endOfWishes(KIV, answers);
}

function endOfWishes(KIV: Kiv, answers: VisitFields): void {
  const isMoving = !realEmpty(answers.reservationid);
  const ended = (Object.keys(questions) as Question[])
    .filter((question) => question !== "patient" || !KIV.isAdminLoggedIn())
    .filter((question) => isMoving || questions[question].some((name) => !realEmpty(answers[name])));
  if (ended.some((question) => question === "place" || question === "doctor")) ended.push("service");
  if (ended.some((question) => question === "place" || question === "service")) ended.push("doctor");
  endOfLink(
    KIV,
    ended.flatMap((question) => [...questions[question]]),
  );
}

const linked = Object.entries(questions).flatMap(([question, names]) => (question === "patient" ? [] : names));

/** Whether the address that opened the app narrows every search. */
export const isNarrowedByLink = ({ querystring }: { querystring: VisitFields }): boolean =>
  linked.some((name) => !empty(querystring[name]));

/** For a link to what the clinic no longer has: every search would find nothing. */
export const forgetLink = (KIV: Kiv): void => endOfLink(KIV, linked);

/** Begins a visit with these answers, by the search's own names: `startVisit(KIV, { resourceid, userid })`. */
export function startVisit(
  KIV: Kiv,
  answers: VisitFields,
  { at = "search", entity, isSuggestion = false, isPrescribed = false, ...options }: VisitStart = {},
): void {
  const isForCaller = KIV.isAdminLoggedIn() && !isPrescribed && !realEmpty(answers.userid);
  const changeCall = KIV.beginVisit?.({ patient: answers.userid, isNextCaller: isForCaller });
  const begin = () => {
    changeCall?.();
    if (!isSuggestion) leaveLink(KIV, answers);
    // Where the clinic's system opens the app for one patient, that is still theirs.
    if (isForCaller) keepFoundPrescription(KIV, keptPrescription(KIV));
    // The chosen time stays for whoever goes back to it.
    KIV.localStorage.unset(...(Object.keys(untilNextVisit) as (keyof typeof untilNextVisit)[]));
  };
  if (!changeCall) begin();
  const page = at === "search" ? "search" : "availabilities";
  // The newer search begins in one way only.
  const beginning = entity && at === "search" && !usesNewerPage(KIV, "search") ? `${entity}/` : "";
  const query = encodeQuery(encodeFormData(answers) || "&");
  const onOpening = changeCall && begin;
  KIV.changePage(page, `${page}/${beginning}query/${query}`, { ...options, ...(onOpening && { onOpening }) });
}
