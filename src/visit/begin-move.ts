import type { Kiv } from "../core/kiv.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { changePageFromList } from "../shell/list-place.ts";
import { encodeFormData } from "../utilities/query.ts";

/** Opens the free times to which an appointment of a list can be moved. */
export function beginMove(
  KIV: Kiv,
  reservation: ReservationFields,
  criteria: Record<string, unknown>,
  options?: PageChangeOptions,
): void {
  KIV.localStorage.set("rescheduleReservation", reservation);
  const query = encodeFormData({ reservationid: reservation.resid, ...criteria });
  void changePageFromList(KIV, "availabilities", `query/${query}`, options);
}
