import type { Availability } from "../../../scheduling/slot.ts";
import { getServiceName } from "../../../utilities/service-name.ts";

/** Texts about a slot in the summary. */

/** The kind of service is normally shown next to the doctor's name. If the doctor is hidden, this text contains it. */
export const getActivityText = (slot: Availability, isResourceHidden: boolean): string =>
  isResourceHidden ? getServiceName(slot) : (slot.activityTitle ?? "");

export const getAddressText = ({ address, cp, city }: Availability): string =>
  [address, [cp, city].filter(Boolean).join(" ")].filter(Boolean).join(", ");
