import type { Kiv } from "../core/kiv.ts";
import { getReturnRoute, hasReturnRoute, saveReturnRoute } from "../core/navigation/return-route.ts";
import { getServiceName } from "../utilities/service-name.ts";
import { getBookingDraft } from "./booking-draft.ts";

/**
 * Saves the return route in the current history entry, or restores the route from there if another search or a sign-in
 * has deleted it. Call this on pages that the user opens for a detour, such as the sign-in. Restores nothing if the
 * user has signed out since.
 */
export function syncReturnRouteWithHistory(KIV: Kiv): void {
  const { state } = window.history;
  const userArrivedAt = KIV.localStorage.get("userArrivedAt") ?? Date.now();
  if (hasReturnRoute(KIV)) {
    KIV.localStorage.set("userArrivedAt", userArrivedAt);
    window.history.replaceState({ ...state, returnRoute: { ...getReturnRoute(KIV), userArrivedAt } }, "");
  } else if (state?.returnRoute?.userArrivedAt === userArrivedAt) saveReturnRoute(KIV, state.returnRoute);
}

/**
 * Returns the names of the services in the booking that continues after this detour. Returns an empty text if the
 * detour does not lead back to a booking, or if the names are unknown.
 */
export function formatDraftServiceNames(KIV: Kiv): string {
  const [selected, search] = [
    getBookingDraft(KIV, "interruptedBookingSlot"),
    getBookingDraft(KIV, "selectedSlotCriteria"),
  ];
  const isBookingPending = getReturnRoute(KIV).route.includes("/summary/");
  if (!isBookingPending || !selected || !search?.typologyTitle || !search.activityTitle) return "";
  return "solutionid" in selected ? selected.availabilities.map(getServiceName).join(", ") : getServiceName(search);
}
