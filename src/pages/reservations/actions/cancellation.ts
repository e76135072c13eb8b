import { isOffline } from "../../../core/device/offline-dialog.ts";
import type { Id } from "../../../core/envelope.ts";
import { log } from "../../../core/environment.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { aboutVisit } from "../../../records/about-visit.ts";
import { isImmediate, isRequestOnly } from "../../../records/cancellation-reasons.ts";
import { refundText, showNonRefundableInfo } from "../../../records/refund.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isBundleReservation, isOfflinePaymentMode } from "../../../records/reservation-status.ts";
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

async function askClinicToCancel(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  if (isOffline(KIV)) return;
  const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, reservation) });
  const answer = await requestCancellation(KIV, reservation, outcome);
  log(KIV, answer);
  const isReceived = empty(answer) || answer.result === "OK";
  // The appointment stands as it was until the clinic has read it: nothing else says that it was sent.
  if (isReceived) outcome.tell({ type: "success", msg: t("Deferred Email Success"), ignoreTimeout: true });
  else if (answer.exception === NO_ANSWER) {
    // The clinic may have the request, and nothing that could be looked up tells.
    outcome.tell({ type: "warning", msg: t("Deferred Request Unanswered"), ignoreTimeout: true });
  } else outcome.tell({ type: "danger", msg: answer.msg || t("Something Went Wrong") });
}

/** Cancels the appointment, or hands the wish to the clinic where only the clinic cancels. */
export const carryOutCancellation =
  (KIV: Kiv, reservation: ReservationFields, reason: Id): Operation =>
  async (dispatch) => {
    if (isImmediate(reservation)) await dispatch(cancelAppointment(KIV, reservation, reason));
    else if (empty(reservation.deferred_cancel_url)) await askClinicToCancel(KIV, reservation);
    else handleFormRedirection(KIV, createCancelDeferredForm(KIV, reservation as DeferredCancellation));
  };
