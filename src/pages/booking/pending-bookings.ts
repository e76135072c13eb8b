import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addBirthdayToNameForStaff } from "../../records/user-fields.ts";
import { convertToPortalIds, getSlotFieldsToSend } from "../../scheduling/slot.ts";
import type { AvailabilitiesState } from "../../scheduling/store/index.ts";
import { deleteUnsentForm, findUnsentForm } from "../../scheduling/unsent-forms.ts";
import {
  deleteAnsweredWebsiteRequest,
  getWebsiteRequestKey,
  isSameWebsiteRequest,
  WEBSITE_REQUEST_ID_PARAMETERS,
} from "../../staff/website-request.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { ReservationRequest } from "./requests.ts";

/** A booking that was sent and whose result is not known yet. */
export interface PendingBooking {
  ownerid?: Id | undefined;
  /** When the booking was sent, in milliseconds. */
  sentAt?: number;
  /** Id of the slot or solution. */
  id: Id | null;
  /**
   * Whether the booking has probably failed, because the patient's list of appointments did not contain it or the
   * session had expired.
   */
  isMissing?: boolean;
  /**
   * Whether the patient knows that the booking succeeded. The appointment then opens only if the user returns to the
   * same slot.
   */
  isNotified?: boolean;
  /** The patient's name, if staff have searched for the patient. */
  patientName?: string | undefined;
  /** Whether files have to be uploaded once the appointment exists. */
  hasFiles?: boolean;
  /** The requests without any texts that the patient has typed: only patient, service, time and website request. */
  requests: Record<string, ReservationRequest>;
}

const PENDING_BOOKINGS_STORAGE_KEY = "bookings_without_answer";

type SentRequests = Pick<AvailabilitiesState, "id" | "requests">;

export const getRequestedPatientId = ({ requests }: Pick<SentRequests, "requests">) =>
  Object.values(requests ?? {})[0]?.userid;

const getPendingBookingKey = (sent: SentRequests): string => `${getRequestedPatientId(sent)}/${sent.id}`;

/**
 * Returns the patient's name from the staff's patient search. After a reload, the name comes from the pending booking.
 */
export function getFoundPatientName(
  KIV: Kiv,
  { searchPatient, ...sent }: Pick<AvailabilitiesState, "id" | "requests" | "searchPatient">,
): string | undefined {
  const { selectedUser } = searchPatient;
  if (selectedUser) return addBirthdayToNameForStaff(KIV, selectedUser.firstRow, selectedUser.raw.birthday);
  return getPendingBookings(KIV).find(
    (pendingBooking) => getPendingBookingKey(pendingBooking) === getPendingBookingKey(sent),
  )?.patientName;
}

function createPendingBooking(KIV: Kiv, booking: AvailabilitiesState): PendingBooking {
  const { id, requests, uploadDocument, selectedAvailabilities: slots } = booking;
  const patientName = getFoundPatientName(KIV, booking);
  const requestEntries = Object.entries(requests ?? {}).map(([slotId, request]) => {
    const slot = slots.find((slot) => slot.client_availabilityid === slotId);
    return [
      slotId,
      { ...(slot && getSlotFieldsToSend(slot)), ...pickKeys(request, ["userid", ...WEBSITE_REQUEST_ID_PARAMETERS]) },
    ];
  });
  return {
    id,
    requests: Object.fromEntries(requestEntries),
    patientName,
    hasFiles: uploadDocument.documents.data.length > 0,
  };
}

/** After a day the platform no longer carries out old requests, so the list of appointments is complete. */
const PENDING_BOOKING_MAX_AGE_MS = 24 * 3_600_000;

const getAllPendingBookings = (KIV: Kiv): PendingBooking[] =>
  (KIV.permanentLocalStorage.get(PENDING_BOOKINGS_STORAGE_KEY) ?? []).filter(
    ({ sentAt = Date.now() }) => Date.now() - sentAt < PENDING_BOOKING_MAX_AGE_MS,
  );

/** Returns the signed-in user's pending bookings from all windows. */
export const getPendingBookings = (KIV: Kiv): PendingBooking[] =>
  getAllPendingBookings(KIV).filter(
    (pendingBooking) => String(pendingBooking.ownerid) === String(KIV.getLoggedUserId()),
  );

/** Returns the saved pending booking, or creates one from the current state. */
export const getOrCreatePendingBooking = (KIV: Kiv, booking: AvailabilitiesState): PendingBooking =>
  getPendingBookings(KIV).find(
    (pendingBooking) => getPendingBookingKey(pendingBooking) === getPendingBookingKey(booking),
  ) ?? createPendingBooking(KIV, booking);

/** Returns the store state of the page that sent the booking. Returns undefined if that page was reloaded since. */
export const findSendingPageState = (KIV: Kiv, sent: SentRequests): AvailabilitiesState | undefined =>
  KIV.localStorage.memory.get("bookingPages")?.[getPendingBookingKey(sent)];

/**
 * Whether `sent` contains all these requests. Compares service, patient and time, because ids differ between searches
 * and insurances.
 */
function areRequestsPartOf(KIV: Kiv, requested: Pick<SentRequests, "requests">, sent: SentRequests): boolean {
  const getAppointmentKeys = ({ requests }: Pick<SentRequests, "requests">) =>
    Object.values(requests ?? {}).map((request) =>
      [request.userid, convertToPortalIds(KIV, request).activityid, request.start_date, request.startTime].join(),
    );
  return getAppointmentKeys(requested).every((appointmentKey) => getAppointmentKeys(sent).includes(appointmentKey));
}

/** Whether these appointments were already sent and have no known result yet. */
export const isBookingPending = (KIV: Kiv, requested: Pick<SentRequests, "requests">): boolean =>
  getPendingBookings(KIV).some((sent) => areRequestsPartOf(KIV, requested, sent));

function updatePendingBookings(KIV: Kiv, sent: PendingBooking, isPending = true): void {
  const otherBookings = getAllPendingBookings(KIV).filter(
    (pendingBooking) =>
      getPendingBookingKey(pendingBooking) !== getPendingBookingKey(sent) &&
      !areRequestsPartOf(KIV, pendingBooking, sent),
  );
  KIV.permanentLocalStorage.set(PENDING_BOOKINGS_STORAGE_KEY, isPending ? [...otherBookings, sent] : otherBookings);
}

/**
 * Saves a booking until the platform responds. Otherwise the patient might book again after a reload or in another
 * window.
 */
export function savePendingBooking(
  KIV: Kiv,
  booking: AvailabilitiesState,
  { isMissing = false, ownerid = KIV.getLoggedUserId() }: Pick<PendingBooking, "isMissing" | "ownerid"> = {},
): void {
  updatePendingBookings(KIV, { ...createPendingBooking(KIV, booking), isMissing, ownerid, sentAt: Date.now() });
  const { memory } = KIV.localStorage.findUserSection(ownerid) ?? {};
  memory?.set("bookingPages", { ...memory.get("bookingPages"), [getPendingBookingKey(booking)]: booking });
}

export function deletePendingBooking(KIV: Kiv, { id, requests }: SentRequests): void {
  updatePendingBookings(KIV, { id, requests: requests ?? {} }, false);
  const { [getPendingBookingKey({ id, requests })]: _, ...otherStates } =
    KIV.localStorage.memory.get("bookingPages") ?? {};
  KIV.localStorage.memory.set("bookingPages", otherStates);
}

/** Deletes the form of a booking that was made. Keeps a newer form for another slot. */
export function deleteSentForm(KIV: Kiv, sent: SentRequests): void {
  const patient = getRequestedPatientId(sent);
  if (String(findUnsentForm(KIV, "booking", patient)?.id) === String(sent.id))
    deleteUnsentForm(KIV, "booking", patient);
}

/**
 * Saves that an alert has told the user about this appointment, and closes the website request that the booking
 * answers.
 */
export function markBookingAsNotified(KIV: Kiv, notifiedBooking: SentRequests): void {
  deleteSentForm(KIV, notifiedBooking);
  const pendingBooking = getPendingBookings(KIV).find(
    (storedBooking) => getPendingBookingKey(storedBooking) === getPendingBookingKey(notifiedBooking),
  );
  if (pendingBooking) updatePendingBookings(KIV, { ...pendingBooking, isNotified: true });
  const [request] = Object.values(notifiedBooking.requests ?? {});
  // Keeps the link's parameters if the patient has opened the link of another website request since.
  const isOtherRequest =
    getWebsiteRequestKey(KIV.querystring) !== "" && !isSameWebsiteRequest(KIV.querystring, request);
  if (KIV.isAdminLoggedIn() || !isOtherRequest) deleteAnsweredWebsiteRequest(KIV, request);
}
