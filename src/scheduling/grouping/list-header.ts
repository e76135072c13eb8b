import { formatPrice, isZeroOrMissingPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { Availability } from "../slot.ts";
import type { SlotListHeader } from "./row-types.ts";

/** Builds the header of the list of slots from its first slot. */
export function buildAvailabilitiesHeader(KIV: Kiv, [slot]: readonly Availability[]): SlotListHeader {
  if (!slot) return {};
  const { activityPrice } = slot;
  return {
    ...pickKeys(slot, ["insurance_title", "insuranceid", "activityTitle", "typologyTitle", "start_date"]),
    insurance_isHiddenResource: slot.insurance_isHiddenResource ?? false,
    insurance_isHiddenPrice: slot.insurance_isHiddenPrice,
    activityPrice: isZeroOrMissingPrice(activityPrice) ? null : formatPrice(KIV, activityPrice),
  };
}
