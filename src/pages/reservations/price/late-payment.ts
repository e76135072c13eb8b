import { useEffect } from "react";
import { useKiv } from "../../../kit/index.ts";
import { type ReservationFields, wholeNumber } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-helpers.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { findUnderWay, forgetUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { Pollinger } from "../../../utilities/poller.ts";
import { fetchReservationList } from "../operations.ts";
import { useReservationsDispatch } from "../store.ts";

/**
 * Whoever comes back from a provider may be here before the clinic has heard of the payment. The page shows it as soon
 * as it arrives, so that nobody pays again.
 */
export function useLatePayment(reservation: ReservationFields): void {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const resid = reservation.resid ?? "";
  const key = paymentKey("reservation", resid);
  const isAwaited = isPayButtonVisible(KIV, reservation) && findUnderWay(KIV, key) !== undefined;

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
      forgetUnderWay(KIV, key);
      KIV.clearResponseCacheItemsByJsonFn("reservations");
      dispatch(fetchReservationList(KIV, resid));
    };
    // When the time is up the page goes on saying that the payment is not confirmed.
    poller.run().then(show, () => {});
    return () => {
      isLeft = true;
      poller.halt();
    };
  }, [KIV, dispatch, resid, key, isAwaited]);
}
