import { formatInstanceDate, parseInstanceDate, toInstanceClock } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPatientExpected, isReservationCompleted } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { startMinutes } from "./operations.ts";

export interface DayGroup {
  date: string;
  reservations: ReservationFields[];
}

export const isPastDay = (KIV: Kiv, date: string, today: string | undefined): boolean =>
  today !== undefined && parseInstanceDate(KIV, date) < parseInstanceDate(KIV, today);

/** Whether the list may hold colleagues' appointments too. */
export const seesColleagues = (KIV: Kiv): boolean => !KIV.config.isPortalInstance() && KIV.isAdvancedResourceLoggedIn();

const isColleagues = (KIV: Kiv, { resourceid }: ReservationFields): boolean =>
  seesColleagues(KIV) && String(resourceid) !== String(KIV.getLoggedUserId());

/** How many appointments with colleagues a doctor's own list leaves out. */
export const countLeftOut = (KIV: Kiv, items: readonly ReservationFields[], onlyOwn: boolean): number =>
  onlyOwn ? items.filter((one) => isColleagues(KIV, one)).length : 0;

/** The appointments by day, in their order; a doctor may leave out those of colleagues. */
export function groupByDay(KIV: Kiv, items: readonly ReservationFields[], onlyOwn: boolean): DayGroup[] {
  const groups = new Map<string, ReservationFields[]>();
  for (const one of items) {
    if (onlyOwn && isColleagues(KIV, one)) continue;
    const date = one.start_date ?? "";
    const group = groups.get(date);
    if (group) group.push(one);
    else groups.set(date, [one]);
  }
  return [...groups].map(([date, reservations]) => ({ date, reservations }));
}

/** Minutes after which a patient who has not come is no longer the next one. */
const LATE = 15;
/** Minutes after which a visit counts as seen though nobody has marked it. */
const UNMARKED = 60;

const isSeen = (one: ReservationFields) => !empty(one.checked_out) || isReservationCompleted(one);
const isThere = ({ checked_in }: ReservationFields) => !empty(checked_in);

/**
 * The time of the day's list that the doctor has come to, as the visits marked as seen tell it. Where none is marked an
 * hour after the first one, the clinic marks none, and nothing but the clock tells.
 */
function reachedMinutes(visits: readonly ReservationFields[], minutes: number): number {
  const came = visits.filter(isThere);
  const seen = came.filter(isSeen).map(startMinutes);
  if (seen.length > 0) return Math.max(...seen);
  const first = came[0] ? startMinutes(came[0]) : 0;
  return minutes < first + UNMARKED ? first : Number.POSITIVE_INFINITY;
}

/**
 * The appointment that the doctor turns to now. Whoever has come is waited for however late the doctor is, and passed
 * only where a mark was forgotten. Read on the clinic's clock, which counts for the whole list at once.
 */
export function nextAppointment(KIV: Kiv, items: readonly ReservationFields[], now: number) {
  const clock = toInstanceClock(KIV, new Date(now));
  const today = formatInstanceDate(KIV, clock);
  const minutes = clock.getHours() * 60 + clock.getMinutes();
  const visits = items.filter((one) => one.start_date === today && !isColleagues(KIV, one));
  const reached = reachedMinutes(visits, minutes);
  return visits.find(
    (one) =>
      isPatientExpected(one) &&
      !isSeen(one) &&
      (startMinutes(one) > minutes - LATE || (isThere(one) && startMinutes(one) > reached - UNMARKED)),
  );
}
