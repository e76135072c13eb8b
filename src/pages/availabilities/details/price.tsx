import { isFree, showPrice } from "../../../core/formats/money.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { empty } from "../../../utilities/emptiness.ts";

interface AvailabilityPriceProps {
  activityPrice?: number | string | null;
  activityPriceInfo?: string;
  insurance_isHiddenPrice?: unknown;
}

export function AvailabilityPrice({
  activityPrice,
  activityPriceInfo,
  insurance_isHiddenPrice,
}: AvailabilityPriceProps) {
  const KIV = useKiv();
  const { config } = KIV;
  const showsPrices = config.isSettingOn("price");
  const isHidden = config.isSettingOn("hideAvailabilitesPrice") || !empty(insurance_isHiddenPrice);
  if (isFree(activityPrice) || !showsPrices || isHidden) return null;
  return (
    <div className="qv-slot-detail">
      <UiIcon name="MoneyBillLight" size="medium" />
      <div>
        <strong>{showPrice(KIV, activityPrice)}</strong>
        {activityPriceInfo && <div>{activityPriceInfo}</div>}
        <span hidden data-e2eid="availability-price-amount">
          {activityPrice}
        </span>
      </div>
    </div>
  );
}

/** For operators, who see prices that patients do not. */
export function ActivityPriceLine({ activityPrice }: Pick<AvailabilityPriceProps, "activityPrice">) {
  const KIV = useKiv();
  if (isFree(activityPrice)) return null;
  return <div className="qv-slot-price">{showPrice(KIV, activityPrice)}</div>;
}
