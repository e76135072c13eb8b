import type { Kiv } from "../../../core/kiv.ts";
import { getBookingDraft, updateBookingDraft } from "../../../scheduling/booking-draft.ts";
import { CRITERIA_GROUPS } from "../../../scheduling/criteria.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import type { PreselectionFields } from "../criteria/preselection.ts";

/**
 * Returns the ids of the searched services that the user has already requested, and clears them from the booking draft.
 */
export function takeRequestedServiceIds(KIV: Kiv): string[] {
  const requestedIds = getBookingDraft(KIV, "receivedServiceIds") ?? [];
  updateBookingDraft(KIV, { receivedServiceIds: undefined });
  return requestedIds;
}

/**
 * Returns the search fields without the requested services, because an older URL may still contain all services.
 * Returns them unchanged if no service would remain.
 */
export function omitRequestedServices(
  searchFields: PreselectionFields,
  requestedIds: readonly string[],
): PreselectionFields {
  const { all_activityids: activities, all_typologyids: typologies } = searchFields;
  if (!Array.isArray(activities) || !Array.isArray(typologies)) return searchFields;
  const remainingServices = activities
    .map((activityid, index) => ({ activityid, typologyid: typologies[index] }))
    .filter(({ activityid }) => !requestedIds.includes(String(activityid)));
  const [firstService] = remainingServices;
  if (!firstService || remainingServices.length === activities.length) return searchFields;
  return {
    ...omitKeys(searchFields, CRITERIA_GROUPS.service),
    ...firstService,
    ...(remainingServices.length > 1 && {
      all_activityids: remainingServices.map(({ activityid }) => activityid),
      all_typologyids: remainingServices.map(({ typologyid }) => typologyid),
    }),
  };
}
