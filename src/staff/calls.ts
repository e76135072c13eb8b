import type { Id } from "../core/envelope.ts";
import type { Kiv, VisitBeginning } from "../core/kiv.ts";
import { latestWork } from "../core/memory/latest-work.ts";
import { type CallValues, type InMemory, untilNextVisit } from "../core/memory/remembered.ts";
import type { NamedValues } from "../core/memory/storage.ts";
import { askedByRequest, endOfLink } from "../core/navigation/page-address.ts";
import { keepFoundPrescription, prescriptionSearch, setPrescriptionSearch } from "../records/prescription-search.ts";
import { history } from "../screen/index.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
import {
  type Asked,
  allRequests,
  asksOf,
  changeRequest,
  isSame,
  type LinkedRequest,
  linkedRequest,
  nameOfRequest,
} from "./linked-request.ts";
import { findNamedPatient } from "./named-patient.ts";
import { askForRequest } from "./request-question.ts";

/**
 * The telephone rings while staff put a visit together. What belongs to that call is laid aside when the next one begins,
 * and lies there again for whoever goes back to it. Each step of the browser's history tells its call. What they have
 * written about a patient is kept by that patient (`src/visit/written.ts`).
 */

const ofVisit: Record<keyof CallValues, 1> = {
  visitTime: 1,
  last_availability_selected: 1,
  last_availability_searchObject: 1,
  summaryBookingData: 1,
  deferredAnswers: 1,
  requestAskedAt: 1,
  last_availabilities_searched: 1,
  last_availabilities_additional_parameters: 1,
  lastAddressSearched: 1,
  searchByPrescription: 1,
  foundPrescription: 1,
  prescriptionUsedFor: 1,
  complete_profile_flow_params_to_add_reservation: 1,
  complete_profile_flow_proceed: 1,
  last_availability_booked: 1,
};
const ofCall = Object.keys({ ...ofVisit, ...untilNextVisit }) as (keyof CallValues | keyof typeof untilNextVisit)[];
const filesOfCall = ["bookingFiles", "requestFiles"] as const satisfies (keyof InMemory)[];

function exchange<Values extends object, Name extends keyof Values & string, Place extends keyof Values & string>(
  store: NamedValues<Values>,
  names: readonly Name[],
  place: Place,
  [before, next]: [string, string],
): void {
  const { attributes } = store;
  const { [next]: found, ...others } = (attributes[place] ?? {}) as Record<string, Partial<Values>>;
  store.attributes = {
    ...omitKeys(attributes as Values, names),
    ...found,
    [place]: latestWork({ ...others, [before]: pickKeys(attributes as Values, names) }),
  } as Partial<Values>;
}

const newCall = () => String(Date.now());

function callOf({ localStorage }: Kiv): string {
  if (!localStorage.has("call")) localStorage.set("call", newCall());
  return localStorage.get("call") ?? "";
}

function goToCall(KIV: Kiv, next: string): void {
  const { localStorage: store } = KIV;
  const calls: [string, string] = [callOf(KIV), next];
  exchange(store, ofCall, "calls", calls);
  exchange(store.memory, filesOfCall, "callFiles", calls);
  store.set("call", next);
}

/** The page goes first, with all that it keeps for its own call. */
function endPage(KIV: Kiv): void {
  KIV.startSubApp();
  KIV.mainRegion.reset();
}

/** The step of the browser's history that has just begun belongs to this call. */
function beginStep(KIV: Kiv, call: string): void {
  endPage(KIV);
  if (call !== callOf(KIV)) goToCall(KIV, call);
  window.history.replaceState({ call }, "");
}

function beginCall(KIV: Kiv): void {
  beginStep(KIV, newCall());
  endOfLink(KIV, askedByRequest(KIV));
}

/** The clinic's system opens the app for a patient or a request, and staff have a call for each. */
const callOfLink = (asked: Asked): string =>
  asked.querystring.userid
    ? `patient ${asked.querystring.userid}`
    : nameOfRequest(asked) && `request ${nameOfRequest(asked)}`;
const isCallOfLink = (call: string): boolean => /^(patient|request) /.test(call);

/** What the address asks for is read from it, and no less so after a step of the browser's history. */
function changeAddress(change: (query: URLSearchParams) => void): void {
  const address = new URL(window.location.href);
  change(address.searchParams);
  window.history.replaceState(window.history.state, "", address);
}

/** With all that it asks for, whatever staff have looked for since. */
function goOnWithRequest(KIV: Kiv, request: LinkedRequest, userid: Id | undefined): void {
  beginStep(KIV, callOfLink({ querystring: request.asks }));
  KIV.localStorage.unset(...(Object.keys(untilNextVisit) as (keyof typeof untilNextVisit)[]));
  setPrescriptionSearch(KIV, undefined);
  Object.assign(KIV.querystring, request.asks);
  changeAddress((query) => {
    for (const [name, value] of Object.entries(request.asks)) query.set(name, value);
  });
  changeRequest(KIV, request, { userid });
}

/** The page on which it was typed still knows of it, and no search of the call before. */
function takePrescriptionAlong(KIV: Kiv, changeCall: () => void): void {
  const prescribed = prescriptionSearch(KIV);
  if (prescribed) keepFoundPrescription(KIV, prescribed);
  changeCall();
  if (prescribed) setPrescriptionSearch(KIV, prescribed);
}

/**
 * What is still to be booked for this patient, also where staff are busy with another caller by now. Who has called the
 * clinic may be named by the patient's own number.
 */
function requestOf(KIV: Kiv, patient: unknown): LinkedRequest | undefined {
  const here = linkedRequest(KIV);
  const known = [...(here ? [here] : []), ...Object.values(allRequests(KIV)).reverse()];
  return known.find(({ asks, userid, isBooked }) => !isBooked && isSame(userid ?? asks.lead_contact_id, patient));
}

/**
 * Where a request from the website has nobody yet, only staff can tell whether this visit is for it. Once it has its patient,
 * that one goes on with it, and anybody else has a call of their own.
 */
function beginVisit(KIV: Kiv, { patient, isNextCaller, open }: VisitBeginning): void {
  // The clinic's own system opens the app for one patient.
  if (!KIV.isAdminLoggedIn() || KIV.querystring.userid) return void open();
  const openIn = (changeCall: () => void, userid?: Id) =>
    open(isNextCaller ? changeCall : () => takePrescriptionAlong(KIV, changeCall), userid);
  const goOn = (request: LinkedRequest, userid = request.userid) =>
    openIn(() => goOnWithRequest(KIV, request, userid), userid);
  const beginNext = () => openIn(() => beginCall(KIV));
  const [own, waiting] = [requestOf(KIV, patient), linkedRequest(KIV)];
  if (own) goOn(own, patient as Id);
  else if (waiting && (empty(patient) || empty(waiting.userid))) {
    askForRequest(KIV, () => goOn(waiting, empty(patient) ? undefined : (patient as Id)), beginNext);
  } else if (waiting || isNextCaller) beginNext();
  else open();
}

/** True when the address belongs to another call, which is the one from now on. */
function followStep(KIV: Kiv): boolean {
  const call = callOf(KIV);
  const { state } = window.history;
  if (state?.call === call) return false;
  if (!state?.call) {
    window.history.replaceState({ ...state, call }, "");
    return false;
  }
  goToCall(KIV, state.call);
  return true;
}

/** An answered request is in force again for nobody who goes back. */
function leaveOutAnswered(KIV: Kiv): void {
  const asked = { querystring: Object.fromEntries(new URLSearchParams(window.location.search)) };
  if (!linkedRequest(KIV, asked)?.isBooked) return;
  changeAddress((query) => {
    for (const name of askedByRequest(asked)) query.delete(name);
  });
}

function onStep(KIV: Kiv): void {
  const { call, whose = "" } = window.history.state ?? {};
  if (!KIV.isAdminLoggedIn() || ![KIV.localStorage.whose, ""].includes(whose)) return;
  leaveOutAnswered(KIV);
  if (call && call !== callOf(KIV)) endPage(KIV);
  if (!followStep(KIV)) return;
  // Both calls may have the same route, of which the browser tells nobody.
  history.forget();
  setTimeout(() => window.dispatchEvent(new Event("hashchange")));
}

/** The clinic's system has opened the app, perhaps once more in the same window. */
function followLink(KIV: Kiv): void {
  const isFirst = !KIV.localStorage.has("call");
  const isOpenedAnew = !window.history.state?.call;
  followStep(KIV);
  if (!isOpenedAnew) {
    if (linkedRequest(KIV)?.isBooked) endOfLink(KIV, askedByRequest(KIV));
    return;
  }
  const [link, before] = [callOfLink(KIV), callOf(KIV)];
  if (link ? link !== before : isCallOfLink(before)) {
    // What was begun before the sign-in belongs to the link.
    if (isFirst) KIV.localStorage.set("call", link);
    else goToCall(KIV, link || newCall());
    window.history.replaceState({ ...window.history.state, call: callOf(KIV) }, "");
  }
  const request = linkedRequest(KIV);
  if (request) changeRequest(KIV, request, { asks: asksOf(KIV), isBooked: false });
}

const followed = new WeakSet<Kiv>();

function follow(KIV: Kiv): void {
  followed.add(KIV);
  // Staff who search for somebody else see for whom, also when the app begins with the search.
  import("./booked-for.tsx").then(({ nameBookedPatient }) => nameBookedPatient(KIV), KIV.log);
  followLink(KIV);
  KIV.beginVisit = (visit) => beginVisit(KIV, visit);
  // Before anybody else hears of it: what the address asks for may differ, and its page opens at once then.
  window.addEventListener("popstate", () => onStep(KIV), true);
}

/** What has to be known before a page of staff opens. */
export function prepareForStaff(KIV: Kiv): Promise<void> | undefined {
  if (!KIV.isAdminLoggedIn()) return undefined;
  if (!followed.has(KIV)) follow(KIV);
  return findNamedPatient(KIV);
}
