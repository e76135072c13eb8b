import { constants } from "../core/constants.ts";
import type { Digits } from "../core/envelope.ts";
import { getInstanceHoursUntil } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getReservationStartDate, isReservationCancelled, isReservationStartPast } from "./reservation-status.ts";
import { isCancellationUnknown } from "./visit-matter.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Hours before the start until which an appointment can be cancelled. */
    resCancelMinAdvance: Digits;
  }
}

/** Whether the clinic leaves it to the patient, at once or by asking. */
export const isReservationCancellable = (reservation: ReservationFields): boolean =>
  wholeNumber(reservation.deferred_cancel_enabled) !== constants.DISABLED_CANCEL &&
  empty(reservation.insurance_cancellation_disabled) &&
  !empty(reservation.is_cancellable);

/** Whether the patient may give the appointment up now. */
export const mayPatientCancel = (KIV: Kiv, reservation: ReservationFields): boolean =>
  !isReservationCancelled(reservation) &&
  !isCancellationUnknown(reservation) &&
  !isReservationStartPast(KIV, reservation) &&
  isReservationCancellable(reservation);

/** Staff cancel what patients may not, and a doctor also a visit whose time has come. */
export const mayStaffCancel = (KIV: Kiv, reservation: ReservationFields): boolean =>
  !isReservationCancelled(reservation) &&
  !isCancellationUnknown(reservation) &&
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_cancel_reservations"));

export function isTooLateToCancel(KIV: Kiv, reservation: ReservationFields): boolean {
  const notice = KIV.config.getInstanceConfig("resCancelMinAdvance");
  return !empty(notice) && getInstanceHoursUntil(KIV, getReservationStartDate(KIV, reservation)) < Number(notice);
}

/**
 * Why the appointment can no longer be cancelled, in words for a patient or for staff; nothing while it can. Some pages
 * let staff cancel at any time.
 */
export function whyNotCancelled(
  KIV: Kiv,
  reservation: ReservationFields,
  keepsNotice = true,
): (AlertOptions & { msg: string }) | undefined {
  if (isReservationCancelled(reservation)) return { type: "warning", msg: t("Kiv Cancelled Meanwhile") };
  if (!keepsNotice || !isTooLateToCancel(KIV, reservation)) return undefined;
  const settings = (["resCancelMinAdvance", "adminPhone"] as const).map((name) => KIV.config.getInstanceConfig(name));
  return { type: "danger", msg: t("Appointment Undeletable", settings) };
}
