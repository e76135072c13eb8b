/*
 * Fills the header from the first slot alone; an empty list gives an empty header.
 */
import { isFree, showPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { Availability } from "../slot.ts";
import type { ListHeader } from "./rows.ts";

/** What the list is a list of, as its first slot tells. */
export function buildAvailabilitiesHeader(KIV: Kiv, [slot]: readonly Availability[]): ListHeader {
  if (!slot) return {};
  const { activityPrice } = slot;
  // A missing `insurance_isHiddenResource` becomes false, while `insurance_isHiddenPrice` may stay
  // undefined. A free service has null for its price, not a printed amount.
  return {
    ...pickKeys(slot, ["insurance_title", "insuranceid", "activityTitle", "typologyTitle", "start_date"]),
    insurance_isHiddenResource: slot.insurance_isHiddenResource ?? false,
    insurance_isHiddenPrice: slot.insurance_isHiddenPrice,
    activityPrice: isFree(activityPrice) ? null : showPrice(KIV, activityPrice),
  };
}
