import { formatInstanceDate, parseInstanceDate, shiftToInstanceTimeZone } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPatientExpected, isReservationCompleted } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getStartMinutes } from "./agenda-thunks.ts";

export interface DayGroup {
  date: string;
  reservations: ReservationFields[];
}

export const isPastDay = (KIV: Kiv, date: string, today: string | undefined): boolean =>
  today !== undefined && parseInstanceDate(KIV, date) < parseInstanceDate(KIV, today);

/** Returns whether the user is a doctor whose agenda also contains the colleagues' appointments. */
export const canSeeColleagues = (KIV: Kiv): boolean =>
  !KIV.config.isPortalInstance() && KIV.isAdvancedResourceLoggedIn();

const isColleaguesAppointment = (KIV: Kiv, { resourceid }: ReservationFields): boolean =>
  canSeeColleagues(KIV) && String(resourceid) !== String(KIV.getLoggedUserId());

/** Counts the colleagues' appointments that the list hides. */
export const countHiddenAppointments = (KIV: Kiv, items: readonly ReservationFields[], onlyOwn: boolean): number =>
  onlyOwn ? items.filter((reservation) => isColleaguesAppointment(KIV, reservation)).length : 0;

/** Groups the appointments by day and keeps their order. `onlyOwn` leaves out the colleagues' appointments. */
export function groupByDay(KIV: Kiv, items: readonly ReservationFields[], onlyOwn: boolean): DayGroup[] {
  const groups = new Map<string, ReservationFields[]>();
  for (const reservation of items) {
    if (onlyOwn && isColleaguesAppointment(KIV, reservation)) continue;
    const date = reservation.start_date ?? "";
    const group = groups.get(date);
    if (group) group.push(reservation);
    else groups.set(date, [reservation]);
  }
  return [...groups].map(([date, reservations]) => ({ date, reservations }));
}

/** A patient who has not arrived this many minutes after the start no longer counts as the next one. */
const MAX_ARRIVAL_DELAY_MINUTES = 15;
/**
 * If an appointment began this many minutes before the latest finished one, staff have probably forgotten to mark it as
 * finished.
 */
const FORGOTTEN_CHECK_OUT_AFTER_MINUTES = 60;

const isFinished = (reservation: ReservationFields) =>
  !empty(reservation.checked_out) || isReservationCompleted(reservation);
const hasArrived = ({ checked_in }: ReservationFields) => !empty(checked_in);

/**
 * Returns the start time (in minutes) of the latest appointment that staff have marked as finished. If none is marked,
 * returns the start time of the first patient who has arrived. An hour after that time, returns infinity instead,
 * because this clinic does not seem to mark finished appointments.
 */
function estimateLatestFinishedStartMinutes(
  reservations: readonly ReservationFields[],
  currentMinutes: number,
): number {
  const arrivedReservations = reservations.filter(hasArrived);
  const finishedMinutes = arrivedReservations.filter(isFinished).map(getStartMinutes);
  if (finishedMinutes.length > 0) return Math.max(...finishedMinutes);
  const firstMinutes = arrivedReservations[0] ? getStartMinutes(arrivedReservations[0]) : 0;
  return currentMinutes < firstMinutes + FORGOTTEN_CHECK_OUT_AFTER_MINUTES ? firstMinutes : Number.POSITIVE_INFINITY;
}

/**
 * Finds the doctor's next appointment of today, in the clinic's time zone. A patient who has arrived stays the next one
 * even if the doctor is very late, unless staff probably forgot to mark the appointment as finished.
 */
export function findNextAppointment(KIV: Kiv, items: readonly ReservationFields[], now: number) {
  const clinicTime = shiftToInstanceTimeZone(KIV, new Date(now));
  const today = formatInstanceDate(KIV, clinicTime);
  const currentMinutes = clinicTime.getHours() * 60 + clinicTime.getMinutes();
  const todaysReservations = items.filter(
    (reservation) => reservation.start_date === today && !isColleaguesAppointment(KIV, reservation),
  );
  const progressMinutes = estimateLatestFinishedStartMinutes(todaysReservations, currentMinutes);
  return todaysReservations.find(
    (reservation) =>
      isPatientExpected(reservation) &&
      !isFinished(reservation) &&
      (getStartMinutes(reservation) > currentMinutes - MAX_ARRIVAL_DELAY_MINUTES ||
        (hasArrived(reservation) &&
          getStartMinutes(reservation) > progressMinutes - FORGOTTEN_CHECK_OUT_AFTER_MINUTES)),
  );
}
