/*
 * Splits a list of reservations into the two groups that the page shows: present and past ones, or
 * future and cancelled ones for the cancel list.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  pickActiveReservations,
  pickCancelledReservations,
  pickFutureReservations,
  pickPastReservations,
  pickPresentReservations,
} from "../../../records/reservation-status.ts";
import { orderArrayByProperty } from "../../../utilities/lists.ts";

/** Compares two records by one of their members. */
const sortByField = <Name extends string>(key: Name, way: "asc" | "desc" = "asc") =>
  orderArrayByProperty<Name>(way === "desc" ? `-${key}` : key);

export interface ListedReservations {
  active: ReservationFields[];
  /** Or cancelled ones, also those that are still to come; latest first. */
  past: ReservationFields[];
}

export function listedReservations(KIV: Kiv, all: ReservationFields[], isCancel: boolean): ListedReservations {
  const active = pickActiveReservations(all);
  // Cancelled ones are picked from the full list, but past ones from the active subset, so
  // whatever that subset leaves out cannot turn up as past.
  const others = isCancel ? pickCancelledReservations(all) : pickPastReservations(KIV, active);
  // When `isFromKEZ111` holds, the second group stays empty whatever was picked.
  return {
    active: isCancel ? pickFutureReservations(KIV, active) : pickPresentReservations(KIV, active),
    past: KIV.isFromKEZ111() ? [] : others.sort(sortByField("start_datetime_timestamp", "desc")),
  };
}
