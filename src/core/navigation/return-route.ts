import type { Kiv } from "../kiv.ts";
import type { PageRoute } from "./page-route.ts";

const OUTER_RETURN_ROUTE_KEY = "outerReturnRoute";
export const RETURN_ROUTE_KEYS = ["anchorPage", "anchorPageRoute", OUTER_RETURN_ROUTE_KEY] as const;

/**
 * Returns the page to which the user returns after a detour, such as the sign-in. Both fields are empty if there is
 * none.
 */
export const getReturnRoute = ({ localStorage }: Kiv): PageRoute => ({
  page: String(localStorage.get("anchorPage") || ""),
  route: String(localStorage.get("anchorPageRoute") || ""),
});

/** Whether the user will return to another page, such as a booking, after this one. */
export const hasReturnRoute = (KIV: Kiv): boolean => getReturnRoute(KIV).page !== "";

/**
 * Whether the user will return to the page `availabilities`, which shows the free slots, the booking form and the form
 * for requests to the clinic.
 */
export const returnsToSlots = (KIV: Kiv): boolean => getReturnRoute(KIV).page === "availabilities";

export function saveReturnRoute({ localStorage }: Kiv, { page, route }: { page: string; route?: string | null }): void {
  localStorage.set({ anchorPage: page, anchorPageRoute: route ?? null });
}

export const deleteReturnRoute = ({ localStorage }: Kiv): void => void localStorage.unset(...RETURN_ROUTE_KEYS);

/** Saves the current return route before a second detour begins. `takeReturnRoute` restores it afterwards. */
export function saveOuterReturnRoute(KIV: Kiv): void {
  const returnRoute = getReturnRoute(KIV);
  if (returnRoute.page) KIV.localStorage.set(OUTER_RETURN_ROUTE_KEY, returnRoute);
}

/** Returns the return route and deletes it. Then restores that of the outer detour. */
export function takeReturnRoute(KIV: Kiv): PageRoute {
  const returnRoute = getReturnRoute(KIV);
  const outerReturnRoute = KIV.localStorage.get(OUTER_RETURN_ROUTE_KEY);
  deleteReturnRoute(KIV);
  if (returnRoute.page && outerReturnRoute) saveReturnRoute(KIV, outerReturnRoute);
  return returnRoute;
}

/**
 * Goes back to the list from which this page was opened (`list-position.ts`). Returns false if the page was not opened
 * from a list.
 */
export function goBackToList(KIV: Kiv): boolean {
  const isFromList = Boolean(window.history.state?.isFromList);
  if (isFromList) KIV.navigateBack();
  return isFromList;
}
