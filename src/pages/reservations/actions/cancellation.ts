import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { visitInLedger } from "../../../records/about-visit.ts";
import { isImmediate, isRequestOnly } from "../../../records/cancellation-reasons.ts";
import { refundNow, refundText } from "../../../records/refund.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isBundleReservation, isPaymentTaken } from "../../../records/reservation-status.ts";
import { offerThatStays } from "../../../records/swap-terms.ts";
import { clinicRequest } from "../../../records/visit-changes.ts";
import { createCancelDeferredForm, type DeferredCancellation } from "../../../services/deferred.ts";
import { handleFormRedirection } from "../../../services/form-posting.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { serviceTitle } from "../detail/texts.ts";
import { cancelAppointment } from "../operations.ts";
import { requestCancellation } from "../requests.ts";
import type { Operation } from "../store.ts";

/** Another appointment of the set is cancelled with this one, and its money may be lost. */
function paidText(KIV: Kiv, other: ReservationFields): string {
  const refund = refundNow(KIV, other);
  const text = t("Kiv Cancelled Too Paid", [escapeMarkup(serviceTitle(KIV, other))]);
  return typeof refund === "object" ? `${text} ${t("Kiv Cancelled Too Refund", [refund.amount])}` : text;
}

const isOtherOfSet = (reservation: ReservationFields, other: ReservationFields): boolean =>
  !empty(other.bundle_setid) &&
  String(other.bundle_setid) === String(reservation.bundle_setid) &&
  String(other.resid) !== String(reservation.resid);

/** What the patient has to know before cancelling, the money above all; markup. `known` are the patient's appointments. */
export function cancellationText(KIV: Kiv, reservation: ReservationFields, known: ReservationFields[] = []): string {
  const offer = offerThatStays(KIV, reservation, known);
  return [questionText(KIV, reservation, known), offer].filter(Boolean).join("<br><br>");
}

function questionText(KIV: Kiv, reservation: ReservationFields, known: ReservationFields[]): string {
  const money = refundText(KIV, reservation);
  if (isRequestOnly(reservation)) {
    const request = t(empty(reservation.deferred_cancel_url) ? "Deferred Email Canc Alert" : "Deferred Url Canc Alert");
    return money ?? request;
  }
  if (!isBundleReservation(reservation)) return money ?? `<div class="qv-text-bold">${t("Delete?")}</div>`;
  const paid = known.filter((one) => isOtherOfSet(reservation, one) && isPaymentTaken(one));
  const others = Object.keys(reservation.bundle_set_info ?? {}).length - 1;
  const texts = [money, ...paid.map((one) => paidText(KIV, one)), t("Delete Bundle Confirmation", [others])];
  return texts.filter(Boolean).join("<br><br>");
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
