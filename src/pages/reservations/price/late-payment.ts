import { useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import {
  isPaymentKnown,
  isPaymentOpen,
  isPaymentTaken,
  isReservationCancelled,
} from "../../../records/reservation-status.ts";
import { awaitPayment, takeOverFromFrame } from "../../../services/late-payment.ts";
import { findUnderWay, forgetUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { fetchReservationList } from "../operations.ts";
import { useReservationsDispatch } from "../store.ts";

/** The patient has begun to pay in this browser, and the clinic has not heard of it. */
export const isPaymentUnderWay = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isPaymentOpen(reservation) && findUnderWay(KIV, paymentKey("reservation", reservation.resid ?? "")) !== undefined;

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
  const key = paymentKey("reservation", resid);
  // Before the first drawing, which would offer to pay once more.
  useState(() => takeOverFromFrame(KIV, key));
  const isCancelled = isReservationCancelled(reservation);
  const isAwaited = (isCancelled || isPayButtonVisible(KIV, reservation)) && isPaymentUnderWay(KIV, reservation);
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
      (answer) => answer?.return !== undefined && isPaymentKnown(answer.return),
      show,
    );
  }, [KIV, dispatch, resid, key, isAwaited, isCancelled]);
}
