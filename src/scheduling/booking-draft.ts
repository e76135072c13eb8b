import { usesNewerPage } from "../core/config/newer-pages.ts";
import type { Kiv } from "../core/kiv.ts";
import { removeLinkParameters } from "../core/navigation/page-url.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { Id } from "../core/platform-data.ts";
import { valuesUntilNextBooking, type WindowValues } from "../core/storage/stored-values.ts";
import {
  deselectPrescribedService,
  findEnteredPrescription,
  savePrescriptionWithoutService,
} from "../records/prescription-search.ts";
import type { DeferredRequest } from "../services/deferred-requests.ts";
import type { BookingOrRequestDraft } from "../shell/confirm-sign-out.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { encodePlatformQuery, encodeQuery } from "../utilities/query.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import {
  type BookingDraftCriteria,
  CRITERIA_GROUPS,
  type CriteriaFields,
  type CriteriaGroupName,
  type CriterionEvent,
  getDraftCriteriaAfterEvent,
  replacePrefilledWithUserChoices,
} from "./criteria.ts";
import type { Availability, SearchContinuation, SlotResponse, Solution } from "./slot.ts";
import type { BookingData, BookingMode } from "./store/booking-state.ts";

/**
 * A chosen slot or solution with the responses that contained it, because a later search may begin in another week or
 * use another insurance.
 */
export interface ChosenSlot {
  id: Id;
  responses: SlotResponse[];
  areaStates: Record<string, SearchContinuation>;
  /** The language of the titles in `responses`. */
  lang: string;
  /**
   * The session in which the slot was chosen. The platform may keep the slot locked for that session after the session
   * has ended.
   */
  sessionid?: string | undefined;
  /** When the slot was chosen: milliseconds of this device's clock. */
  chosenAt?: number;
  /**
   * The search contained an insurance, which the user has chosen or the app has prefilled. False if the platform has
   * assumed one.
   */
  isSearchWithInsurance?: boolean;
  /**
   * The app has prefilled the patient's own insurance, so the price may differ from the price that was shown before.
   */
  isInsurancePrefilled?: boolean;
  /** The platform's number for how the user found this slot in the comparison of two insurances. */
  comparisonFlow?: 0 | 1 | 2 | undefined;
}

/** The values of the booking form, restored when the user returns to it. */
export interface SavedBookingForm {
  /** Id of the slot or the solution. */
  id: Id | null;
  bookingData: BookingData;
  bookingMode: BookingMode | null;
  /** The coupon code that was in use. Its discount is checked again, because other slots may not allow it. */
  coupon?: string | undefined;
  /** Ids of the upload fields that have a file. */
  files: (string | undefined)[];
  /** The services to be booked. Another slot of the same services has the same form fields. */
  activityids: string[];
  insuranceid: Id | undefined;
  /** Set if the user has typed something, because a sign-out then asks for confirmation. */
  work?: BookingOrRequestDraft | undefined;
  locations: Partial<Pick<Availability, "areaid" | "member_name">>[];
}

/**
 * The stored values of an appointment that is not booked yet. The URL also contains search criteria. They take
 * precedence over the criteria in this draft, unless the user has chosen another patient since.
 */
export interface BookingDraft {
  criteria: BookingDraftCriteria;
  chosenSlot: ChosenSlot;
  /** The chosen slot, shown during a detour through the sign-in, the registration or the profile. */
  interruptedBookingSlot: Availability | Solution;
  selectedSlotCriteria: CriteriaFields;
  /** The search criteria of each appointment, if several appointments are booked together. */
  appointmentCriteria: object[];
  /**
   * The deferred request (the clinic is asked to arrange an appointment), and the route of the search from which the
   * user has made it.
   */
  request: DeferredRequest;
  requestRoute: string;
  /** Ids of the services that the clinic has already received, if only a part of a deferred request has arrived. */
  receivedServiceIds: string[];
}

const DRAFT_STORAGE_KEYS = {
  criteria: "draftCriteria",
  chosenSlot: "chosenSlot",
  interruptedBookingSlot: "last_availability_selected",
  selectedSlotCriteria: "last_availability_searchObject",
  appointmentCriteria: "searchObjects",
  request: "deferredObject",
  requestRoute: "deferredAutoRequestRoute",
  receivedServiceIds: "deferredRequestFields",
} as const satisfies { [Part in keyof BookingDraft]: keyof WindowValues };

/** `ownerId` is the user whose draft it is. Pass it if that user's session may have ended since. */
export const getBookingDraft = <Part extends keyof BookingDraft>(
  KIV: Kiv,
  part: Part,
  ownerId?: Id,
): BookingDraft[Part] | undefined =>
  KIV.localStorage.findUserSection(ownerId)?.get(DRAFT_STORAGE_KEYS[part]) as BookingDraft[Part] | undefined;

/** Saves the given parts. A part that is undefined is deleted. */
export function updateBookingDraft(
  KIV: Kiv,
  change: { [Part in keyof BookingDraft]?: BookingDraft[Part] | undefined },
  ownerId?: Id,
): void {
  const storedValues = Object.entries(change).map(([part, value]) => [
    DRAFT_STORAGE_KEYS[part as keyof BookingDraft],
    value,
  ]);
  KIV.localStorage.findUserSection(ownerId)?.set(Object.fromEntries(storedValues));
}

/** Applies events to the draft's criteria, saves the criteria and returns them. */
export function updateBookingDraftCriteria(KIV: Kiv, ...events: CriterionEvent[]): BookingDraftCriteria {
  const criteria = events.reduce(getDraftCriteriaAfterEvent, getBookingDraft(KIV, "criteria") ?? {});
  updateBookingDraft(KIV, { criteria });
  return criteria;
}

/** Whether the URL that opened the app contains an insurance. False as soon as its criteria have been applied. */
let hasUnappliedLinkInsurance = /insuranceid[=%]\w/.test(window.location.hash);

/**
 * Saves the criteria of a route in the draft, and returns them. For signed-in users, replaces the route's patient with
 * the draft's, because the user may have chosen another patient since. If the clinic's system has opened the app for
 * one patient, staff always get this patient, because a route from before the sign-in may contain a patient number of
 * the clinic's own system.
 */
export function applyRouteCriteria<Fields extends object>(KIV: Kiv, criteria: Fields): Fields & CriteriaFields {
  const { patient } = updateBookingDraftCriteria(KIV, {
    type: "follow",
    criteria,
    isInsuranceFromLink: hasUnappliedLinkInsurance,
  });
  hasUnappliedLinkInsurance = false;
  if (KIV.isAdminLoggedIn() && KIV.querystring.userid) return { ...criteria, userid: KIV.querystring.userid };
  if (!KIV.isLoggedIn()) return criteria;
  const criteriaWithoutPatient = omitKeys(criteria as Record<string, unknown>, CRITERIA_GROUPS.patient) as Fields;
  return { ...criteriaWithoutPatient, ...patient?.fields };
}

/**
 * Like `applyRouteCriteria`, for a new search: returns the user's own choices instead of the values that the app has
 * prefilled.
 */
export function applyRouteCriteriaWithUserChoices<Fields extends object>(
  KIV: Kiv,
  criteria: Fields,
): Fields & CriteriaFields {
  const appliedCriteria = applyRouteCriteria(KIV, criteria);
  return replacePrefilledWithUserChoices(getBookingDraft(KIV, "criteria") ?? {}, appliedCriteria);
}

/**
 * Whether an appointment is for the account holder. Data about the account holder's earlier appointments must not be
 * used for family members, nor for the patients of staff.
 */
export const isForAccountHolder = (KIV: Kiv, userid: unknown): boolean =>
  !KIV.isAdminLoggedIn() && (realEmpty(userid) || String(userid) === String(KIV.getLoggedUserId()));

/** Call this after the appointment was booked. */
export const deleteBookingDraft = (KIV: Kiv): void => void KIV.localStorage.unset(...Object.values(DRAFT_STORAGE_KEYS));

/**
 * Adds the patient to the route of another page, such as the search or the prescription page. The user chooses all
 * other criteria again there.
 */
export function addPatientToRoute(route: string, criteria: CriteriaFields): string {
  const patientNames = CRITERIA_GROUPS.patient.filter((name) => !realEmpty(criteria[name]));
  if (patientNames.length === 0) return route;
  const patientCriteria = Object.fromEntries(patientNames.map((name) => [name, criteria[name]]));
  return `${route ? `${route}/` : ""}query/${encodeQuery(encodePlatformQuery(patientCriteria))}`;
}

export interface NewBookingSearchOptions {
  /** "times" opens the list of slots at once, if the criteria suffice. "search" asks for missing criteria first. */
  startPage?: "search" | "times";
  /** Which of the older search page's separate searches opens. The newer search page ignores this option. */
  entity?: "activity" | "area" | "resource";
  /** The page to which the search's back button leads. */
  anchor?: { page: string; route?: string };
  alert?: AlertOptions;
  /**
   * The app suggests these criteria, and the user has not chosen them. The criteria of the link that opened the app
   * then stay in force.
   */
  isSuggestion?: boolean;
  /** The service is on a prescription that was just entered for this patient. */
  isPrescribed?: boolean;
}

/**
 * Prepares a new booking with these criteria. Deletes the criteria of the previous booking. Also removes criteria of
 * the link that opened the app if the new criteria replace them. Otherwise the link's doctor would be booked instead of
 * the chosen one, or an appointment would be moved to the link's service.
 *
 * The link's location stays when another doctor is chosen, because it may stand for a clinic's branch. The link's
 * patient stays for staff, because the clinic's system opens the app for one patient only.
 */
export function clearPreviousCriteria(KIV: Kiv, criteria: CriteriaFields): void {
  // Ends the search for a prescribed service, unless the new booking is for this service.
  deselectPrescribedService(KIV, criteria.activityid);
  // Deletes the criteria of the previous booking. Otherwise the patient who was chosen there would replace the patient
  // of the new booking.
  updateBookingDraft(KIV, { criteria: undefined });
  removeReplacedLinkCriteria(KIV, criteria);
}

function removeReplacedLinkCriteria(KIV: Kiv, criteria: CriteriaFields): void {
  const isRescheduling = !realEmpty(criteria.reservationid);
  const replacedGroups = (Object.keys(CRITERIA_GROUPS) as CriteriaGroupName[])
    .filter((group) => group !== "patient" || !KIV.isAdminLoggedIn())
    .filter((group) => isRescheduling || CRITERIA_GROUPS[group].some((name) => !realEmpty(criteria[name])));
  if (replacedGroups.some((group) => group === "location" || group === "doctor")) replacedGroups.push("service");
  if (replacedGroups.some((group) => group === "location" || group === "service")) replacedGroups.push("doctor");
  removeLinkParameters(
    KIV,
    replacedGroups.flatMap((group) => [...CRITERIA_GROUPS[group]]),
  );
}

const LINK_CRITERION_NAMES = Object.entries(CRITERIA_GROUPS).flatMap(([question, names]) =>
  question === "patient" ? [] : names,
);

/** Whether the link that opened the app contains criteria other than the patient. These restrict every search. */
export const hasLinkCriteria = ({ querystring }: { querystring: CriteriaFields }): boolean =>
  LINK_CRITERION_NAMES.some((name) => !empty(querystring[name]));

/**
 * Removes the link's criteria, except the patient. Call this if the clinic no longer offers what the link asks for,
 * because every search would find nothing.
 */
export const removeAllLinkCriteria = (KIV: Kiv): void => removeLinkParameters(KIV, LINK_CRITERION_NAMES);

/**
 * Opens the search or the list of slots for a new booking. Example: `openSearchForNewBooking(KIV, { resourceid, userid
 * })`.
 */
export function openSearchForNewBooking(
  KIV: Kiv,
  criteria: CriteriaFields,
  {
    startPage = "search",
    entity,
    isSuggestion = false,
    isPrescribed = false,
    ...options
  }: NewBookingSearchOptions = {},
): void {
  const isForPhoneCaller = KIV.isAdminLoggedIn() && !isPrescribed && !realEmpty(criteria.userid);
  const switchPhoneCall = KIV.prepareBooking?.({ patient: criteria.userid, isForNextCaller: isForPhoneCaller });
  const resetPreviousBooking = () => {
    switchPhoneCall?.();
    if (!isSuggestion) clearPreviousCriteria(KIV, criteria);
    // Deselects the prescribed service, but keeps the prescription. Only has an effect if the clinic's system has
    // opened the app for one patient. In all other cases `switchPhoneCall` has just started a new phone call, which has
    // no prescription yet.
    if (isForPhoneCaller) savePrescriptionWithoutService(KIV, findEnteredPrescription(KIV));
    // The chosen slot is not deleted, because the user may go back to it.
    KIV.localStorage.unset(...(Object.keys(valuesUntilNextBooking) as (keyof typeof valuesUntilNextBooking)[]));
  };
  if (!switchPhoneCall) resetPreviousBooking();
  const page = startPage === "search" ? "search" : "availabilities";
  // The newer search page does not have separate searches for services, locations and doctors.
  const searchPath = entity && startPage === "search" && !usesNewerPage(KIV, "search") ? `${entity}/` : "";
  const query = encodeQuery(encodePlatformQuery(criteria) || "&");
  const beforeOpen = switchPhoneCall && resetPreviousBooking;
  KIV.changePage(page, `${page}/${searchPath}query/${query}`, {
    ...options,
    ...(beforeOpen && { beforeOpen }),
  });
}
