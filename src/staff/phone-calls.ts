import type { Kiv, StaffBookingOptions } from "../core/kiv.ts";
import {
  applyLinkParameters,
  getWebsiteRequestParameterNames,
  REQUEST_AND_CALLER_ID_PARAMETERS,
  removeLinkParameters,
} from "../core/navigation/page-url.ts";
import { getLatestEntries } from "../core/storage/latest-entries.ts";
import { type BookingDraftValues, valuesUntilNextBooking } from "../core/storage/stored-values.ts";
import { appRouter } from "../framework/index.ts";
import {
  getPrescriptionSearch,
  savePrescriptionSearch,
  savePrescriptionWithoutService,
} from "../records/prescription-search.ts";
import { empty } from "../utilities/emptiness.ts";
import { decodeQuery, encodeQuery } from "../utilities/query.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
import { replacePatientNumberInLink } from "./patient-id-of-link.ts";
import { createPhoneCallForms } from "./phone-call-forms.ts";
import {
  findUnbookedWebsiteRequest,
  getWebsiteRequestKey,
  getWebsiteRequestOfLink,
  type WebsiteRequest,
} from "./website-request.ts";

/**
 * Storage keys of a booking by staff. Staff often get the next phone call before they have completed a booking. The
 * values of the current call are then archived, and restored when staff go back to it. Each history entry contains its
 * phone call. What staff type about a patient is saved separately (`src/scheduling/unsent-forms.ts`).
 */

const BOOKING_STORAGE_KEYS: Record<keyof BookingDraftValues, 1> = {
  chosenSlot: 1,
  last_availability_selected: 1,
  last_availability_searchObject: 1,
  deferredRequestedAt: 1,
  last_availabilities_searched: 1,
  last_availabilities_additional_parameters: 1,
  lastAddressSearched: 1,
  searchByPrescription: 1,
  foundPrescription: 1,
  prescriptionPatient: 1,
  complete_profile_flow_params_to_add_reservation: 1,
  complete_profile_flow_proceed: 1,
  last_availability_booked: 1,
  callWebsiteRequest: 1,
  declinedWebsiteRequest: 1,
};
const PHONE_CALL_STORAGE_KEYS = Object.keys({ ...BOOKING_STORAGE_KEYS, ...valuesUntilNextBooking }) as (
  | keyof BookingDraftValues
  | keyof typeof valuesUntilNextBooking
)[];

const createPhoneCallId = () => String(Date.now());

function getOrCreatePhoneCallId({ localStorage }: Kiv): string {
  if (!localStorage.has("phoneCallId")) localStorage.set("phoneCallId", createPhoneCallId());
  return localStorage.get("phoneCallId") ?? "";
}

function switchPhoneCall(KIV: Kiv, next: string): void {
  const previousCall = getOrCreatePhoneCallId(KIV);
  const { attributes } = KIV.localStorage;
  const { [next]: archivedValues, ...otherCalls } = attributes.archivedPhoneCalls ?? {};
  KIV.localStorage.attributes = {
    ...omitKeys(attributes, PHONE_CALL_STORAGE_KEYS),
    ...archivedValues,
    archivedPhoneCalls: getLatestEntries({
      ...otherCalls,
      [previousCall]: pickKeys(attributes, PHONE_CALL_STORAGE_KEYS),
    }),
    phoneCallId: next,
  };
}

/** Closes the page before switching, so that it saves its form for its own phone call. */
function closePage(KIV: Kiv): void {
  KIV.startSubApp();
  KIV.mainRegion.reset();
}

/** Closes the page, switches to this phone call, and assigns the new history entry to it. */
function switchPhoneCallAndHistoryEntry(KIV: Kiv, phoneCall: string): void {
  closePage(KIV);
  if (phoneCall !== getOrCreatePhoneCallId(KIV)) switchPhoneCall(KIV, phoneCall);
  window.history.replaceState({ call: phoneCall }, "");
}

/**
 * Returns the id of the phone call that belongs to the link of the clinic's system. Each patient, request or caller in
 * a link has its own phone call. Only these ids contain a blank.
 */
const getPhoneCallIdOfLink = ({ querystring }: Kiv): string =>
  getWebsiteRequestKey(querystring, ["userid", ...REQUEST_AND_CALLER_ID_PARAMETERS]);
const isPhoneCallFromLink = (phoneCall: string): boolean => phoneCall.includes(" ");

/**
 * Switches the phone call, and continues the prescription search in the next one. The previous phone call keeps the
 * prescription, but not the search.
 */
function switchPhoneCallWithPrescription(KIV: Kiv, switchCall: () => void): void {
  const prescription = getPrescriptionSearch(KIV);
  if (prescription) savePrescriptionWithoutService(KIV, prescription);
  switchCall();
  if (prescription) savePrescriptionSearch(KIV, prescription);
}

/**
 * Starts a new phone call, or returns to the earlier one with the id `call`. Applies the parameters of this website
 * request, and removes those of other requests.
 */
function startPhoneCall(KIV: Kiv, request?: WebsiteRequest, call = createPhoneCallId()): void {
  switchPhoneCallAndHistoryEntry(KIV, call);
  removeLinkParameters(KIV, getWebsiteRequestParameterNames(KIV));
  if (!request) return;
  KIV.localStorage.set("callWebsiteRequest", request);
  applyLinkParameters(KIV, omitKeys(request, ["openedAt"]));
  // Updates the patient strip, because the route may stay the same.
  KIV.trigger("change:state", getWebsiteRequestKey(request));
}

/**
 * Returns a function that starts another phone call, or undefined if the current one continues. The new phone call
 * answers the latest website request only if the request's link contains the same caller.
 */
function createPhoneCallStarter(
  KIV: Kiv,
  { patient, isForNextCaller, phoneCallId }: StaffBookingOptions,
): (() => void) | undefined {
  const { localStorage: store, querystring } = KIV;
  if (phoneCallId) {
    const request = store.get("archivedPhoneCalls")?.[phoneCallId]?.callWebsiteRequest;
    return phoneCallId === getOrCreatePhoneCallId(KIV) ? undefined : () => startPhoneCall(KIV, request, phoneCallId);
  }
  // If the clinic's own system has opened the app for one patient, there are no other callers.
  if (!KIV.isAdminLoggedIn() || querystring.userid) return undefined;
  const waitingRequest = findUnbookedWebsiteRequest(KIV);
  const request = !empty(patient) && waitingRequest?.lead_contact_id === String(patient) ? waitingRequest : undefined;
  const hasRequest = store.has("callWebsiteRequest") || getWebsiteRequestParameterNames(KIV).length > 0;
  if (!isForNextCaller && !hasRequest) return undefined;
  const switchCall = () => startPhoneCall(KIV, request);
  return isForNextCaller ? switchCall : () => switchPhoneCallWithPrescription(KIV, switchCall);
}

/** Starts a new search for the latest website request, with the same patient and insurance. */
export function startWebsiteRequestSearch(KIV: Kiv): void {
  const criteria = decodeQuery(window.location.hash).match(/\b(userid|insuranceid)=[^&/]+/g) ?? [];
  const beforeOpen = () => startPhoneCall(KIV, findUnbookedWebsiteRequest(KIV));
  KIV.changePage("search", `query/${encodeQuery(criteria.join("&") || "&")}`, { beforeOpen });
}

/** Switches to the phone call of the current history entry. Returns whether it has changed. */
function syncPhoneCallWithHistory(KIV: Kiv): boolean {
  const phoneCall = getOrCreatePhoneCallId(KIV);
  const { state } = window.history;
  if (state?.call === phoneCall) return false;
  if (!state?.call) {
    window.history.replaceState({ ...state, call: phoneCall }, "");
    return false;
  }
  switchPhoneCall(KIV, state.call);
  return true;
}

/**
 * Whether the URL contains a website request that the current phone call does not answer. This happens when staff go
 * back to an earlier history entry.
 */
const isRequestOfOtherPhoneCall = (KIV: Kiv, requestOfUrl: WebsiteRequest): boolean =>
  !["", getWebsiteRequestKey(KIV.localStorage.get("callWebsiteRequest"))].includes(getWebsiteRequestKey(requestOfUrl));

function removeOtherPhoneCallRequestFromUrl(KIV: Kiv): boolean {
  const url = new URL(window.location.href);
  const querystring = Object.fromEntries(url.searchParams);
  if (!isRequestOfOtherPhoneCall(KIV, querystring)) return false;
  for (const name of getWebsiteRequestParameterNames({ querystring })) url.searchParams.delete(name);
  window.history.replaceState(window.history.state, "", url);
  return true;
}

function handleHistoryChange(KIV: Kiv): void {
  const { call, whose: ownerId = "" } = window.history.state ?? {};
  if (!KIV.isAdminLoggedIn() || ![KIV.localStorage.ownerKey, ""].includes(ownerId)) return;
  if (call && call !== getOrCreatePhoneCallId(KIV)) closePage(KIV);
  const isOtherCall = syncPhoneCallWithHistory(KIV);
  const isOtherUrl = removeOtherPhoneCallRequestFromUrl(KIV);
  if (!isOtherCall && !isOtherUrl) return;
  // Sends the event that opens the page. The browser sends none if the route stays the same, and only the phone call or
  // the URL's query has changed.
  if (isOtherCall) appRouter.resetCurrentFragment();
  setTimeout(() => window.dispatchEvent(new Event("hashchange")));
}

/**
 * Starts the phone call of the link with which the clinic's system has opened the app, perhaps again in the same
 * window.
 */
function startPhoneCallOfLink(KIV: Kiv): void {
  const isFirst = !KIV.localStorage.has("phoneCallId");
  const isNewlyOpened = !window.history.state?.call;
  syncPhoneCallWithHistory(KIV);
  if (!isNewlyOpened) {
    if (isRequestOfOtherPhoneCall(KIV, KIV.querystring))
      removeLinkParameters(KIV, getWebsiteRequestParameterNames(KIV));
    return;
  }
  const [link, previousCall] = [getPhoneCallIdOfLink(KIV), getOrCreatePhoneCallId(KIV)];
  const isSameCall = [previousCall, getWebsiteRequestKey(KIV.localStorage.get("callWebsiteRequest"))].includes(link);
  if (link ? !isSameCall : isPhoneCallFromLink(previousCall)) {
    // Without an earlier phone call, the stored values are kept, because a booking that was started before the sign-in
    // belongs to the link.
    if (isFirst) KIV.localStorage.set("phoneCallId", link);
    else switchPhoneCall(KIV, link || createPhoneCallId());
    window.history.replaceState({ ...window.history.state, call: getOrCreatePhoneCallId(KIV) }, "");
  }
  const request = { ...getWebsiteRequestOfLink(KIV), openedAt: String(Date.now()) };
  if (getWebsiteRequestKey(request)) KIV.localStorage.set({ lastWebsiteRequest: request, callWebsiteRequest: request });
}

/**
 * Call this when the session ends. At a sign-out, deletes the website request if its booking was sent, but has an
 * unknown result. The app does not check the result after a sign-out, so the next member of staff might book the
 * request again.
 */
function deleteSentWebsiteRequest(KIV: Kiv, isSessionExpired: boolean): void {
  if (!isSessionExpired && !findUnbookedWebsiteRequest(KIV)) KIV.localStorage.unset("lastWebsiteRequest");
}

const initializedApps = new WeakSet<Kiv>();

function initializePhoneCalls(KIV: Kiv): void {
  initializedApps.add(KIV);
  // Shows the patient above every search, also if the app opens with the search page.
  import("./patient-strip.tsx").then(({ initializePatientStrip }) => initializePatientStrip(KIV), KIV.log);
  // Imports this dialog before it is needed, because it cannot be loaded without a connection. A sign-out would then
  // delete a half-registered patient without a warning.
  import("../shell/confirm-sign-out.ts").catch(KIV.log);
  startPhoneCallOfLink(KIV);
  KIV.prepareBooking = (bookingStart) => createPhoneCallStarter(KIV, bookingStart);
  KIV.phoneCallForms = createPhoneCallForms(KIV);
  KIV.vent.on("session:ending", (isSessionExpired) => deleteSentWebsiteRequest(KIV, isSessionExpired));
  // Runs before other listeners, because they need the updated URL.
  window.addEventListener("popstate", () => handleHistoryChange(KIV), true);
}

/**
 * Prepares phone calls when the first page for staff opens. Also replaces the clinic's own patient number in the link
 * with the patient's id on the platform. Call this before a page for staff opens.
 */
export function prepareStaffPage(KIV: Kiv): Promise<void> | undefined {
  if (!KIV.isAdminLoggedIn()) return undefined;
  if (!initializedApps.has(KIV)) initializePhoneCalls(KIV);
  // Also starts a phone call for the next member of staff in this window, because forms are saved by phone call.
  getOrCreatePhoneCallId(KIV);
  return replacePatientNumberInLink(KIV);
}
