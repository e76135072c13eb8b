import { constants } from "../core/constants.ts";
import { itemsOf } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { phraseKeys, t } from "../phrases/translator.ts";
import { wholeNumber, wholeOrZero } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { type CancellationReason, getCancellationReasons } from "./reservation-requests.ts";

/** Only the clinic itself cancels such an appointment. */
export const isRequestOnly = (reservation: ReservationFields): boolean =>
  wholeNumber(reservation.deferred_cancel_enabled) === constants.DEFERRED_CANCEL;

/** A platform that says nothing else cancels at once. */
export const isImmediate = ({ deferred_cancel_enabled }: ReservationFields): boolean =>
  wholeOrZero(deferred_cancel_enabled) === constants.ENABLED_CANCEL;

export const asksForReason = (KIV: Kiv, reservation: ReservationFields): boolean =>
  KIV.config.isSettingOn("displayReservationCancelReason") && !isRequestOnly(reservation);

/** For clinics that have none of their own. */
const commonReasons = phraseKeys([
  "Cancel 0",
  "Cancel 1",
  "Cancel 2",
  "Cancel 3",
  "Cancel 4",
  "Cancel 5",
  "Cancel 6",
  "Cancel 7",
  "Cancel 8",
  "Cancel 9",
  "Cancel 10",
]);

/** Without reasons the patient can cancel all the same. */
export async function cancellationReasons(KIV: Kiv): Promise<CancellationReason[]> {
  const answer = await getCancellationReasons(KIV);
  if (answer.result !== "OK") return [];
  const own = itemsOf(answer.return);
  return own.length > 0 ? own : commonReasons.map((key) => ({ value: key, label: t(key) }));
}
