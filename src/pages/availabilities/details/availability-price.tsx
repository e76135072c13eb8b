import { canShowPrice, formatPrice, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";

interface AvailabilityPriceProps {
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
}: AvailabilityPriceProps) {
  const KIV = useKiv();
  if (isZeroOrMissingPrice(activityPrice) || !canShowPriceInList(KIV, { insurance_isHiddenPrice })) return null;
  return (
    <div className="qv-slot-detail">
      <UiIcon name="MoneyBillLight" size="medium" />
      <div>
        <strong>{formatPrice(KIV, activityPrice)}</strong>
        {activityPriceInfo && <div>{activityPriceInfo}</div>}
        <span hidden data-e2eid="availability-price-amount">
          {activityPrice}
        </span>
      </div>
    </div>
  );
}

/** Shows the price to operators, even if it is hidden from patients. */
export function ActivityPriceLine({ activityPrice }: Pick<AvailabilityPriceProps, "activityPrice">) {
  const KIV = useKiv();
  if (isZeroOrMissingPrice(activityPrice)) return null;
  return <div className="qv-slot-price">{formatPrice(KIV, activityPrice)}</div>;
}
