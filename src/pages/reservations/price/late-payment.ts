import { useEffect, useMemo } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { visitWithOwnPayment } from "../../../records/own-payment.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import {
  isPaymentKnown,
  isPaymentOpen,
  isPaymentSettled,
  isPaymentTaken,
  isReservationCancelled,
} from "../../../records/reservation-status.ts";
import { awaitPayment, takeProviderEnd } from "../../../services/late-payment.ts";
import { findUnderWay, forgetUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { fetchReservationList } from "../operations.ts";
import { useReservationsDispatch } from "../store.ts";

const keyOf = ({ resid }: ReservationFields) => paymentKey("reservation", resid ?? "");

/** The patient has paid, or begun to in this browser, and the clinic does not have the money yet. */
export const isPaymentUnderWay = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isPaymentOpen(reservation) ? findUnderWay(KIV, keyOf(reservation)) !== undefined : !isPaymentSettled(reservation);

/** The appointment with what the patient has just paid, for which the provider may have led back here. */
export function useOwnPayment(reservation: ReservationFields): ReservationFields {
  const KIV = useKiv();
  const { isUnpaid, known } = useMemo(() => {
    const key = keyOf(reservation);
    const end = takeProviderEnd(KIV, key);
    // An earlier attempt may still have paid, as the page says beside the button.
    return { isUnpaid: end === "unpaid" && !findUnderWay(KIV, key), known: visitWithOwnPayment(KIV, reservation) };
  }, [KIV, reservation]);
  const isCalledOff = isUnpaid && isPayButtonVisible(KIV, known);
  useEffect(() => {
    if (isCalledOff) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Reservation Cancelled Payment") });
  }, [KIV, isCalledOff]);
  return known;
}

/** Thanks for a payment that has led the patient out of the app, once. */
function useThanks(key: string, isTaken: boolean, isCancelled: boolean): void {
  const KIV = useKiv();
  useEffect(() => {
    if (isCancelled || !isTaken || !findUnderWay(KIV, key)) return;
    forgetUnderWay(KIV, key);
    KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Payment Arrived") });
  }, [KIV, key, isTaken, isCancelled]);
}

/** The page shows a late payment as soon as it arrives, so that nobody pays again. */
export function useLatePayment(reservation: ReservationFields): void {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const resid = reservation.resid ?? "";
  const key = keyOf(reservation);
  const isCancelled = isReservationCancelled(reservation);
  const isOpen = isPaymentOpen(reservation);
  const isAwaited =
    (isCancelled || !isOpen || isPayButtonVisible(KIV, reservation)) &&
    isPaymentUnderWay(KIV, reservation) &&
    findUnderWay(KIV, key) !== undefined;
  useThanks(key, isPaymentTaken(reservation), isCancelled);

  useEffect(() => {
    if (!isAwaited) return;
    const show = () => {
      if (isCancelled) forgetUnderWay(KIV, key);
      KIV.clearResponseCacheItemsByJsonFn("reservations");
      dispatch(fetchReservationList(KIV, resid));
      if (isCancelled) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Arrived After Cancellation") });
    };
    return awaitPayment(
      KIV,
      () => readReservation(KIV, resid),
      (answer) => answer?.return !== undefined && (isOpen ? isPaymentKnown : isPaymentSettled)(answer.return),
      show,
    );
  }, [KIV, dispatch, resid, key, isAwaited, isCancelled, isOpen]);
}
