import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import type { PreloadedReservation } from "../store.ts";

/** Storage keys in which other pages save an appointment that they have just booked or changed. */
const PRELOADED_RESERVATION_STORAGE_KEYS = ["last_reservation_added", "last_reservation_modified"] as const;

/**
 * Returns the appointment that another page has saved and removes it from storage. The page can then show it without a
 * request.
 */
export function takePreloadedReservation(KIV: Kiv, resid: Id): PreloadedReservation | undefined {
  const storage = KIV.localStorage;
  storage.unset("from_summary_reservation");
  for (const name of PRELOADED_RESERVATION_STORAGE_KEYS) {
    const reservation = storage.take(name);
    if (!reservation) continue;
    const checkinConfigs = storage.take(`${name}_checkin_configs`);
    const kivConfigurations = storage.take(`${name}_kiv_configurations`);
    // Ignores a saved appointment with another id. Also ignores an appointment without check-in settings: the response
    // to its booking was lost, so the page has to fetch the settings with the list.
    if (reservation.resid === resid && checkinConfigs) return { reservation, checkinConfigs, kivConfigurations };
  }
  return undefined;
}
