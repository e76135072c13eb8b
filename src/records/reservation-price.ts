import { entriesOf } from "../core/envelope.ts";
import { isFree, type Price, showPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPaymentOpen, isPaymentTaken } from "./reservation-status.ts";

/** A line of the price list, ready to be read. */
export interface PriceRow {
  label: string;
  /** The second line stands below the first. */
  values: string[];
  isTotal?: boolean;
}

/** What a page calls the list price and the sum. */
interface PriceLabels {
  start: string;
  total: string;
}

export interface PaymentInfo {
  invoiceid?: string | number;
  installments?: string | number;
}

const PERCENT = 0;

export const isPriceVisible = (KIV: Kiv, reservation: ReservationFields): boolean =>
  KIV.config.isSettingOn("price") && empty(reservation.insurance_isHiddenPrice) && !isFree(reservation.activityPrice);

/** The price that a discount has left counts once it was paid, or when nothing is left to pay. */
function isDiscounted(reservation: ReservationFields): boolean {
  const { discount, price_end } = reservation;
  if (isFree(discount)) return false;
  return isPaymentOpen(reservation) ? wholeNumber(price_end) === 0 : isPaymentTaken(reservation) && !isFree(price_end);
}

/** What the patient pays and how it comes about. */
export function priceRows(KIV: Kiv, reservation: ReservationFields, labels: PriceLabels): PriceRow[] {
  const { activityPrice, online_activityPrice, couponid, discounted_label } = reservation;
  const money = (amount: unknown) => showPrice(KIV, amount as Price);
  const change = (sign: "+" | "-", type: unknown, amount: unknown) =>
    `${sign} ${wholeNumber(type) === PERCENT ? `${amount}%` : money(amount)}`;

  const surcharges = empty(online_activityPrice) ? [] : entriesOf(reservation.surcharges);
  const rows: PriceRow[] = [{ label: labels.start, values: [money(activityPrice)] }];
  let total = surcharges.length > 0 ? online_activityPrice : undefined;
  if (isDiscounted(reservation)) {
    const label = empty(couponid) ? discounted_label || t("Online Payment Discount") : t("Coupon Discount Amount");
    const { discounted_type, discounted_amount } = reservation;
    if (!empty(discounted_amount)) rows.push({ label, values: [change("-", discounted_type, discounted_amount)] });
    total = reservation.price_end;
  }
  for (const { label = "", type, amount } of surcharges) rows.push({ label, values: [change("+", type, amount)] });
  if (total !== undefined) rows.push({ label: labels.total, values: [money(total)], isTotal: true });
  return rows;
}

function readInfo(text: string): Record<string, { info?: PaymentInfo } | undefined> {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

/** What the payment's provider has told about it. */
export const paymentDetails = ({ payment_info, paymentid }: ReservationFields): { info?: PaymentInfo } | undefined =>
  payment_info && paymentid ? readInfo(payment_info)[paymentid] : undefined;
