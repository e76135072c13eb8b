import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { NumericValue } from "../core/platform-data.ts";
import { buildPaymentKey, findPendingPayment } from "../services/pending-payments.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPaymentNotStarted } from "./reservation-status.ts";

/**
 * Marks a record as paid if the patient has paid on this device and the clinic does not know yet. Otherwise the app
 * would ask for a second payment.
 */
export const applyPendingPayment = <Payable extends { payment_status?: NumericValue | null }>(
  KIV: Kiv,
  key: string,
  record: Payable,
  isUnpaid = isPaymentNotStarted(record),
): Payable =>
  isUnpaid && findPendingPayment(KIV, key)?.step === "paid"
    ? { ...record, payment_status: constants.RES_SUBMITTED_PAYMENT }
    : record;

export const applyPendingPaymentToAppointment = (KIV: Kiv, reservation: ReservationFields): ReservationFields =>
  applyPendingPayment(KIV, buildPaymentKey("reservation", reservation.resid ?? ""), reservation);
