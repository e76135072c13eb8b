import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/change-tracker.ts";
import type { Id } from "../../core/platform-data.ts";
import { getPatientId } from "../../records/reservation-patient.ts";
import { isReservationActive } from "../../records/reservation-status.ts";
import { isSlotForSameService } from "../../scheduling/slot.ts";
import type { AvailabilitiesState } from "../../scheduling/store/index.ts";
import { t } from "../../translations/translator.ts";
import { isSameStartTime } from "../../utilities/clock.ts";
import { sleep } from "../../utilities/promises.ts";
import { runWithWindowLock } from "../../utilities/window-lock.ts";
import {
  getRequestedPatientId,
  isBookingPending,
  markBookingAsNotified,
  type PendingBooking,
} from "./pending-bookings.ts";
import { type BookedReservation, fetchReservationsOfDay, type ReservationRequest } from "./requests.ts";

/**
 * Whether the request has created this appointment. Compares the patient too, because the list may contain appointments
 * of the whole family.
 */
const isAppointmentOfRequest = (KIV: Kiv, request: ReservationRequest, reservation: BookedReservation): boolean =>
  isReservationActive(reservation) &&
  isSameStartTime(reservation, request) &&
  String(getPatientId(KIV, reservation)) === String(request.userid) &&
  String(reservation.resourceid) === String(request.resourceid) &&
  isSlotForSameService(KIV, reservation, request);

/** Adds a warning if the booking's files are lost, which happens when the page reloads. */
export const getBookingFoundText = (appointments: object, areFilesLost: boolean | undefined): string =>
  [
    t(Object.keys(appointments).length > 1 ? "Kiv Bookings Found" : "Kiv Booking Found"),
    ...(areFilesLost ? [t("KIV Summary Upload Document Error")] : []),
  ].join(" ");

/** Whether a doctor books an appointment in the calendar of a colleague, whose appointments the doctor cannot see. */
export const isBookingInColleagueCalendar = (KIV: Kiv, { requests }: Pick<AvailabilitiesState, "requests">): boolean =>
  KIV.isResourceLoggedIn() &&
  Object.values(requests ?? {}).some(({ resourceid }) => String(resourceid) !== String(KIV.getLoggedUserId()));

type RequestsBySlot = Record<string, ReservationRequest>;

/** Maximum wait for another window that is sending a booking. */
const LOCK_TIMEOUT_MS = 10_000;

const getLockName = (requests: RequestsBySlot) => `booking/${getRequestedPatientId({ requests })}`;

/** Sends a booking while holding a lock for its patient. Other windows check for the appointment only after that. */
export const sendWithLock = <Response>(requests: RequestsBySlot, send: () => Promise<Response>): Promise<Response> =>
  runWithWindowLock(getLockName(requests), send, LOCK_TIMEOUT_MS);

/** Waits until no other window is sending a booking for this patient. Returns false after a timeout. */
const waitForOtherWindows = (requests: RequestsBySlot): Promise<boolean> =>
  Promise.race([runWithWindowLock(getLockName(requests), async () => true), sleep(LOCK_TIMEOUT_MS).then(() => false)]);

/**
 * Waits until the other windows have finished sending, or until a timeout. Then returns whether the booking still has
 * no response.
 */
export async function isBookingPendingAfterWait(KIV: Kiv, { requests }: PendingBooking): Promise<boolean> {
  await waitForOtherWindows(requests);
  return isBookingPending(KIV, { requests });
}

/**
 * Finds the appointments that the requests have created. Returns an empty list if any of them is missing. Returns
 * undefined if the appointments cannot be fetched, or if one is missing while another window may still be sending.
 */
export async function findBookedAppointments(
  KIV: Kiv,
  requests: RequestsBySlot,
): Promise<[slotId: string, BookedReservation][] | undefined> {
  const areWindowsDone = await waitForOtherWindows(requests);
  const foundAppointments: [string, BookedReservation][] = [];
  for (const [slotId, request] of Object.entries(requests)) {
    const reservations = await fetchReservationsOfDay(KIV, request.userid as Id, String(request.start_date));
    if (!reservations) return undefined;
    const appointment = reservations.find((reservation) => isAppointmentOfRequest(KIV, request, reservation));
    if (!appointment) return areWindowsDone ? [] : undefined;
    foundAppointments.push([slotId, appointment]);
  }
  return foundAppointments;
}

export type FoundAppointments = Awaited<ReturnType<typeof findBookedAppointments>>;

/** "unseen": booked in the calendar of a colleague, whose appointments the doctor cannot see. */
type BookingResult = "unknown" | "unseen" | "booked" | "refused" | "missing";

/** Returns the result of a booking without a clear response, based on the list of appointments. */
export function getBookingResult(
  foundAppointments: FoundAppointments,
  isRefused: boolean,
  isInColleagueCalendar: boolean,
): BookingResult {
  if (!foundAppointments) return "unknown";
  if (foundAppointments.length > 0) return "booked";
  if (isRefused) return "refused";
  return isInColleagueCalendar ? "unseen" : "missing";
}

/** Kiosks have their own text, because patients who leave a kiosk get no later alert. */
export const getUnknownResultText = (KIV: Kiv, booking: Parameters<typeof isBookingInColleagueCalendar>[1]): string => {
  if (isBookingInColleagueCalendar(KIV, booking)) return t("Kiv Booking With Colleague");
  return t(KIV.isKioskKiv() ? "Kiosk Booking Unanswered" : "Kiv Booking Unanswered");
};

/** Lets the change tracker check a booking whose summary was left or reloaded. */
export const sentBookingChange: ChangeKind<PendingBooking, FoundAppointments> = {
  name: "sentBookingChange",
  invalidates: "appointments",
  createsRecord: true,
  async check(KIV, { requests }) {
    const appointments = await findBookedAppointments(KIV, requests);
    if (!appointments) return undefined;
    return appointments.length === 0 && isBookingInColleagueCalendar(KIV, { requests })
      ? {}
      : { isMade: appointments.length > 0, currentRecord: appointments };
  },
  getAlert: (KIV, { requests, hasFiles }, { state }) =>
    ({
      unknown: { msg: getUnknownResultText(KIV, { requests }) },
      made: { msg: getBookingFoundText(requests, hasFiles), ...(hasFiles && { type: "warning" as const }) },
      notMade: { msg: t("Kiv Booking Not Made") },
    })[state as "made"] ?? {},
  onMade: markBookingAsNotified,
};
