import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { visitInLedger } from "../../../records/about-visit.ts";
import { isImmediate, isRequestOnly } from "../../../records/cancellation-reasons.ts";
import { refundText, showNonRefundableInfo } from "../../../records/refund.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isBundleReservation, isOfflinePaymentMode } from "../../../records/reservation-status.ts";
import { clinicRequest } from "../../../records/visit-changes.ts";
import { createCancelDeferredForm, type DeferredCancellation } from "../../../services/deferred.ts";
import { handleFormRedirection } from "../../../services/form-posting.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { cancelAppointment } from "../operations.ts";
import { requestCancellation } from "../requests.ts";
import type { Operation } from "../store.ts";

/** What the patient has to know before cancelling, the money above all; markup. */
export function cancellationText(KIV: Kiv, reservation: ReservationFields): string {
  if (isOfflinePaymentMode(reservation)) return t("KIV Patient Manual Refund Policy");
  if (showNonRefundableInfo(KIV, reservation)) return t("Conekta Pay Link Refund Policy Cancellation");
  const refund = refundText(KIV, reservation);
  if (refund) return refund;
  if (isRequestOnly(reservation)) {
    return empty(reservation.deferred_cancel_url) ? t("Deferred Email Canc Alert") : t("Deferred Url Canc Alert");
  }
  if (isBundleReservation(reservation)) {
    const others = Object.keys(reservation.bundle_set_info ?? {}).length - 1;
    return t("Delete Bundle Confirmation", [others]);
  }
  return `<div class="qv-text-bold">${t("Delete?")}</div>`;
}

/** The appointment stands as it was until the clinic has read it. */
const askClinicToCancel = (KIV: Kiv, reservation: ReservationFields) =>
  makeChange(KIV, clinicRequest, {
    ...visitInLedger(KIV, reservation),
    data: {},
    async send(outcome) {
      const answer = await requestCancellation(KIV, reservation, outcome);
      return empty(answer) ? { result: "OK" } : answer;
    },
  });

/** Cancels the appointment, or hands the wish to the clinic where only the clinic cancels. */
export const carryOutCancellation =
  (KIV: Kiv, reservation: ReservationFields, reason: Id): Operation =>
  async (dispatch) => {
    if (isImmediate(reservation)) await dispatch(cancelAppointment(KIV, reservation, reason));
    else if (empty(reservation.deferred_cancel_url)) await askClinicToCancel(KIV, reservation);
    else handleFormRedirection(KIV, createCancelDeferredForm(KIV, reservation as DeferredCancellation));
  };
