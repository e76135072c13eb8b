import { isFree, showPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type Availability, insuranceIdOf, shownTitle } from "../slot.ts";
import type { ListHeader } from "./rows.ts";

/** What the list is a list of, as its first slot tells. */
export function buildAvailabilitiesHeader(KIV: Kiv, [slot]: readonly Availability[]): ListHeader {
  if (!slot) return {};
  const isPortal = KIV.config.isPortalInstance();
  const { activityPrice, start_date } = slot;
  return {
    insurance_title: isPortal ? slot.portal_insurance_title : slot.insurance_title,
    insuranceid: insuranceIdOf(KIV, slot),
    activityTitle: shownTitle(KIV, slot.activityTitle, slot.portal_activityTitle),
    typologyTitle: shownTitle(KIV, slot.typologyTitle, slot.portal_typologyTitle),
    start_date,
    insurance_isHiddenResource: slot.insurance_isHiddenResource ?? false,
    activityPrice: isFree(activityPrice) ? null : showPrice(KIV, activityPrice),
  };
}
