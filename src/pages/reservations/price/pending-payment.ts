import { useEffect, useMemo } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { applyPendingPaymentToAppointment } from "../../../records/apply-pending-payment.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import {
  isPaymentNotStarted,
  isPaymentReceived,
  isPaymentReceivedOrRefunded,
  isPaymentRefunded,
  isPaymentStarted,
  isReservationCancelled,
} from "../../../records/reservation-status.ts";
import { pollPayment, savePaymentResultFromUrl } from "../../../services/payment-result.ts";
import { buildPaymentKey, deletePendingPayment, findPendingPayment } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import { fetchReservationInPayment } from "../requests.ts";
import { useReservationsDispatch } from "../store.ts";
import { fetchReservationList } from "../thunks.ts";

const getPaymentKey = ({ resid }: ReservationFields) => buildPaymentKey("reservation", resid ?? "");

/**
 * Returns whether the patient has paid, or started to pay in this browser, but the clinic has not received the money
 * yet.
 */
export const isAppointmentPaymentUnconfirmed = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isPaymentNotStarted(reservation)
    ? findPendingPayment(KIV, getPaymentKey(reservation)) !== undefined
    : !isPaymentReceivedOrRefunded(reservation);

/**
 * Returns the appointment including a payment that the patient has just made. Shows an alert if the patient has
 * cancelled the payment at the provider.
 */
export function useReservationWithPendingPayment(reservation: ReservationFields): ReservationFields {
  const KIV = useKiv();
  const { isProviderUnpaid, updatedReservation } = useMemo(() => {
    const key = getPaymentKey(reservation);
    const result = savePaymentResultFromUrl(KIV, key);
    // Does not report a cancelled payment while an earlier attempt is still pending.
    return {
      isProviderUnpaid: result === "unpaid" && !findPendingPayment(KIV, key),
      updatedReservation: applyPendingPaymentToAppointment(KIV, reservation),
    };
  }, [KIV, reservation]);
  const isPaymentCancelled = isProviderUnpaid && isPayButtonVisible(KIV, updatedReservation);
  useEffect(() => {
    if (isPaymentCancelled) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Reservation Cancelled Payment") });
  }, [KIV, isPaymentCancelled]);
  return updatedReservation;
}

/** Shows an alert once when the clinic has received a payment that the patient has made in this browser. */
function useNotifyPaymentReceived(key: string, isReceived: boolean, isCancelled: boolean): void {
  const KIV = useKiv();
  useEffect(() => {
    if (isCancelled || !isReceived || !findPendingPayment(KIV, key)) return;
    deletePendingPayment(KIV, key);
    KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Payment Arrived") });
  }, [KIV, key, isReceived, isCancelled]);
}

/**
 * Polls a pending payment. When the payment's status changes, updates the page, so that the patient does not pay twice.
 */
export function usePendingPaymentPolling(reservation: ReservationFields): void {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const resid = reservation.resid ?? "";
  const patientId = getPatientId(KIV, reservation);
  const key = getPaymentKey(reservation);
  const isCancelled = isReservationCancelled(reservation);
  const isUnpaid = isPaymentNotStarted(reservation);
  const isPending =
    (isCancelled || !isUnpaid || isPayButtonVisible(KIV, reservation)) &&
    isAppointmentPaymentUnconfirmed(KIV, reservation) &&
    findPendingPayment(KIV, key) !== undefined;
  useNotifyPaymentReceived(key, isPaymentReceived(reservation), isCancelled);

  useEffect(() => {
    if (!isPending) return;
    const showPaidReservation = (paidReservation: ReservationFields = {}) => {
      if (isCancelled) deletePendingPayment(KIV, key);
      KIV.clearResponseCacheItemsByJsonFn("reservations");
      dispatch(fetchReservationList(KIV, resid));
      if (isCancelled && !isPaymentRefunded(paidReservation))
        KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Arrived After Cancellation") });
    };
    return pollPayment(
      KIV,
      () => fetchReservationInPayment(KIV, resid, patientId),
      (current) => current !== undefined && (isUnpaid ? isPaymentStarted : isPaymentReceivedOrRefunded)(current),
      showPaidReservation,
    );
  }, [KIV, dispatch, resid, patientId, key, isPending, isCancelled, isUnpaid]);
}
