import { useEffect, useState } from "react";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type ReservationFields, wholeNumber } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { awaitPayment, takeOverFromFrame } from "../../../services/late-payment.ts";
import { findUnderWay, forgetUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { fetchReservationList } from "../operations.ts";
import { useReservationsDispatch } from "../store.ts";

/** The patient has begun to pay in this browser, and the clinic has not heard of it. */
export const isPaymentUnderWay = (KIV: Kiv, { resid, payment_status }: ReservationFields): boolean =>
  !(wholeNumber(payment_status) > 0) && findUnderWay(KIV, paymentKey("reservation", resid ?? "")) !== undefined;

const CONFIRMED: number[] = [constants.RES_VERIFIED_PAYMENT, constants.RES_AUTHORIZED];

/** Thanks for a payment that has led the patient out of the app, once. */
function useThanks(key: string, status: number, isCancelled: boolean): void {
  const KIV = useKiv();
  useEffect(() => {
    if (isCancelled || !CONFIRMED.includes(status) || !findUnderWay(KIV, key)) return;
    forgetUnderWay(KIV, key);
    KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Payment Arrived") });
  }, [KIV, key, status, isCancelled]);
}

/** The page shows a late payment as soon as it arrives, so that nobody pays again. */
export function useLatePayment(reservation: ReservationFields): void {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const resid = reservation.resid ?? "";
  const key = paymentKey("reservation", resid);
  // Before the first drawing, which would offer to pay once more.
  useState(() => takeOverFromFrame(KIV, key));
  const isCancelled = isReservationCancelled(reservation);
  const isAwaited = (isCancelled || isPayButtonVisible(KIV, reservation)) && isPaymentUnderWay(KIV, reservation);
  useThanks(key, wholeNumber(reservation.payment_status), isCancelled);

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
      (answer) => wholeNumber(answer?.return?.payment_status) > 0,
      show,
    );
  }, [KIV, dispatch, resid, key, isAwaited, isCancelled]);
}
