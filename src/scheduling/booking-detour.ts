import type { Kiv } from "../core/kiv.ts";
import { getReturnRoute, hasReturnRoute, saveReturnRoute } from "../core/navigation/return-route.ts";
import { getServiceName } from "../utilities/service-name.ts";
import { getBookingDraft } from "./booking-draft.ts";

/**
 * Saves the return route in the page's history entry, for pages on which the user makes a detour, such as the sign-in.
 * Another search or a sign-in deletes the return route from the store, but going back to this page restores it, unless
 * the user has signed out since.
 */
export function saveReturnRouteInHistory(KIV: Kiv): void {
  const { state } = window.history;
  const userArrivedAt = KIV.localStorage.get("userArrivedAt") ?? Date.now();
  if (hasReturnRoute(KIV)) {
    KIV.localStorage.set("userArrivedAt", userArrivedAt);
    window.history.replaceState({ ...state, returnRoute: { ...getReturnRoute(KIV), userArrivedAt } }, "");
  } else if (state?.returnRoute?.userArrivedAt === userArrivedAt) saveReturnRoute(KIV, state.returnRoute);
}

/**
 * Returns the names of the services that the user has chosen and will book after this detour, or an empty text if no
 * booking is pending.
 */
export function getPendingServiceNames(KIV: Kiv): string {
  const [selected, search] = [getBookingDraft(KIV, "selected"), getBookingDraft(KIV, "selectedSlotCriteria")];
  const isBookingPending = getReturnRoute(KIV).route.includes("/summary/");
  if (!isBookingPending || !selected || !search?.typologyTitle || !search.activityTitle) return "";
  return "solutionid" in selected ? selected.availabilities.map(getServiceName).join(", ") : getServiceName(search);
}
