import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStartDate,
  isReservationActive,
  isReservationCompleted,
} from "../../../records/reservation-status.ts";

export interface DayGroup {
  date: string;
  reservations: ReservationFields[];
}

/** The appointments by day, in their order; a doctor may leave out those of colleagues. */
export function groupByDay(KIV: Kiv, items: readonly ReservationFields[], onlyOwn: boolean): DayGroup[] {
  const leavesOut = onlyOwn && !KIV.config.isPortalInstance() && KIV.isAdvancedResourceLoggedIn();
  const own = String(KIV.getLoggedUserId());
  const groups = new Map<string, ReservationFields[]>();
  for (const one of items) {
    if (leavesOut && String(one.resourceid) !== own) continue;
    const date = one.start_date ?? "";
    const group = groups.get(date);
    if (group) group.push(one);
    else groups.set(date, [one]);
  }
  return [...groups].map(([date, reservations]) => ({ date, reservations }));
}

/** A visit may run late, and its patient is still the next one. */
const LATE = 15 * 60_000;

export const nextAppointment = (KIV: Kiv, items: readonly ReservationFields[], now: number) =>
  items.find(
    (one) =>
      isReservationActive(one) &&
      !isReservationCompleted(one) &&
      getReservationStartDate(KIV, one).getTime() > now - LATE,
  );
