import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  pickActiveReservations,
  pickCancelledReservations,
  pickCurrentAndFutureReservations,
  pickFutureReservations,
  pickPastReservations,
} from "../../../records/reservation-status.ts";
import { orderArrayByProperty } from "../../../utilities/lists.ts";

/** Returns a function that compares two records by one of their fields. */
const sortByField = <Name extends string>(key: Name, direction: "asc" | "desc" = "asc") =>
  orderArrayByProperty<Name>(direction === "desc" ? `-${key}` : key);

export interface ListedReservations {
  active: ReservationFields[];
  /**
   * Past appointments, latest first. On the page for cancelling appointments, this list contains the cancelled
   * appointments instead, even those with a future date.
   */
  past: ReservationFields[];
}

export function getListedReservations(
  KIV: Kiv,
  reservations: ReservationFields[],
  isCancelList: boolean,
): ListedReservations {
  const active = pickActiveReservations(reservations);
  const pastReservations = isCancelList ? pickCancelledReservations(reservations) : pickPastReservations(KIV, active);
  return {
    active: isCancelList ? pickFutureReservations(KIV, active) : pickCurrentAndFutureReservations(KIV, active),
    past: KIV.isFromKEZ111() ? [] : pastReservations.sort(sortByField("start_datetime_timestamp", "desc")),
  };
}
