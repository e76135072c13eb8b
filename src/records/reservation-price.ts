import {
  canShowPrice,
  formatPrice,
  isZeroOrMissingPrice,
  type PriceOrDescription,
  sumInCents,
  toCents,
} from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { getNestedItems, type NumericValue } from "../core/platform-data.ts";
import { t } from "../translations/translator.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import { formatDiscountOrSurcharge } from "./discount-or-surcharge.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  hasDiscount,
  isFreeAfterDiscount,
  isOfflinePaymentMode,
  isPaymentCompulsory,
  isPaymentNotStarted,
  isPaymentReceived,
  isPaymentStarted,
} from "./reservation-status.ts";

/** A row of the price list, with formatted values. */
export interface PriceRow {
  label: string;
  /** A second value is shown below the first one. */
  values: string[];
  isTotal?: boolean;
}

interface PriceLabels {
  listPrice: string;
  total: string;
}

export interface PaymentInfo {
  invoiceid?: string | number;
  installments?: string | number;
}

const SURCHARGE_TYPE_PERCENT = 0;

export const isPriceVisible = (KIV: Kiv, reservation: ReservationFields): boolean =>
  canShowPrice(KIV, reservation) && !isZeroOrMissingPrice(reservation.activityPrice);

export function getOnlinePrice(reservation: ReservationFields): NumericValue {
  const { online_activityPrice: onlineActivityPrice, activityPrice } = reservation;
  return (
    (isZeroOrMissingPrice(onlineActivityPrice) && !isFreeAfterDiscount(reservation)
      ? activityPrice
      : onlineActivityPrice) ?? ""
  );
}

/**
 * Returns the price at the front desk: with surcharges, but without discounts and coupons, which only apply to online
 * payments.
 */
function getClinicPrice({ activityPrice, surcharges }: ReservationFields): PriceOrDescription {
  const surchargeAmounts = getNestedItems(surcharges).map(({ type, amount }) =>
    toInteger(type) === SURCHARGE_TYPE_PERCENT ? (toCents(activityPrice) * Number(amount)) / 10_000 : amount,
  );
  return surchargeAmounts.length > 0 ? sumInCents([activityPrice, ...surchargeAmounts]) / 100 : activityPrice;
}

/** Returns the paid price, or undefined if nothing was paid or the platform does not return it. */
const getPaidPrice = (reservation: ReservationFields): PriceOrDescription =>
  isPaymentReceived(reservation) && !isZeroOrMissingPrice(reservation.price_end) ? reservation.price_end : undefined;

/**
 * Returns the price after a discount or coupon. Returns undefined if neither applies, for example because the patient
 * can still pay the full price at the front desk.
 */
function getDiscountedPrice(reservation: ReservationFields): PriceOrDescription {
  const { price_end } = reservation;
  if (!hasDiscount(reservation)) return undefined;
  if (isPaymentNotStarted(reservation)) {
    if (!realEmpty(price_end) && isZeroOrMissingPrice(price_end)) return price_end;
    return isPaymentCompulsory(reservation) ? getOnlinePrice(reservation) : undefined;
  }
  const paidAmount = getPaidPrice(reservation);
  if (!isOfflinePaymentMode(reservation)) return paidAmount ?? getOnlinePrice(reservation);
  // The front desk may have given the discount too.
  return toCents(paidAmount) < toCents(getClinicPrice(reservation)) ? paidAmount : undefined;
}

/** Returns the paid price, or the price that has to be paid. */
export function finalPrice(reservation: ReservationFields): PriceOrDescription {
  const { online_activityPrice, activityPrice, surcharges } = reservation;
  const paidAmount = getPaidPrice(reservation);
  if (paidAmount !== undefined) return paidAmount;
  if (hasDiscount(reservation)) return getDiscountedPrice(reservation) ?? getClinicPrice(reservation);
  // Uses the online price if the patient has paid or has to pay in advance, and for appointments with surcharges,
  // because the online price includes them.
  const usesOnlinePrice = isPaymentStarted(reservation) || isPaymentCompulsory(reservation) || !empty(surcharges);
  return usesOnlinePrice && !empty(online_activityPrice) ? online_activityPrice : activityPrice;
}

/** Returns the rows of the price list: list price, discount, surcharges and total. */
export function getPriceRows(KIV: Kiv, reservation: ReservationFields, labels: PriceLabels): PriceRow[] {
  const { activityPrice, online_activityPrice, couponid, discounted_label } = reservation;
  const formatMoney = (amount: unknown) => formatPrice(KIV, amount as PriceOrDescription);
  const formatChange = (sign: "+" | "-", type: unknown, amount: unknown) =>
    formatDiscountOrSurcharge(KIV, sign, type, amount as PriceOrDescription);

  const surcharges = empty(online_activityPrice) ? [] : getNestedItems(reservation.surcharges);
  const rows: PriceRow[] = [{ label: labels.listPrice, values: [formatMoney(activityPrice)] }];
  const discountedPrice = getDiscountedPrice(reservation);
  const priceWithSurcharges = hasDiscount(reservation) ? getClinicPrice(reservation) : online_activityPrice;
  const paidAmount = getPaidPrice(reservation);
  const isPaidPriceDifferent = paidAmount !== undefined && toCents(paidAmount) !== toCents(activityPrice);
  const total =
    discountedPrice ?? (isPaidPriceDifferent ? paidAmount : surcharges.length > 0 ? priceWithSurcharges : undefined);
  if (discountedPrice !== undefined) {
    const label = empty(couponid) ? discounted_label || t("Online Payment Discount") : t("Coupon Discount Amount");
    const { discounted_type, discounted_amount } = reservation;
    if (!empty(discounted_amount))
      rows.push({ label, values: [formatChange("-", discounted_type, discounted_amount)] });
  }
  for (const { label = "", type, amount } of surcharges)
    rows.push({ label, values: [formatChange("+", type, amount)] });
  if (total !== undefined) rows.push({ label: labels.total, values: [formatMoney(total)], isTotal: true });
  return rows;
}

function parsePaymentInfo(text: string): Record<string, { info?: PaymentInfo } | undefined> {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

/** Returns the data that the payment provider has sent about the payment. */
export const getPaymentDetails = ({
  payment_info,
  paymentid,
}: ReservationFields): { info?: PaymentInfo } | undefined =>
  payment_info && paymentid ? parsePaymentInfo(payment_info)[paymentid] : undefined;
