import type { Availability } from "../../../scheduling/slot.ts";
import { getServiceName } from "../../../utilities/service-name.ts";

/**
 * Returns the name of the service. Adds the category of the service if the doctor is hidden, because the category is
 * otherwise shown next to the doctor's name.
 */
export const getActivityText = (slot: Availability, isResourceHidden: boolean): string =>
  isResourceHidden ? getServiceName(slot) : (slot.activityTitle ?? "");

export const getAddressText = ({ address, cp, city }: Availability): string =>
  [address, [cp, city].filter(Boolean).join(" ")].filter(Boolean).join(", ");
