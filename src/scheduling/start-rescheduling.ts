/*
 * Starts moving an appointment: stores it, then opens the list of slots with its id in the query.
 */
import type { Kiv } from "../core/kiv.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { openLazyPageFromList } from "../shell/list-position.ts";
import { encodePlatformQuery } from "../utilities/query.ts";

/** Opens the list of slots to which this appointment can be moved. */
export function startRescheduling(
  KIV: Kiv,
  reservation: ReservationFields,
  criteria: Record<string, unknown>,
  options?: PageChangeOptions,
): void {
  KIV.localStorage.set("rescheduleReservation", reservation);
  // The criteria come last, so a `reservationid` among them would replace the id of this
  // appointment.
  const query = encodePlatformQuery({ reservationid: reservation.resid, ...criteria });
  void openLazyPageFromList(KIV, "availabilities", `query/${query}`, options);
}
