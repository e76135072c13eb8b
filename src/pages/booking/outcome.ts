import type { Kiv } from "../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { aboutVisit } from "../../records/about-visit.ts";
import { serviceName } from "../../utilities/service-name.ts";
import type { Availability } from "../../visit/slot.ts";
import type { AvailabilitiesState } from "../../visit/store/index.ts";
import { patientLookedUp } from "./kept-booking.ts";

/** Whether the patient has opened another time, and waits there for the booking that is on its way. */
let isAwaited = () => false;

export function awaitEarlierBooking(isShown: () => boolean): void {
  isAwaited = isShown;
}

type Booking = Pick<
  AvailabilitiesState,
  "id" | "requests" | "selectedAvailabilities" | "bookingData" | "usersList" | "searchPatient"
>;

/** As the person who books knows the patient. */
export const patientBookedFor = (KIV: Kiv, booking: Booking): string | undefined =>
  booking.usersList.find(({ id }) => String(id) === String(booking.bookingData.userid))?.name ??
  patientLookedUp(KIV, booking);

function aboutBooking(KIV: Kiv, booking: Booking): string {
  const { selectedAvailabilities: slots, bookingData } = booking;
  const { start_date, startTime }: Partial<Availability> = slots[0] ?? {};
  const memberid = bookingData.userid ?? undefined;
  const fname = patientBookedFor(KIV, booking);
  const activityTitle = slots.map(serviceName).join(", ");
  return aboutVisit(KIV, { memberid, fname, activityTitle, start_date, startTime });
}

export const bookingInLedger = (KIV: Kiv, booking: Booking) => ({
  // Another try may be at another time.
  matter: `booking:${booking.bookingData.userid}`,
  about: aboutBooking(KIV, booking),
});

/** Taken before a booking is sent. Whoever waits for it on another summary is led on from there. */
export function bookingOutcome(KIV: Kiv, booking: Booking): Outcome {
  const outcome = awaitOutcome(KIV, bookingInLedger(KIV, booking));
  const ownerid = KIV.getLoggedUserId();
  const waits = () => isAwaited() && KIV.getLoggedUserId() === ownerid;
  return { ...outcome, isHere: () => outcome.isHere() || waits() };
}
