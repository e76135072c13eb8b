import { usesNewerPage } from "../core/config/newer-pages.ts";
import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { submitChange } from "../core/page/change-tracker.ts";
import { invalidateData } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { cancellationChange, createCancellationData } from "../records/appointment-changes.ts";
import { getAppointmentChangeTrackerFields } from "../records/appointment-name.ts";
import { getOfferStillValidText } from "../records/earlier-appointment-terms.ts";
import { getRefundIfCancelledNow, type PossibleRefund } from "../records/refund.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { cancelReservation } from "../records/reservation-requests.ts";
import { isBundleReservation, isPaymentReceived, isUnacceptedOffer } from "../records/reservation-status.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { escapeHtml } from "../utilities/text.ts";

/**
 * Returns the texts that staff read before they cancel an appointment, each as HTML. `knownAppointments` are the
 * patient's appointments.
 */
export function getStaffCancellationTexts(
  KIV: Kiv,
  reservation: ReservationFields,
  knownAppointments: readonly ReservationFields[] = [],
): string[] {
  const otherAppointmentsCount = Object.keys(reservation.bundle_set_info ?? {}).length - 1;
  // The texts depend on the page, because clinics can change them for each of the two pages.
  const [bundleQuestion, payByLinkText] = usesNewerPage(KIV, "patients")
    ? [
        t("Delete Bundle Confirmation", [otherAppointmentsCount]),
        t("Conekta Pay Link Refund Policy Cancellation: staff"),
      ]
    : [
        t("Delete Bundle Confirmation Operator", [otherAppointmentsCount]),
        t("Conekta Pay Link Refund Policy Cancellation Admin"),
      ];
  const question = isBundleReservation(reservation)
    ? bundleQuestion
    : `<strong>${t(isUnacceptedOffer(reservation) ? "Kiv Admin Cancel Offer" : "Delete?")}</strong>`;
  const offerText = getOfferStillValidText(KIV, reservation, knownAppointments);
  return [question, formatStaffCancellationRefund(KIV, reservation, payByLinkText), offerText].filter(Boolean);
}

/**
 * Returns the refund that the patient gets if staff cancel the appointment now. Returns undefined if the refund is
 * unknown, or if there is nothing to refund.
 */
function getStaffCancellationRefund(KIV: Kiv, reservation: ReservationFields): PossibleRefund | undefined {
  const refund = getRefundIfCancelledNow(KIV, reservation);
  // The clinic may have no refund tiers for this appointment. Staff must not promise a refund then.
  return typeof refund === "object" && empty(reservation.is_partially_refundable) ? undefined : refund;
}

/** Returns how many percent of the price the platform refunds if staff cancel now. */
export function getRefundPercent(KIV: Kiv, reservation: ReservationFields): number {
  const refund = getStaffCancellationRefund(KIV, reservation);
  if (refund) return typeof refund === "object" ? refund.percent : 0;
  // If the clinic has no refund tiers, it refunds either the full price or nothing.
  const isFullRefund = isPaymentReceived(reservation) && empty(reservation.refund_cancel_policy);
  return isFullRefund && KIV.config.isSettingOn("onlineReservationPaymentRefund") ? 100 : 0;
}

/** Returns the text about the refund that staff read to the patient. Returns an empty text if the refund is unknown. */
export function formatStaffCancellationRefund(KIV: Kiv, reservation: ReservationFields, payByLinkText: string): string {
  const refund = getStaffCancellationRefund(KIV, reservation);
  if (!refund) return "";
  if (refund === "atDesk") return t("Kiv Admin Manual Refund Policy");
  if (refund === "never") return payByLinkText;
  if (refund.percent === 0) return t("Kiv Refund Percent 0 Dialog: staff");
  const details = [refund.percent, refund.amount, ...refund.until];
  return refund.appliesUntilStart
    ? t("Kiv Refund Time 0 Dialog: staff", details)
    : t("Kiv Total Refund Within Dialog: staff", details);
}

/**
 * Cancels an appointment for a patient and shows the result. `showAppointment` receives the fields that have changed.
 */
export async function cancelAppointmentForPatient(
  KIV: Kiv,
  reservation: ReservationFields,
  reason: Id,
  showAppointment: (currentRecord: ReservationFields) => void,
): Promise<void> {
  const appointmentSubject = getAppointmentChangeTrackerFields(KIV, reservation);
  await submitChange(KIV, cancellationChange, {
    ...appointmentSubject,
    // The message must contain the appointment, and not only the patient, who may have other ones.
    patientName: undefined,
    data: createCancellationData(reservation),
    send: (requestContext) => cancelReservation(KIV, reservation, reason, requestContext),
    onOutcomeKnown({ state, currentRecord = state === "made" ? { is_pending: constants.RES_ADMIN_CANCELLED } : {} }) {
      showAppointment(currentRecord);
      // After a refusal the clinic may have changed or deleted the appointment.
      if (state === "refused") invalidateData(KIV, "appointments");
    },
    // Shows the message above the list without opening another page, because staff may want to cancel the next
    // appointment too.
    show: (_result, alert, requestContext) =>
      requestContext.notify({
        ...alert,
        msg: `${escapeHtml(appointmentSubject.subjectName)}: ${alert.msg}`,
        isFromPreviousPage: true,
      }),
  });
}
