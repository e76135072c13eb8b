import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Seed } from "../store.ts";

/** Left in the session by the booking, or by whatever has just changed an appointment. */
const HANDED_OVER = ["last_reservation_added", "last_reservation_modified"] as const;

/** Takes the appointment that another page has handed over, so that it shows without a request. */
export function takeSeed(KIV: Kiv, resid: Id): Seed | undefined {
  const store = KIV.localStorage;
  store.unset("from_summary_reservation");
  for (const name of HANDED_OVER) {
    const reservation = store.take(name);
    if (!reservation) continue;
    const checkinConfigs = store.take(`${name}_checkin_configs`);
    const kivConfigurations = store.take(`${name}_kiv_configurations`);
    // One that was left behind on the way to another appointment is of no more use. One whose booking went unanswered
    // comes without its clinic's check-in, which only the list has.
    if (reservation.resid === resid && checkinConfigs) return { reservation, checkinConfigs, kivConfigurations };
  }
  return undefined;
}
