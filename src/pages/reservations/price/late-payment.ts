import { useEffect, useState } from "react";
import { constants } from "../../../core/constants.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type ReservationFields, wholeNumber } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-helpers.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import {
  findUnderWay,
  forgetUnderWay,
  PAID_FROM_FRAME,
  paymentKey,
  rememberUnderWay,
} from "../../../services/payments-under-way.ts";
import { Pollinger } from "../../../utilities/poller.ts";
import { fetchReservationList } from "../operations.ts";
import { useReservationsDispatch } from "../store.ts";

/** The patient has begun to pay in this browser, and the clinic has not heard of it. */
export const isPaymentUnderWay = (KIV: Kiv, { resid, payment_status }: ReservationFields): boolean =>
  !(wholeNumber(payment_status) > 0) && findUnderWay(KIV, paymentKey("reservation", resid ?? "")) !== undefined;

/** What the address tells holds once: neither a reload nor the way back from another payment may repeat it. */
function takeOverFromFrame(KIV: Kiv, resid: Id): void {
  if (KIV.querystring[PAID_FROM_FRAME] !== String(resid)) return;
  delete KIV.querystring[PAID_FROM_FRAME];
  const address = new URL(window.location.href);
  address.searchParams.delete(PAID_FROM_FRAME);
  window.history.replaceState(window.history.state, "", address);
  rememberUnderWay(KIV, paymentKey("reservation", resid), "provider");
}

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

/**
 * Whoever comes back from a provider may be here before the clinic has heard of the payment. The page shows it as soon
 * as it arrives, so that nobody pays again.
 */
export function useLatePayment(reservation: ReservationFields): void {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const resid = reservation.resid ?? "";
  const key = paymentKey("reservation", resid);
  // Before the first drawing, which would offer to pay once more.
  useState(() => takeOverFromFrame(KIV, resid));
  const isCancelled = isReservationCancelled(reservation);
  const isAwaited = (isCancelled || isPayButtonVisible(KIV, reservation)) && isPaymentUnderWay(KIV, reservation);
  useThanks(key, wholeNumber(reservation.payment_status), isCancelled);

  useEffect(() => {
    if (!isAwaited) return;
    let isLeft = false;
    const poller = Pollinger({
      pollingFunction: () => readReservation(KIV, resid),
      stopFunction: (answer) => !isLeft && wholeNumber(answer?.return?.payment_status) > 0,
      timeout: 5000,
      maxExecutionTime: KIV.constants.PAYMENT_MAX_MINUTES_TIMEOUT * 60_000,
    });
    const show = () => {
      if (isCancelled) forgetUnderWay(KIV, key);
      KIV.clearResponseCacheItemsByJsonFn("reservations");
      dispatch(fetchReservationList(KIV, resid));
      if (isCancelled) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Arrived After Cancellation") });
    };
    // When the time is up the page goes on saying that the payment is not confirmed.
    poller.run().then(show, () => {});
    return () => {
      isLeft = true;
      poller.halt();
    };
  }, [KIV, dispatch, resid, key, isAwaited, isCancelled]);
}
