import type { ReactNode } from "react";
import { entriesOf } from "../../../core/envelope.ts";
import { showPrice, toCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { showChange } from "../../../records/price-change.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { Availability } from "../../../visit/slot.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";
import { CouponBox } from "../coupon/coupon-box.tsx";
import { hasOnlinePriceDetails, hasPaymentOptions, isPaymentCompulsory, takesCoupons } from "../rules.ts";
import { PaymentModeSelector } from "./payment-mode-selector.tsx";
import "./payment-options.css";

export function PaymentOptions() {
  const KIV = useKiv();
  const slot = useAvailabilities((state) => (state.isMultiple ? undefined : state.selectedAvailabilities[0]));
  if (!slot || !hasPaymentOptions(KIV, slot)) return null;
  return (
    <section className="qv-summary__section">
      <h2 className="qv-summary__heading">
        {t(isPaymentCompulsory(slot) ? "Kiv Booking Summary Payment Options" : "KIV Payment Selector Title")}
      </h2>
      {/* The answers stand right below the question. */}
      <PaymentModeSelector slot={slot} />
      {takesCoupons(slot) && <CouponBox />}
      <PriceRows slot={slot} />
      {showsPaymentMessage(KIV, slot) && <UiNotice>{slot.payment_message}</UiNotice>}
    </section>
  );
}

/** For patients who may still choose; who has a coupon has decided to pay online. */
const showsPaymentMessage = (KIV: Kiv, slot: Availability): boolean =>
  !empty(slot.payment_message) && empty(slot.couponid) && !KIV.isKioskKiv() && !isPaymentCompulsory(slot);

const PriceRow = ({ label, children }: { label?: string; children: ReactNode }) => (
  <div className="qv-price-row">
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);

const isPercentage = (type: unknown) => wholeNumber(type) === 0;

/** How the price at the centre becomes the price online. */
function PriceRows({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const { activityPrice, online_activityPrice, discounted_type, discounted_amount } = slot;
  const surcharges = entriesOf(slot.surcharges);
  const hasDetails = hasOnlinePriceDetails(slot);
  const hasDiscount = empty(slot.couponid) && !empty(slot.discount);
  if (!hasDetails && !hasDiscount && empty(surcharges)) return null;
  return (
    <div>
      <dl className="qv-price-rows">
        {hasDetails && <PriceRow label={t("KIV Price Start")}>{showPrice(KIV, activityPrice)}</PriceRow>}
        {hasDiscount && (
          <PriceRow label={slot.discounted_label || t("Online Payment Discount")}>
            <span data-e2eid={isPercentage(discounted_type) ? "summary-discount-perc" : "summary-discount-fixed"}>
              {showChange(KIV, "-", discounted_type, discounted_amount)}
            </span>
            <span hidden data-e2eid="availability-discount-amount">
              {discounted_amount}
            </span>
          </PriceRow>
        )}
        {surcharges.map(({ label, type, amount }) => (
          <PriceRow key={label} label={label}>
            {showChange(KIV, "+", type, amount)}
          </PriceRow>
        ))}
        {hasDetails && (
          <PriceRow label={t("Total")}>
            <strong data-e2eid="summary-total-price">{showPrice(KIV, online_activityPrice)}</strong>
          </PriceRow>
        )}
      </dl>
      {hasDiscount && toCents(online_activityPrice) > 0 && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText
        <UiText color="text_light" dangerouslySetInnerHTML={t("Pay To Benefit Discount")} />
      )}
    </div>
  );
}
