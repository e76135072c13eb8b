/*
 * Turns a reservation into labelled rows: what it costs and, once an online payment is settled,
 * how that payment can be identified. Both functions return the same row shape, so a caller can
 * join the two lists.
 */
import { formatFullDay } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { type PriceRow, paymentDetails, priceRows as rowsOf } from "../../../records/reservation-price.ts";
import { isPaymentSettled } from "../../../records/reservation-status.ts";
import { SHORT_WEEK_DAYS } from "../../../utilities/date-names.ts";
import { empty } from "../../../utilities/emptiness.ts";

export { isPriceVisible, type PriceRow } from "../../../records/reservation-price.ts";

export const priceRows = (KIV: Kiv, reservation: ReservationFields): PriceRow[] =>
  rowsOf(KIV, reservation, { start: t("KIV Price Start"), total: t("Total: price") });

/** How an online payment can be found again. A payment at the desk has its own receipt. */
export function paymentRows(KIV: Kiv, reservation: ReservationFields): PriceRow[] {
  const { payment_info_date, paymentid } = reservation;
  const payment = paymentDetails(reservation);
  // The payment is checked before its `info` is read below; each of these three conditions alone
  // means no rows.
  if (!payment || paymentid === "cash" || !isPaymentSettled(reservation)) return [];
  const { invoiceid, installments } = payment.info ?? {};
  // The optional third entry is a second line in the same row: id "T1" with a date gives two
  // values, without a date just "T1". An empty id drops the row, and the date with it.
  const rows: [string, unknown, string?][] = [
    [t("KIV Print Reservation Invoice ID"), invoiceid],
    [t("KIV Print Reservation Installments"), installments],
    [t("Transaction"), paymentid, payment_info_date ? formatFullDay(KIV, payment_info_date, SHORT_WEEK_DAYS) : ""],
  ];
  return rows
    .filter(([, value]) => !empty(value))
    .map(([label, value, below]) => ({ label, values: [String(value), ...(below ? [below] : [])] }));
}
