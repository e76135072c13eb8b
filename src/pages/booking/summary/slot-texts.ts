import { serviceName } from "../../../utilities/service-name.ts";
import type { Availability } from "../../../visit/slot.ts";

/** How the summary names the slots that are being booked. */

/** The kind of service stands beside the doctor's name; where no doctor is named, it stands here. */
export const activityLine = (slot: Availability, isResourceHidden: boolean): string =>
  isResourceHidden ? serviceName(slot) : (slot.activityTitle ?? "");

export const addressLine = ({ address, cp, city }: Availability): string =>
  [address, [cp, city].filter(Boolean).join(" ")].filter(Boolean).join(", ");
