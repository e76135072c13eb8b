import { canShowPrice, formatPrice, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import type { WeekRow } from "../../../scheduling/grouping/row-types.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { empty } from "../../../utilities/emptiness.ts";

type InsuranceProps = Pick<WeekRow, "insuranceid" | "insurance_title">;

/** Shows the insurance of a price, unless the heading of the list already names the same insurance. */
function PriceInsurance({ insuranceid, insurance_title }: InsuranceProps) {
  const headingInsuranceId = useAvailabilities((state) => state.slots.header.insuranceid);
  if (empty(insurance_title) || String(insuranceid) === String(headingInsuranceId)) return null;
  return <div>{insurance_title}</div>;
}

interface AvailabilityPriceProps extends InsuranceProps {
  activityPrice?: number | string | null;
  activityPriceInfo?: string;
  insurance_isHiddenPrice?: unknown;
}

/** False if the price is hidden, or if the clinic shows prices only on the booking summary. */
export const canShowPriceInList = (KIV: Kiv, slot: { insurance_isHiddenPrice?: unknown }): boolean =>
  canShowPrice(KIV, slot) && !KIV.config.isSettingOn("hideAvailabilitesPrice");

export function AvailabilityPrice({
  activityPrice,
  activityPriceInfo,
  insurance_isHiddenPrice,
  ...insurance
}: AvailabilityPriceProps) {
  const KIV = useKiv();
  if (isZeroOrMissingPrice(activityPrice) || !canShowPriceInList(KIV, { insurance_isHiddenPrice })) return null;
  return (
    <div className="qv-slot-detail">
      <UiIcon name="MoneyBillLight" size="medium" />
      <div>
        <strong>{formatPrice(KIV, activityPrice)}</strong>
        <PriceInsurance {...insurance} />
        {activityPriceInfo && <div>{activityPriceInfo}</div>}
        <span hidden data-e2eid="availability-price-amount">
          {activityPrice}
        </span>
      </div>
    </div>
  );
}

/** Shows the price to operators, even if it is hidden from patients. */
export function ActivityPriceLine({
  activityPrice,
  ...insurance
}: InsuranceProps & Pick<AvailabilityPriceProps, "activityPrice">) {
  const KIV = useKiv();
  if (isZeroOrMissingPrice(activityPrice)) return null;
  return (
    <>
      <div className="qv-slot-price">{formatPrice(KIV, activityPrice)}</div>
      <PriceInsurance {...insurance} />
    </>
  );
}
