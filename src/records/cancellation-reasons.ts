import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { getResponseItems } from "../core/platform-data.ts";
import { declareTranslationKeys, t } from "../translations/translator.ts";
import { toInteger, toIntegerOrZero } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { type CancellationReason, getCancellationReasons } from "./reservation-requests.ts";

/** Whether the patient can only ask the clinic to cancel the appointment. */
export const isCancellationOnRequest = (reservation: ReservationFields): boolean =>
  toInteger(reservation.deferred_cancel_enabled) === constants.DEFERRED_CANCEL;

/**
 * Whether the app can cancel the appointment directly, without asking the clinic. Also true if the platform sends no
 * `deferred_cancel_enabled`.
 */
export const isDirectCancellationEnabled = ({ deferred_cancel_enabled }: ReservationFields): boolean =>
  toIntegerOrZero(deferred_cancel_enabled) === constants.ENABLED_CANCEL;

export const shouldAskForCancellationReason = (KIV: Kiv, reservation: ReservationFields): boolean =>
  KIV.config.isSettingOn("displayReservationCancelReason") && !isCancellationOnRequest(reservation);

/** Used if the clinic has no reasons of its own. */
const DEFAULT_REASON_TEXT_KEYS = declareTranslationKeys([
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

/** Returns an empty list after an error. The patient can then cancel without a reason. */
export async function fetchCancellationReasons(KIV: Kiv): Promise<CancellationReason[]> {
  const response = await getCancellationReasons(KIV);
  if (response.result !== "OK") return [];
  const clinicReasons = getResponseItems(response.return);
  return clinicReasons.length > 0
    ? clinicReasons
    : DEFAULT_REASON_TEXT_KEYS.map((key) => ({ value: key, label: t(key) }));
}
