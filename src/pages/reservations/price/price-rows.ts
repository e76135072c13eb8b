/*
 * Builds the labelled rows for an appointment's price: what it consists of, and the invoice,
 * instalments and transaction of an online payment. The price rows come from getPriceRows, which
 * gets this page's two labels; the payment rows are put together here from the stored details.
 * Both have the same shape, so one list can hold them.
 */
import { formatWeekdayDayMonthYear } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPaymentDetails, getPriceRows, type PriceRow } from "../../../records/reservation-price.ts";
import { isPaymentReceivedOrRefunded } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { SHORT_WEEK_DAY_TEXT_KEYS } from "../../../utilities/date-names.ts";
import { empty } from "../../../utilities/emptiness.ts";

export { isPriceVisible, type PriceRow } from "../../../records/reservation-price.ts";

export const getReservationPriceRows = (KIV: Kiv, reservation: ReservationFields): PriceRow[] =>
  getPriceRows(KIV, reservation, { listPrice: t("KIV Price Start"), total: t("Total: price") });

/**
 * Returns the details of a completed online payment, such as its transaction number. Returns no rows for a payment at
 * the clinic, which has its own receipt.
 */
export function getPaymentDetailRows(KIV: Kiv, reservation: ReservationFields): PriceRow[] {
  const { payment_info_date, paymentid } = reservation;
  const payment = getPaymentDetails(reservation);
  // Details that cannot be read give no rows either, nor does a payment that has an id but is not
  // confirmed yet.
  if (!payment || paymentid === "cash" || !isPaymentReceivedOrRefunded(reservation)) return [];
  const { invoiceid, installments } = payment.info ?? {};
  const rows: [string, unknown, string?][] = [
    [t("KIV Print Reservation Invoice ID"), invoiceid],
    [t("KIV Print Reservation Installments"), installments],
    [
      t("Transaction"),
      paymentid,
      payment_info_date ? formatWeekdayDayMonthYear(KIV, payment_info_date, SHORT_WEEK_DAY_TEXT_KEYS) : "",
    ],
  ];
  // Empty values are dropped before String() could turn undefined into text, so a payment without
  // invoice details keeps only its transaction row. An empty date adds no second line.
  return rows
    .filter(([, value]) => !empty(value))
    .map(([label, value, secondLine]) => ({ label, values: [String(value), ...(secondLine ? [secondLine] : [])] }));
}
