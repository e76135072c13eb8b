import { type Digits, entriesOf } from "../core/envelope.ts";
import { isFree, mayShowPrice, type Price, showPrice, sumInCents, toCents } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import { showChange } from "./price-change.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  isNothingLeft,
  isOfflinePaymentMode,
  isPaymentCompulsory,
  isPaymentKnown,
  isPaymentOpen,
  isPaymentTaken,
  isReduced,
} from "./reservation-status.ts";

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
  mayShowPrice(KIV, reservation) && !isFree(reservation.activityPrice);

export function onlinePrice(reservation: ReservationFields): Digits {
  const { online_activityPrice: online, activityPrice } = reservation;
  return (isFree(online) && !isNothingLeft(reservation) ? activityPrice : online) ?? "";
}

/** Discounts and coupons count for paying online only: the front desk asks for the whole price. */
function clinicPrice({ activityPrice, surcharges }: ReservationFields): Price {
  const more = entriesOf(surcharges).map(({ type, amount }) =>
    wholeNumber(type) === PERCENT ? (toCents(activityPrice) * Number(amount)) / 10_000 : amount,
  );
  return more.length > 0 ? sumInCents([activityPrice, ...more]) / 100 : activityPrice;
}

/** As the platform tells it, once it is paid; nothing where it does not. */
const paidPrice = (reservation: ReservationFields): Price =>
  isPaymentTaken(reservation) && !isFree(reservation.price_end) ? reservation.price_end : undefined;

/** What a discount or coupon has left; nothing where it does not count. */
function reducedPrice(reservation: ReservationFields): Price {
  const { price_end } = reservation;
  if (!isReduced(reservation)) return undefined;
  if (isPaymentOpen(reservation)) {
    if (!realEmpty(price_end) && isFree(price_end)) return price_end;
    return isPaymentCompulsory(reservation) ? onlinePrice(reservation) : undefined;
  }
  const paid = paidPrice(reservation);
  if (!isOfflinePaymentMode(reservation)) return paid ?? onlinePrice(reservation);
  // The desk may have taken it off all the same.
  return toCents(paid) < toCents(clinicPrice(reservation)) ? paid : undefined;
}

/** What was paid, or else what is to be paid. */
export function finalPrice(reservation: ReservationFields): Price {
  const { online_activityPrice, activityPrice, surcharges } = reservation;
  const paid = paidPrice(reservation);
  if (paid !== undefined) return paid;
  if (isReduced(reservation)) return reducedPrice(reservation) ?? clinicPrice(reservation);
  // The online price holds for whoever has paid online, or has to; surcharges are counted to it.
  const isOnline = isPaymentKnown(reservation) || isPaymentCompulsory(reservation) || !empty(surcharges);
  return isOnline && !empty(online_activityPrice) ? online_activityPrice : activityPrice;
}

/** What the patient pays and how it comes about. */
export function priceRows(KIV: Kiv, reservation: ReservationFields, labels: PriceLabels): PriceRow[] {
  const { activityPrice, online_activityPrice, couponid, discounted_label } = reservation;
  const money = (amount: unknown) => showPrice(KIV, amount as Price);
  const change = (sign: "+" | "-", type: unknown, amount: unknown) => showChange(KIV, sign, type, amount as Price);

  const surcharges = empty(online_activityPrice) ? [] : entriesOf(reservation.surcharges);
  const rows: PriceRow[] = [{ label: labels.start, values: [money(activityPrice)] }];
  const reduced = reducedPrice(reservation);
  const summedUp = isReduced(reservation) ? clinicPrice(reservation) : online_activityPrice;
  const paid = paidPrice(reservation);
  const isOtherPaid = paid !== undefined && toCents(paid) !== toCents(activityPrice);
  const total = reduced ?? (isOtherPaid ? paid : surcharges.length > 0 ? summedUp : undefined);
  if (reduced !== undefined) {
    const label = empty(couponid) ? discounted_label || t("Online Payment Discount") : t("Coupon Discount Amount");
    const { discounted_type, discounted_amount } = reservation;
    if (!empty(discounted_amount)) rows.push({ label, values: [change("-", discounted_type, discounted_amount)] });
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
