/*
 * Shows the price of a slot, once for patients' lists and once for operators. The patients'
 * version obeys the hidden flag of the insurance and the clinic's setting, while the operators'
 * line checks neither. Both leave out a price that `isFree` accepts.
 */
import { isFree, mayShowPrice, showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";

interface AvailabilityPriceProps {
  activityPrice?: number | string | null;
  activityPriceInfo?: string;
  insurance_isHiddenPrice?: unknown;
}

/** Some clinics name their prices only on the summary. */
export const hasPricesInList = (KIV: Kiv, priced: { insurance_isHiddenPrice?: unknown }): boolean =>
  mayShowPrice(KIV, priced) && !KIV.config.isSettingOn("hideAvailabilitesPrice");

export function AvailabilityPrice({
  activityPrice,
  activityPriceInfo,
  insurance_isHiddenPrice,
}: AvailabilityPriceProps) {
  const KIV = useKiv();
  if (isFree(activityPrice) || !hasPricesInList(KIV, { insurance_isHiddenPrice })) return null;
  // The hidden element holds the raw amount, so tests can read it without undoing the formatting.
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
