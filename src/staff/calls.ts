import type { Kiv, VisitBeginning } from "../core/kiv.ts";
import { latestWork } from "../core/memory/latest-work.ts";
import { type CallValues, type InMemory, untilNextVisit } from "../core/memory/remembered.ts";
import type { NamedValues } from "../core/memory/storage.ts";
import { applyLinkParameters, askedByRequest, endOfLink, personal } from "../core/navigation/page-address.ts";
import { keepFoundPrescription, prescriptionSearch, setPrescriptionSearch } from "../records/prescription-search.ts";
import { history } from "../screen/index.ts";
import { empty } from "../utilities/emptiness.ts";
import { decodeQuery, encodeQuery } from "../utilities/query.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
import { asksOf, type LinkedRequest, nameOfLink, waitingRequest } from "./linked-request.ts";
import { findNamedPatient } from "./named-patient.ts";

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
  requestOfCall: 1,
  declinedRequest: 1,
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

/** The clinic's system opens the app for a patient, a request or a caller, and staff have a call for each. */
const callOfLink = ({ querystring }: Kiv): string => nameOfLink(querystring, ["userid", ...personal]);
const isCallOfLink = (call: string): boolean => call.includes(" ");

/** The page on which it was typed still knows of it, and no search of the call before. */
function takePrescriptionAlong(KIV: Kiv, changeCall: () => void): void {
  const prescribed = prescriptionSearch(KIV);
  if (prescribed) keepFoundPrescription(KIV, prescribed);
  changeCall();
  if (prescribed) setPrescriptionSearch(KIV, prescribed);
}

/** With all that the request's link asks for, and nothing of another one. */
function beginCall(KIV: Kiv, request?: LinkedRequest, call = newCall()): void {
  beginStep(KIV, call);
  endOfLink(KIV, askedByRequest(KIV));
  if (!request) return;
  KIV.localStorage.set("requestOfCall", request);
  applyLinkParameters(KIV, omitKeys(request, ["openedAt"]));
  // One that names no service leads to the very route where staff have chosen it.
  KIV.trigger("change:state", nameOfLink(request));
}

/**
 * A request from the website is answered by the visit that its link has opened, and by no other but that of whom the link
 * names as the one who has called.
 */
function beginVisit(KIV: Kiv, { patient, isNextCaller, call }: VisitBeginning): (() => void) | undefined {
  const { localStorage: store, querystring } = KIV;
  if (call) {
    const request = store.get("calls")?.[call]?.requestOfCall;
    return call === callOf(KIV) ? undefined : () => beginCall(KIV, request, call);
  }
  // The clinic's own system opens the app for one patient.
  if (!KIV.isAdminLoggedIn() || querystring.userid) return undefined;
  const open = waitingRequest(KIV);
  const request = !empty(patient) && open?.lead_contact_id === String(patient) ? open : undefined;
  const isForRequest = store.has("requestOfCall") || askedByRequest(KIV).length > 0;
  if (!isNextCaller && !isForRequest) return undefined;
  const changeCall = () => beginCall(KIV, request);
  return isNextCaller ? changeCall : () => takePrescriptionAlong(KIV, changeCall);
}

/** Begins the search anew with the request that was opened last, for the same patient, who pays in the same way. */
export function bookRequest(KIV: Kiv): void {
  const answers = decodeQuery(window.location.hash).match(/\b(userid|insuranceid)=[^&/]+/g) ?? [];
  const onOpening = () => beginCall(KIV, waitingRequest(KIV));
  KIV.changePage("search", `query/${encodeQuery(answers.join("&") || "&")}`, { onOpening });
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

/** Pages of before keep the address that they had, also with a request that their call no longer answers. */
const isLeftOver = (KIV: Kiv, asked: LinkedRequest): boolean =>
  !["", nameOfLink(KIV.localStorage.get("requestOfCall"))].includes(nameOfLink(asked));

function leaveLeftOver(KIV: Kiv): boolean {
  const address = new URL(window.location.href);
  const querystring = Object.fromEntries(address.searchParams);
  if (!isLeftOver(KIV, querystring)) return false;
  for (const name of askedByRequest({ querystring })) address.searchParams.delete(name);
  window.history.replaceState(window.history.state, "", address);
  return true;
}

function onStep(KIV: Kiv): void {
  const { call, whose = "" } = window.history.state ?? {};
  if (!KIV.isAdminLoggedIn() || ![KIV.localStorage.whose, ""].includes(whose)) return;
  if (call && call !== callOf(KIV)) endPage(KIV);
  const isOtherCall = followStep(KIV);
  const isOtherAddress = leaveLeftOver(KIV);
  if (!isOtherCall && !isOtherAddress) return;
  // The browser tells nobody of the route: that of both calls may be the same, and the address had another query.
  if (isOtherCall) history.forget();
  setTimeout(() => window.dispatchEvent(new Event("hashchange")));
}

/** The clinic's system has opened the app, perhaps once more in the same window. */
function followLink(KIV: Kiv): void {
  const isFirst = !KIV.localStorage.has("call");
  const isOpenedAnew = !window.history.state?.call;
  followStep(KIV);
  if (!isOpenedAnew) {
    if (isLeftOver(KIV, KIV.querystring)) endOfLink(KIV, askedByRequest(KIV));
    return;
  }
  const [link, before] = [callOfLink(KIV), callOf(KIV)];
  const isBefore = [before, nameOfLink(KIV.localStorage.get("requestOfCall"))].includes(link);
  if (link ? !isBefore : isCallOfLink(before)) {
    // What was begun before the sign-in belongs to the link.
    if (isFirst) KIV.localStorage.set("call", link);
    else goToCall(KIV, link || newCall());
    window.history.replaceState({ ...window.history.state, call: callOf(KIV) }, "");
  }
  const request = { ...asksOf(KIV), openedAt: String(Date.now()) };
  if (nameOfLink(request)) KIV.localStorage.set({ openRequest: request, requestOfCall: request });
}

/**
 * Forgets the request from the website if its booking was sent and has no known result. After the sign-out nobody looks for
 * that result any more, and the next member of staff would book the request again.
 */
function forgetSentRequest(KIV: Kiv, isAwaited: boolean): void {
  if (!isAwaited && !waitingRequest(KIV)) KIV.localStorage.unset("openRequest");
}

const followed = new WeakSet<Kiv>();

function follow(KIV: Kiv): void {
  followed.add(KIV);
  // Staff who search for somebody else see for whom, also when the app begins with the search.
  import("./booked-for.tsx").then(({ nameBookedPatient }) => nameBookedPatient(KIV), KIV.log);
  // Loaded now, because a sign-out without a connection would delete a half-registered patient without a question.
  import("../shell/words-question.ts").catch(KIV.log);
  followLink(KIV);
  KIV.beginVisit = (visit) => beginVisit(KIV, visit);
  KIV.vent.on("session:ending", (isAwaited) => forgetSentRequest(KIV, isAwaited));
  // Before anybody else hears of it: what the address asks for may differ, and its page opens at once then.
  window.addEventListener("popstate", () => onStep(KIV), true);
}

/** What has to be known before a page of staff opens. */
export function prepareForStaff(KIV: Kiv): Promise<void> | undefined {
  if (!KIV.isAdminLoggedIn()) return undefined;
  if (!followed.has(KIV)) follow(KIV);
  return findNamedPatient(KIV);
}
