import { formatPrice, formatPriceWithoutCurrency, isZeroOrMissingPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { Availability } from "../slot.ts";
import type { SlotListHeader } from "./row-types.ts";

type PricedSlot = Pick<Availability, "activityPrice">;

/** Returns the price of the slots, or undefined if they have different prices. */
export function findCommonPrice(slots: readonly PricedSlot[]): PricedSlot["activityPrice"] {
  const price = slots[0]?.activityPrice;
  const hasSamePrice = ({ activityPrice }: PricedSlot) =>
    activityPrice === price || formatPriceWithoutCurrency(activityPrice) === formatPriceWithoutCurrency(price);
  return slots.every(hasSamePrice) ? price : undefined;
}

/** Returns the insurance of the slots, or an empty object if they have different insurances. */
export function findCommonInsurance(
  slots: readonly Availability[],
): Pick<Availability, "insuranceid" | "insurance_title"> {
  const [slot] = slots;
  const hasOneInsurance = slots.every(({ insuranceid }) => String(insuranceid) === String(slot?.insuranceid));
  return slot && hasOneInsurance ? pickKeys(slot, ["insurance_title", "insuranceid"]) : {};
}

/** Builds the header of the list of slots. It names an insurance or a price only if all slots have it. */
export function buildAvailabilitiesHeader(KIV: Kiv, slots: readonly Availability[]): SlotListHeader {
  const [slot] = slots;
  if (!slot) return {};
  const activityPrice = findCommonPrice(slots);
  return {
    ...pickKeys(slot, ["activityTitle", "typologyTitle", "start_date"]),
    ...findCommonInsurance(slots),
    insurance_isHiddenResource: slot.insurance_isHiddenResource ?? false,
    insurance_isHiddenPrice: slot.insurance_isHiddenPrice,
    activityPrice: isZeroOrMissingPrice(activityPrice) ? null : formatPrice(KIV, activityPrice),
  };
}
