import { type FormEvent, useRef, useState } from "react";
import { toCents } from "../../../core/formats/money.ts";
import { isFocusFree } from "../../../core/page/focus.ts";
import { UiIcon, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { showChange } from "../../../records/price-change.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import {
  setCouponError,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { hasOnlinePriceDetails, isPaymentCompulsory } from "../rules.ts";
import { deleteCoupon, validateCoupon } from "./coupon.ts";
import "./coupon-box.css";

/** Takes the code of a coupon, or shows the coupon that the chosen slot has. */
export function CouponBox() {
  const couponid = useAvailabilities((state) => state.selectedAvailabilities[0]?.couponid);
  return <div className="qv-coupon">{empty(couponid) ? <CouponInput /> : <AppliedCoupon />}</div>;
}

function CouponInput() {
  const { isLoading, error, isDearer, code: checked = "" } = useAvailabilities((state) => state.coupon);
  const dispatch = useAvailabilitiesDispatch();
  const redeem = useStoreAction(validateCoupon);
  const [code, setCode] = useState(checked);
  const field = useRef<HTMLInputElement>(null);
  const isDisabled = code.trim() === "" || error || isLoading;
  const change = (text: string) => {
    setCode(text);
    if (error) dispatch(setCouponError(false));
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isDisabled) return;
    await redeem(code.trim());
    // The button that was pressed can take no focus now; some browsers leave it there.
    if (isFocusFree() || document.activeElement?.matches(":disabled")) field.current?.focus({ preventScroll: true });
  };
  return (
    <form className="qv-coupon__row" onSubmit={(event) => void submit(event)}>
      <UiTextInput
        ref={field}
        placeholder={t("Kiv Coupon Placeholder")}
        value={code}
        onChange={change}
        error={error && <span data-e2eid="coupon-error">{t(isDearer ? "Kiv Coupon Dearer" : "Kiv Coupon Alert")}</span>}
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
  const remove = useStoreAction(deleteCoupon);
  if (!slot) return null;
  const { discounted_label: label, discounted_type, discounted_amount: amount } = slot;
  const isPercentage = wholeNumber(discounted_type) === 0;
  return (
    <>
      <div className="qv-coupon__row">
        <span className="qv-coupon__name" data-e2eid="coupon-name">
          {label}
        </span>
        <span data-e2eid={isPercentage ? "coupon-value-perc" : "coupon-value-fixed"}>
          {showChange(KIV, "-", discounted_type, amount)}
        </span>
        <button
          type="button"
          className="qv-coupon__remove"
          aria-label={t("Kiv Coupon Remove", [label])}
          onClick={() => remove()}
          data-e2eid="coupon-remove-icon"
        >
          <UiIcon name="TrashCanLight" color="danger" size="medium" />
        </button>
      </div>
      {hasOnlinePriceDetails(slot) && !isPaymentCompulsory(slot) && toCents(slot.online_activityPrice) > 0 && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText
        <UiText color="text_light" dangerouslySetInnerHTML={t("Coupon Pay Only")} e2eid="coupon-message" />
      )}
    </>
  );
}
