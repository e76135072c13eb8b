import type { Kiv } from "../../../core/kiv.ts";
import { groupedTitle } from "../../../utilities/comparable.ts";
import { type Availability, shownTitle } from "../../../visit/slot.ts";

/** How the summary names the slots that are being booked. */

const named = (KIV: Kiv, own: string | undefined, portal: string | undefined): string =>
  shownTitle(KIV, own, portal) ?? "";

export const slotTitle = (KIV: Kiv, slot: Availability) => named(KIV, slot.activityTitle, slot.portal_activityTitle);
export const typologyTitle = (KIV: Kiv, slot: Availability) =>
  named(KIV, slot.typologyTitle, slot.portal_typologyTitle);
export const insuranceTitle = (KIV: Kiv, slot: Availability) =>
  named(KIV, slot.insurance_title, slot.portal_insurance_title);

/** The kind of service stands beside the doctor's name; where no doctor is named, it stands here. */
export function activityLine(KIV: Kiv, slot: Availability, isResourceHidden: boolean): string {
  const [group, title] = [isResourceHidden ? typologyTitle(KIV, slot) : "", slotTitle(KIV, slot)];
  return group && title ? groupedTitle(group, title) : group || title;
}

export const addressLine = ({ address, cp, city }: Availability): string =>
  [address, [cp, city].filter(Boolean).join(" ")].filter(Boolean).join(", ");
