import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { PageRoute } from "../../core/navigation/page-route.ts";
import type { UploadedDocument } from "../../kit/clinic/upload-document.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  type BookingMode,
  type StoreAction,
  saveBookingHandOff,
} from "../../visit/store/index.ts";
import type { ReservationRequest } from "./requests.ts";

/** What the patient has filled in stays with the session while another page is open, and fits only the same booking. */

interface Owned {
  /** Slot or solution. */
  id: Id | null;
  /** Who was signed in: on a shared device the next person must not find or book it. */
  ownerid: Id | undefined;
}

export interface KeptBooking extends Owned {
  bookingData: BookingData;
  bookingMode: BookingMode | null;
  /** Upload fields with a file. */
  files: (string | undefined)[];
}

interface SentBooking extends Owned {
  /** Whether the list of appointments has been looked at without finding it. */
  isMissing?: boolean;
  requests: Record<string, ReservationRequest>;
}

const FORM = "summaryBookingData";
const REQUESTS = "complete_profile_flow_params_to_add_reservation";
const PROCEED = "complete_profile_flow_proceed";
const SENT = "booking_without_answer";
const BOOKED = "last_availability_booked";

/** Files are too large for the browser's storage. They outlast a change of page, but no reload. */
let keptFiles: UploadedDocument[] = [];

/** What is stored here tells of a person's health, so it goes when that person signs out. */
export function keepUntilSignOut(KIV: Kiv, key: string, value: unknown): void {
  KIV.localStorage.set(key, value);
  KIV.setLocalStorageDisposable(key);
}

const isOwn = (KIV: Kiv, kept: Owned | undefined | null): boolean =>
  String(kept?.ownerid) === String(KIV.getLoggedUserId());
const isSame = (KIV: Kiv, kept: Owned | undefined | null, id: Id): boolean =>
  String(kept?.id) === String(id) && isOwn(KIV, kept);

const saveSummaryBookingData =
  (KIV: Kiv, ownerid = KIV.getLoggedUserId()): StoreAction =>
  (_, getState) => {
    const { id, bookingData, bookingMode, uploadDocument } = getState();
    keptFiles = uploadDocument.documents.data;
    const kept: KeptBooking = { id, ownerid, bookingData, bookingMode, files: keptFiles.map((file) => file.id) };
    keepUntilSignOut(KIV, FORM, kept);
  };

/** For whoever goes back to the slots and finds that this one was right. */
export const keepOpenForm =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { bookingStep, selectedAvailabilities } = getState();
    const isFilledIn = bookingStep === "form" && selectedAvailabilities.length > 0;
    if (isFilledIn && KIV.isLoggedIn()) dispatch(saveSummaryBookingData(KIV));
  };

/** The whole booking as it stands, for when the page is loaded anew or `ownerid` has to sign in again. */
export const keepBooking =
  (KIV: Kiv, ownerid: Id | undefined): StoreAction =>
  (dispatch, getState) => {
    const state = getState();
    dispatch(saveSummaryBookingData(KIV, ownerid));
    dispatch(saveBookingHandOff(KIV));
    if (["sending", "unknown"].includes(state.bookingStep)) rememberSent(KIV, state, { ownerid });
  };

/** Opens a page of the profile, which leads back to this summary. */
export const leaveForProfile =
  (KIV: Kiv, route: string): StoreAction =>
  (dispatch) => {
    dispatch(saveSummaryBookingData(KIV));
    dispatch(saveBookingHandOff(KIV));
    KIV.changePage("profile", route, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
  };

interface InterruptedBooking {
  page_route?: Partial<PageRoute>;
  data?: Record<string, ReservationRequest>;
  /** When the patient pressed the button. */
  at?: number;
}

/** Whoever comes back later than this has forgotten that the booking would go on by itself. */
const CONSENT_LASTS = 30 * 60_000;

/** Keeps the requests of a booking that goes on by itself once the patient has done what the clinic demands. */
export function keepRequests(KIV: Kiv, data: Record<string, ReservationRequest>): void {
  const page_route = { page: "availabilities", route: KIV.getCurrentRoute() };
  keepUntilSignOut(KIV, REQUESTS, { page_route, data, at: Date.now() } satisfies InterruptedBooking);
}

export const proceedOnReturn = (KIV: Kiv): void => void KIV.localStorage.set(PROCEED, true);

export function take<Value>(KIV: Kiv, key: string): Value | undefined {
  const value = KIV.localStorage.get<Value>(key);
  KIV.localStorage.unset(key);
  return value ?? undefined;
}

/** The form as it was left, with those of its files that are still there; kept for one return only. */
export function takeKeptBooking(KIV: Kiv, id: Id): (KeptBooking & { documents: UploadedDocument[] }) | undefined {
  const kept = take<KeptBooking>(KIV, FORM);
  const files = keptFiles;
  keptFiles = [];
  if (!kept || !isSame(KIV, kept, id)) return undefined;
  return { ...kept, documents: files.filter((file) => kept.files.includes(file.id)) };
}

/** The requests to send now; whatever was kept for another booking, or not to be sent, is forgotten. */
export function takeRequestsToSend(KIV: Kiv, id: Id): Record<string, ReservationRequest> | undefined {
  const proceeds = take<boolean>(KIV, PROCEED);
  const kept = take<InterruptedBooking>(KIV, REQUESTS);
  const isThisPage = kept?.page_route?.route?.endsWith(`/summary/${id}`) ?? false;
  const isFresh = Date.now() - (kept?.at ?? 0) < CONSENT_LASTS;
  return proceeds && isThisPage && isFresh ? kept?.data : undefined;
}

/** Until the platform has answered, a reload must not make the patient book again. */
export const rememberSent = (
  KIV: Kiv,
  { id, requests }: AvailabilitiesState,
  { isMissing = false, ownerid = KIV.getLoggedUserId() } = {},
): void => keepUntilSignOut(KIV, SENT, { id, ownerid, requests: requests ?? {}, isMissing });

export const forgetSent = (KIV: Kiv): void => void KIV.localStorage.unset(SENT);

/** What this person has sent without an answer, for whatever slot. */
export function findSent(KIV: Kiv): SentBooking | undefined {
  const sent = KIV.localStorage.get<SentBooking>(SENT);
  return sent && isOwn(KIV, sent) ? sent : undefined;
}

export const rememberBooked = (KIV: Kiv, { id }: AvailabilitiesState): void =>
  keepUntilSignOut(KIV, BOOKED, { id, ownerid: KIV.getLoggedUserId() });

/** Whether this slot is gone because the very same person has booked it, and has come back by the browser's button. */
export const isBookedBefore = (KIV: Kiv, id: Id): boolean => isSame(KIV, KIV.localStorage.get<Owned>(BOOKED), id);
