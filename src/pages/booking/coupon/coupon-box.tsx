/*
 * Shows either a form for entering a coupon code or the coupon already applied, depending on
 * whether the first selected slot has a coupon id. The typed text stays in local state until it is
 * submitted, while the loading flag, the error and the slot's price come from the store.
 * Submitting runs `validateCoupon`, which merges the new price fields into the slot, and removing
 * runs `deleteCoupon`, which puts the earlier slot back. Both change the selected slot, and that
 * change decides which view is rendered next.
 */
import { type FormEvent, useRef, useState } from "react";
import { toCents } from "../../../core/formats/money.ts";
import { canAppMoveFocus } from "../../../core/page/focus.ts";
import { UiIcon, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { formatDiscountOrSurcharge } from "../../../records/discount-or-surcharge.ts";
import {
  setCouponError,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { hasOnlinePriceDetails, isPaymentCompulsory } from "../rules.ts";
import { deleteCoupon, validateCoupon } from "./coupon.ts";
import "./coupon-box.css";

/** Shows an input for a coupon code, or the coupon that is applied to the slot. */
export function CouponBox() {
  const couponid = useAvailabilities((state) => state.selectedAvailabilities[0]?.couponid);
  return <div className="qv-coupon">{empty(couponid) ? <CouponInput /> : <AppliedCoupon />}</div>;
}

function CouponInput() {
  // The second flag only chooses the error text. `validateCoupon` also rejects an equal online
  // price: if the slot costs 40 online now and would still cost 40 with the coupon, the coupon is
  // refused.
  const {
    isLoading,
    error,
    isWorseThanDiscount: isMoreExpensive,
    code: savedCode = "",
  } = useAvailabilities((state) => state.coupon);
  const dispatch = useAvailabilitiesDispatch();
  const applyCoupon = useStoreAction(validateCoupon);
  // The stored code only seeds the field when it mounts, so later changes in the store do not
  // overwrite what the user is typing.
  const [code, setCode] = useState(savedCode);
  const inputRef = useRef<HTMLInputElement>(null);
  // A rejected code stays blocked until the text is edited, because `handleChange` clears the
  // error. A code of spaces only counts as blank.
  const isDisabled = code.trim() === "" || error || isLoading;
  const handleChange = (text: string) => {
    setCode(text);
    if (error) dispatch(setCouponError(false));
  };
  const handleSubmit = async (event: FormEvent) => {
    event.preventDefault();
    if (isDisabled) return;
    // Resolves after the loading flag is cleared, so the focus is decided once the answer is
    // known.
    await applyCoupon(code.trim());
    // Moves the focus to the input, because the clicked button is disabled now, and some browsers leave the focus on
    // the button.
    if (canAppMoveFocus() || document.activeElement?.matches(":disabled"))
      inputRef.current?.focus({ preventScroll: true });
  };
  return (
    <form className="qv-coupon__row" onSubmit={(event) => void handleSubmit(event)}>
      <UiTextInput
        ref={inputRef}
        placeholder={t("Kiv Coupon Placeholder")}
        value={code}
        onChange={handleChange}
        error={
          error && (
            <span data-e2eid="coupon-error">{t(isMoreExpensive ? "Kiv Coupon Dearer" : "Kiv Coupon Alert")}</span>
          )
        }
        e2eid="coupon-input"
      />
      {isLoading && <SvgSpinner />}
      <button
        type="submit"
        className={`qv-link qv-coupon__redeem${isDisabled ? " qv-link-disabled" : ""}`}
        disabled={isDisabled}
        data-e2eid="coupon-redeem"
      >
        {t("Kiv Coupon Button")}
      </button>
    </form>
  );
}

function AppliedCoupon() {
  const KIV = useKiv();
  const slot = useAvailabilities((state) => state.selectedAvailabilities[0]);
  // Has no effect unless the store still holds the slot from before the coupon.
  const removeCoupon = useStoreAction(deleteCoupon);
  // Must stay below the hooks, which React needs to run in the same order on each render.
  if (!slot) return null;
  const { discounted_label: label, discounted_type, discounted_amount: amount } = slot;
  // Only picks the test id; the formatter gets the raw type.
  const isPercentage = toInteger(discounted_type) === 0;
  return (
    <>
      <div className="qv-coupon__row">
        <span className="qv-coupon__name" data-e2eid="coupon-name">
          {label}
        </span>
        <span data-e2eid={isPercentage ? "coupon-value-perc" : "coupon-value-fixed"}>
          {formatDiscountOrSurcharge(KIV, "-", discounted_type, amount)}
        </span>
        <button
          type="button"
          className="qv-coupon__remove"
          aria-label={t("Kiv Coupon Remove", [label])}
          onClick={() => removeCoupon()}
          data-e2eid="coupon-remove-icon"
        >
          <UiIcon name="TrashCanLight" color="danger" size="medium" />
        </button>
      </div>
      {hasOnlinePriceDetails(slot) && !isPaymentCompulsory(slot) && toCents(slot.online_activityPrice) > 0 && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
        <UiText color="text_light" dangerouslySetInnerHTML={t("Coupon Pay Only")} e2eid="coupon-message" />
      )}
    </>
  );
}
