import { constants } from "../core/constants.ts";
import { getInstanceHoursUntil } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { NumericValue } from "../core/platform-data.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import { isCancellationResultUnknown } from "./appointment-subject.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getReservationStartDate, isReservationCancelled, isReservationStartPast } from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Patients can cancel appointments until this number of hours before the start. */
    resCancelMinAdvance: NumericValue;
  }
}

/** Whether the clinic allows the patient to cancel this appointment, at once or on request. */
export const isReservationCancellable = (reservation: ReservationFields): boolean =>
  toInteger(reservation.deferred_cancel_enabled) !== constants.DISABLED_CANCEL &&
  empty(reservation.insurance_cancellation_disabled) &&
  !empty(reservation.is_cancellable);

export const canPatientCancel = (KIV: Kiv, reservation: ReservationFields): boolean =>
  !isReservationCancelled(reservation) &&
  !isCancellationResultUnknown(reservation) &&
  !isReservationStartPast(KIV, reservation) &&
  isReservationCancellable(reservation);

/**
 * Whether the signed-in member of staff can cancel. Staff can cancel what patients cannot, also after the appointment
 * has started.
 */
export const canStaffCancel = (KIV: Kiv, reservation: ReservationFields): boolean =>
  !isReservationCancelled(reservation) &&
  !isCancellationResultUnknown(reservation) &&
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_cancel_reservations"));

export function isTooLateToCancel(KIV: Kiv, reservation: ReservationFields): boolean {
  const minHours = KIV.config.getInstanceConfig("resCancelMinAdvance");
  return !empty(minHours) && getInstanceHoursUntil(KIV, getReservationStartDate(KIV, reservation)) < Number(minHours);
}

/**
 * Returns the alert that explains why the appointment cannot be cancelled now, or undefined if it can. With
 * `checksNotice` false, ignores the clinic's deadline (`resCancelMinAdvance`), so that staff can cancel later than
 * patients.
 */
export function getCancellationRefusalAlert(
  KIV: Kiv,
  reservation: ReservationFields,
  checksNotice = true,
): (AlertOptions & { msg: string }) | undefined {
  if (isReservationCancelled(reservation)) return { type: "warning", msg: t("Kiv Cancelled Meanwhile") };
  if (!checksNotice || !isTooLateToCancel(KIV, reservation)) return undefined;
  const settings = (["resCancelMinAdvance", "adminPhone"] as const).map((name) => KIV.config.getInstanceConfig(name));
  return { type: "danger", msg: t("Appointment Undeletable", settings) };
}
