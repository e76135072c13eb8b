import { formatInstanceDate, toInstanceClock } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPatientExpected } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { startMinutes } from "./operations.ts";

export interface DayGroup {
  date: string;
  reservations: ReservationFields[];
}

/** Of a list that may hold colleagues' appointments too. */
function isColleagues(KIV: Kiv, { resourceid }: ReservationFields): boolean {
  const seesOthers = !KIV.config.isPortalInstance() && KIV.isAdvancedResourceLoggedIn();
  return seesOthers && String(resourceid) !== String(KIV.getLoggedUserId());
}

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

const isSeen = ({ checked_out }: ReservationFields) => !empty(checked_out);
const isThere = ({ checked_in }: ReservationFields) => !empty(checked_in);

/**
 * The appointment that the doctor turns to now: whoever has come is waited for by no clock, however late it is. Read on
 * the clinic's clock, which counts for the whole list at once.
 */
export function nextAppointment(KIV: Kiv, items: readonly ReservationFields[], now: number) {
  const clock = toInstanceClock(KIV, new Date(now));
  const today = formatInstanceDate(KIV, clock);
  const minutes = clock.getHours() * 60 + clock.getMinutes();
  return items.find(
    (one) =>
      one.start_date === today &&
      !isColleagues(KIV, one) &&
      isPatientExpected(one) &&
      !isSeen(one) &&
      (isThere(one) || startMinutes(one) > minutes - LATE),
  );
}
