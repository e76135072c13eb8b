import type { Kiv } from "../core/kiv.ts";
import { latestWork } from "../core/memory/latest-work.ts";
import { type CallValues, type InMemory, untilNextVisit } from "../core/memory/remembered.ts";
import type { NamedValues } from "../core/memory/storage.ts";
import { endForGood, leaveOut, personal, wishes } from "../core/navigation/page-address.ts";
import { history } from "../screen/index.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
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
  linkedRequest: 1,
  requestUsedFor: 1,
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

/** Whether staff have found or chosen anything yet. As long as they have not, a request from a link waits for its patient. */
function hasBegun({ localStorage }: Kiv): boolean {
  const { visitAnswers = {}, linkedRequest: _, ...others } = pickKeys(localStorage.attributes, ofCall);
  const isAnswered = Object.values(visitAnswers).some(({ own }) => Object.keys(own).length > 0);
  return isAnswered || Object.values(others).some((value) => Object.keys(value ?? {}).length > 0);
}

const linkedRequest = ({ querystring }: Kiv): string => personal.map((name) => querystring[name] ?? "").join("");

/** What the address asks for on behalf of one patient. A place may stand for a clinic's branch, and stays. */
const asksForPatient = (KIV: Kiv): string[] =>
  // Once the request is booked, only this call still knows of it.
  linkedRequest(KIV) || KIV.localStorage.has("linkedRequest")
    ? Object.keys(KIV.querystring).filter((name) => personal.includes(name) || wishes.test(name))
    : [];

function beginCall(KIV: Kiv): void {
  // The clinic's own system opens the app for one patient.
  if (!KIV.isAdminLoggedIn() || KIV.querystring.userid) return;
  endPage(KIV);
  if (!hasBegun(KIV)) return void KIV.localStorage.unset("visitAnswers");
  const left = asksForPatient(KIV);
  for (const name of left) delete KIV.querystring[name];
  goToCall(KIV, newCall());
  // The address of the call before keeps it, for whoever goes back there.
  KIV.once("route:action", () => leaveOut(left));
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

function onStep(KIV: Kiv): void {
  const { call, whose = "" } = window.history.state ?? {};
  if (!KIV.isAdminLoggedIn() || ![KIV.localStorage.whose, ""].includes(whose)) return;
  if (call && call !== callOf(KIV)) endPage(KIV);
  if (!followStep(KIV)) return;
  // Both calls may have the same route, of which the browser tells nobody.
  history.forget();
  setTimeout(() => window.dispatchEvent(new Event("hashchange")));
}

/** Whoever signs in next has nothing to do with the request, unless the session has ended by itself. */
function endWithSession(KIV: Kiv): void {
  let asked: string[] = [];
  const end = () => endForGood(KIV, asked.splice(0));
  KIV.vent.on("session:ending", () => {
    asked = KIV.querystring.userid ? [] : asksForPatient(KIV);
  });
  KIV.vent.on("session:reset", () => {
    if (!KIV.permanentLocalStorage.has("isAwaited")) end();
  });
  KIV.vent.on("session:set", () => {
    if (!linkedRequest(KIV)) end();
    asked = [];
  });
}

const followed = new WeakSet<Kiv>();

function follow(KIV: Kiv): void {
  followed.add(KIV);
  // Staff who search for somebody else see for whom, also when the app begins with the search.
  import("./booked-for.tsx").then(({ nameBookedPatient }) => nameBookedPatient(KIV), KIV.log);
  const request = linkedRequest(KIV);
  // The clinic's website has opened the app once more, in the same window.
  if (!followStep(KIV) && request && request !== KIV.localStorage.get("linkedRequest")) {
    if (hasBegun(KIV)) goToCall(KIV, newCall());
    window.history.replaceState({ ...window.history.state, call: callOf(KIV) }, "");
    KIV.localStorage.set("linkedRequest", request);
  }
  endWithSession(KIV);
  KIV.on("call:begins", () => beginCall(KIV));
  // Before anybody else hears of it: what the address asks for may differ, and its page opens at once then.
  window.addEventListener("popstate", () => onStep(KIV), true);
}

/** What has to be known before a page of staff opens. */
export function prepareForStaff(KIV: Kiv): Promise<void> | undefined {
  if (!KIV.isAdminLoggedIn()) return undefined;
  if (!followed.has(KIV)) follow(KIV);
  return findNamedPatient(KIV);
}
