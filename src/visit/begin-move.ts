import type { Kiv } from "../core/kiv.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { changePageFromList } from "../shell/list-place.ts";
import { encodeFormData } from "../utilities/query.ts";

/** For the free times, which show what is being moved, and leave the moved appointment under the other name. */
export function keepMoved(KIV: Kiv, reservation: ReservationFields): void {
  KIV.localStorage.set("rescheduleReservation", reservation);
  for (const key of ["rescheduleReservation", "last_reservation_modified"] as const) KIV.setLocalStorageDisposable(key);
}

/** Opens the free times to which an appointment of a list can be moved. */
export function beginMove(
  KIV: Kiv,
  reservation: ReservationFields,
  criteria: Record<string, unknown>,
  options?: PageChangeOptions,
): void {
  keepMoved(KIV, reservation);
  const query = encodeFormData({ reservationid: reservation.resid, ...criteria });
  void changePageFromList(KIV, "availabilities", `query/${query}`, options);
}
