import { groupedTitle } from "../../../utilities/comparable.ts";
import type { Availability } from "../../../visit/slot.ts";

/** How the summary names the slots that are being booked. */

/** The kind of service stands beside the doctor's name; where no doctor is named, it stands here. */
export function activityLine({ typologyTitle, activityTitle: title = "" }: Availability, isResourceHidden: boolean) {
  const group = (isResourceHidden && typologyTitle) || "";
  return group && title ? groupedTitle(group, title) : group || title;
}

export const addressLine = ({ address, cp, city }: Availability): string =>
  [address, [cp, city].filter(Boolean).join(" ")].filter(Boolean).join(", ");
