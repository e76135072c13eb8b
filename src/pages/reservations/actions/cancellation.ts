import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { requestToClinicChange } from "../../../records/appointment-changes.ts";
import { getAppointmentChangeTrackerFields } from "../../../records/appointment-name.ts";
import { isCancellationOnRequest, isDirectCancellationEnabled } from "../../../records/cancellation-reasons.ts";
import { getOfferStillValidText } from "../../../records/earlier-appointment-terms.ts";
import { getRefundIfCancelledNow, getRefundText } from "../../../records/refund.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isBundleReservation, isPaymentReceived } from "../../../records/reservation-status.ts";
import { type CancellationFormReservation, createCancelDeferredForm } from "../../../services/deferred-requests.ts";
import { handleFormRedirection } from "../../../services/form-posting.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { getVisibleServiceName } from "../detail/appointment-detail-texts.ts";
import { requestCancellationByClinic } from "../requests.ts";
import type { ReservationsThunk } from "../store.ts";
import { cancelAppointment } from "../thunks.ts";

/**
 * Returns a text which says that another paid appointment of the bundle is cancelled too, and how much of its price is
 * refunded.
 */
function getOtherPaidAppointmentText(KIV: Kiv, otherReservation: ReservationFields): string {
  const refund = getRefundIfCancelledNow(KIV, otherReservation);
  const refundText =
    typeof refund === "object" && refund.percent > 0
      ? t("Kiv Cancelled Too Refund", [refund.amount])
      : getRefundText(KIV, otherReservation);
  const text = t("Kiv Cancelled Too Paid", [escapeHtml(getVisibleServiceName(KIV, otherReservation))]);
  return [text, refundText].filter(Boolean).join(" ");
}

const isOtherInBundle = (reservation: ReservationFields, otherReservation: ReservationFields): boolean =>
  !empty(otherReservation.bundle_setid) &&
  String(otherReservation.bundle_setid) === String(reservation.bundle_setid) &&
  String(otherReservation.resid) !== String(reservation.resid);

/**
 * Returns the text (HTML) that the patient reads before cancelling, with the refund first. `patientReservations` are
 * the patient's appointments that the page has loaded.
 */
export function getCancellationText(
  KIV: Kiv,
  reservation: ReservationFields,
  patientReservations: ReservationFields[] = [],
): string {
  const texts = [
    getRefundText(KIV, reservation),
    getOfferStillValidText(KIV, reservation, patientReservations),
    ...getQuestionTexts(KIV, reservation, patientReservations),
  ];
  return texts.filter(Boolean).join("<br><br>");
}

/** Returns the question that the dialog's buttons answer, or how to cancel if only the clinic can do it. */
function getQuestionTexts(
  KIV: Kiv,
  reservation: ReservationFields,
  patientReservations: ReservationFields[],
): string[] {
  if (isCancellationOnRequest(reservation))
    return [t(empty(reservation.deferred_cancel_url) ? "Deferred Email Canc Alert" : "Deferred Url Canc Alert")];
  if (!isBundleReservation(reservation)) return [`<div class="qv-text-bold">${t("Delete?")}</div>`];
  const paidOthers = patientReservations.filter(
    (otherReservation) => isOtherInBundle(reservation, otherReservation) && isPaymentReceived(otherReservation),
  );
  const otherCount = Object.keys(reservation.bundle_set_info ?? {}).length - 1;
  return [
    ...paidOthers.map((otherReservation) => getOtherPaidAppointmentText(KIV, otherReservation)),
    t("Delete Bundle Confirmation", [otherCount]),
  ];
}

/** Asks the clinic to cancel. The appointment stays unchanged until the clinic has processed the request. */
const submitCancellationRequestToClinic = (KIV: Kiv, reservation: ReservationFields) =>
  submitChange(KIV, requestToClinicChange, {
    ...getAppointmentChangeTrackerFields(KIV, reservation),
    data: {},
    async send(requestContext) {
      const response = await requestCancellationByClinic(KIV, reservation, requestContext);
      return empty(response) ? { result: "OK" } : response;
    },
  });

/** Cancels the appointment. If only the clinic can cancel it, sends a request or opens the clinic's page. */
export const cancelOrRequestCancellation =
  (KIV: Kiv, reservation: ReservationFields, reason: Id): ReservationsThunk =>
  async (dispatch) => {
    if (isDirectCancellationEnabled(reservation)) await dispatch(cancelAppointment(KIV, reservation, reason));
    else if (empty(reservation.deferred_cancel_url)) await submitCancellationRequestToClinic(KIV, reservation);
    else handleFormRedirection(KIV, createCancelDeferredForm(KIV, reservation as CancellationFormReservation));
  };
