/*
 * Builds the payment section of the booking summary for a single selected slot: the mode choice,
 * the coupon box, the price rows and the clinic's message. The section reads the slot from the
 * store once and hands it to its parts, which decide for themselves whether they have anything to
 * show. Prices are formatted as the slot carries them, and nothing is added up here. A coupon on
 * the slot hides both the discount row and the clinic's message.
 */
import type { ReactNode } from "react";
import { formatPrice, toCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getNestedItems } from "../../../core/platform-data.ts";
import { UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { formatDiscountOrSurcharge } from "../../../records/discount-or-surcharge.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { CouponBox } from "../coupon/coupon-box.tsx";
import { acceptsCoupons, hasOnlinePriceDetails, hasPaymentOptions, isPaymentCompulsory } from "../rules.ts";
import { PaymentModeSelector } from "./payment-mode-selector.tsx";
import "./payment-options.css";

export function PaymentOptions() {
  const KIV = useKiv();
  // Gives undefined for a booking of several appointments and also when nothing is selected, so
  // the next line covers both cases.
  const slot = useAvailabilities((state) => (state.isMultiple ? undefined : state.selectedAvailabilities[0]));
  if (!slot || !hasPaymentOptions(KIV, slot)) return null;
  return (
    <section className="qv-summary__section">
      <h2 className="qv-summary__heading">
        {t(isPaymentCompulsory(slot) ? "Kiv Booking Summary Payment Options" : "KIV Payment Selector Title")}
      </h2>
      {/* The choice of the payment mode comes first, because the heading asks how the patient wants to pay. */}
      <PaymentModeSelector slot={slot} />
      {acceptsCoupons(slot) && <CouponBox />}
      <PriceRows slot={slot} />
      {isPaymentMessageShown(KIV, slot) && <UiNotice>{slot.payment_message}</UiNotice>}
    </section>
  );
}

/**
 * Whether the clinic's message about payment is shown. The message is meant for patients who can still choose how to
 * pay. A coupon is only valid for online payment. Kiosks never show the message.
 */
const isPaymentMessageShown = (KIV: Kiv, slot: Availability): boolean =>
  !empty(slot.payment_message) && empty(slot.couponid) && !KIV.isKioskKiv() && !isPaymentCompulsory(slot);

/**
 * Must be rendered inside a `dl`, where HTML allows a `div` around each `dt` and `dd` pair.
 * Without a label the `dt` stays empty.
 */
const PriceRow = ({ label, children }: { label?: string; children: ReactNode }) => (
  <div className="qv-price-row">
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);

/**
 * Type 0 is a percentage and other numbers count as a fixed amount. This only picks the
 * `data-e2eid` of the discount, as `formatDiscountOrSurcharge` receives the raw type.
 */
const isPercentage = (type: unknown) => toInteger(type) === 0;

/** Lists how discounts and surcharges turn the price at the clinic into the online price. */
function PriceRows({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const { activityPrice, online_activityPrice, discounted_type, discounted_amount } = slot;
  const surcharges = getNestedItems(slot.surcharges);
  const hasDetails = hasOnlinePriceDetails(slot);
  // A slot with both a coupon and a discount gets no discount row and no hint about paying online
  // to benefit from it.
  const hasDiscount = empty(slot.couponid) && !empty(slot.discount);
  // One of the three is enough to show the list. A slot with one surcharge but neither price
  // details nor a discount gets a single row, without a starting price or a total.
  if (!hasDetails && !hasDiscount && empty(surcharges)) return null;
  // The rows follow the order of a calculation: starting price, discount, surcharges, total. The
  // total is still `online_activityPrice` itself, so it does not react to changes in the rows
  // above it.
  return (
    <div>
      <dl className="qv-price-rows">
        {hasDetails && <PriceRow label={t("KIV Price Start")}>{formatPrice(KIV, activityPrice)}</PriceRow>}
        {hasDiscount && (
          <PriceRow label={slot.discounted_label || t("Online Payment Discount")}>
            <span data-e2eid={isPercentage(discounted_type) ? "summary-discount-perc" : "summary-discount-fixed"}>
              {formatDiscountOrSurcharge(KIV, "-", discounted_type, discounted_amount)}
            </span>
            <span hidden data-e2eid="availability-discount-amount">
              {discounted_amount}
            </span>
          </PriceRow>
        )}
        {surcharges.map(({ label, type, amount }) => (
          <PriceRow key={label} label={label}>
            {formatDiscountOrSurcharge(KIV, "+", type, amount)}
          </PriceRow>
        ))}
        {hasDetails && (
          <PriceRow label={t("Total")}>
            <strong data-e2eid="summary-total-price">{formatPrice(KIV, online_activityPrice)}</strong>
          </PriceRow>
        )}
      </dl>
      {hasDiscount && toCents(online_activityPrice) > 0 && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
        <UiText color="text_light" dangerouslySetInnerHTML={t("Pay To Benefit Discount")} />
      )}
    </div>
  );
}
