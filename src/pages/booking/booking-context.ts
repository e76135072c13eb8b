import type { Kiv } from "../../core/kiv.ts";
import { createRequestContext, type RequestContext } from "../../core/page/request-context.ts";
import { getAppointmentNameWithTime } from "../../records/appointment-name.ts";
import type { Availability } from "../../scheduling/slot.ts";
import type { AvailabilitiesState } from "../../scheduling/store/index.ts";
import { getServiceName } from "../../utilities/service-name.ts";
import { getFoundPatientName } from "./pending-bookings.ts";

/** Whether the patient has opened another slot, whose summary waits for the result of the current booking. */
let isNextSummaryWaiting = () => false;

export function setWaitingSummaryCheck(isShown: () => boolean): void {
  isNextSummaryWaiting = isShown;
}

type BookingStateSubset = Pick<
  AvailabilitiesState,
  "id" | "requests" | "selectedAvailabilities" | "bookingData" | "usersList" | "searchPatient"
>;

/** Returns the patient's name from the user's family, or as staff have found it in the patient search. */
export const getPatientName = (KIV: Kiv, booking: BookingStateSubset): string | undefined =>
  booking.usersList.find(({ id }) => String(id) === String(booking.bookingData.userid))?.name ??
  getFoundPatientName(KIV, booking);

function getBookingName(KIV: Kiv, booking: BookingStateSubset): string {
  const { selectedAvailabilities: slots, bookingData } = booking;
  const { start_date, startTime }: Partial<Availability> = slots[0] ?? {};
  const memberid = bookingData.userid ?? undefined;
  const patientName = getPatientName(KIV, booking);
  const activityTitle = slots.map(getServiceName).join(", ");
  return getAppointmentNameWithTime(KIV, { memberid, fname: patientName, activityTitle, start_date, startTime });
}

export const getBookingSubject = (KIV: Kiv, booking: BookingStateSubset) => ({
  // The subject contains the patient but no slot, so that a second attempt for another slot has the same subject.
  subject: `booking:${booking.bookingData.userid}`,
  subjectName: getBookingName(KIV, booking),
});

/**
 * Creates the request context of a booking. Call this before the booking is sent. `isStillOnPage` is also true while
 * the user waits on the summary of another slot, which opens after this booking has its result.
 */
export function createBookingContext(KIV: Kiv, booking: BookingStateSubset): RequestContext {
  const requestContext = createRequestContext(KIV, getBookingSubject(KIV, booking));
  const ownerid = KIV.getLoggedUserId();
  const isUserWaiting = () => isNextSummaryWaiting() && KIV.getLoggedUserId() === ownerid;
  return { ...requestContext, isStillOnPage: () => requestContext.isStillOnPage() || isUserWaiting() };
}
