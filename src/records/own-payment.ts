import { constants } from "../core/constants.ts";
import type { Digits } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { findUnderWay, paymentKey } from "../services/payments-under-way.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPaymentOpen } from "./reservation-status.ts";

/**
 * A record as the patient knows it: what they have paid at the provider's is on its way, though the clinic has not heard
 * of it yet. Nobody who has just paid may be asked to pay.
 */
export const withOwnPayment = <Payable extends { payment_status?: Digits | null }>(
  KIV: Kiv,
  key: string,
  record: Payable,
  isDue = isPaymentOpen(record),
): Payable =>
  isDue && findUnderWay(KIV, key)?.by === "paid"
    ? { ...record, payment_status: constants.RES_SUBMITTED_PAYMENT }
    : record;

export const visitWithOwnPayment = (KIV: Kiv, reservation: ReservationFields): ReservationFields =>
  withOwnPayment(KIV, paymentKey("reservation", reservation.resid ?? ""), reservation);
