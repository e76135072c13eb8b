import type { Kiv } from "../kiv.ts";
import type { PageRoute } from "./page-route.ts";

const BEHIND = "anchorBehind";
/** Where a detour began, as the store keeps it. */
export const ANCHOR = ["anchorPage", "anchorPageRoute", BEHIND] as const;

/** Where a person comes back to after a detour, such as signing in; both are empty when there was none. */
export const wayBack = ({ localStorage }: Kiv): PageRoute => ({
  page: String(localStorage.get("anchorPage") || ""),
  route: String(localStorage.get("anchorPageRoute") || ""),
});

/**
 * Whether somebody has come here on the way to something, such as a booking or a request to the clinic: whatever an
 * account or a code is asked for, that comes first afterwards.
 */
export const isOnTheWay = (KIV: Kiv): boolean => wayBack(KIV).page !== "";

/** Whether the detour began at the free times: a time was chosen there, or a request to the clinic begun. */
export const bookingWaits = (KIV: Kiv): boolean => wayBack(KIV).page === "availabilities";

export function setWayBack({ localStorage }: Kiv, { page, route }: { page: string; route?: string | null }): void {
  localStorage.set({ anchorPage: page, anchorPageRoute: route ?? null });
}

export const forgetWayBack = ({ localStorage }: Kiv): void => void localStorage.unset(...ANCHOR);

/** For a detour from a page that may be a detour itself: that page finds its own way back again. */
export function keepWayBackBehind(KIV: Kiv): void {
  const back = wayBack(KIV);
  if (back.page) KIV.localStorage.set(BEHIND, back);
}

/** It leads back once; then the detour around it has its turn. */
export function takeWayBack(KIV: Kiv): PageRoute {
  const back = wayBack(KIV);
  const behind = KIV.localStorage.get(BEHIND);
  forgetWayBack(KIV);
  if (back.page && behind) setWayBack(KIV, behind);
  return back;
}

/** False when this page was not opened from a list (`shell/list-place.ts`). */
export function goBackToList(KIV: Kiv): boolean {
  const isFromList = Boolean(window.history.state?.isFromList);
  if (isFromList) KIV.navigateBack();
  return isFromList;
}
