import type { Kiv } from "../../core/kiv.ts";
import type { PageRoute } from "../../core/navigation/page-route.ts";
import { deleteReturnRoute, getReturnRoute } from "../../core/navigation/return-route.ts";

/** A menu item, which opens a page or runs an action. */
export interface MenuItem {
  /** Key in the clinic's menu settings. */
  config: string | null;
  page: string | null;
  route: string | null;
  label: string | null;
  resetsPage: boolean;
  /** CSS classes of the icon. */
  icon: string;
  onClick: (() => unknown) | null;
  /** Value of `data-e2eid`, by which tests and parent pages find the item. */
  e2eid: string;
}

export const createMenuItem = (fields: Partial<MenuItem>): MenuItem => ({
  config: null,
  page: null,
  route: null,
  label: null,
  resetsPage: false,
  icon: "",
  onClick: null,
  e2eid: "",
  ...fields,
});

/** Returns the items without those whose condition was false: `[isLoggedIn && item]`. */
export const omitHiddenItems = (entries: (MenuItem | false | null | undefined)[]): MenuItem[] =>
  entries.filter((item): item is MenuItem => Boolean(item));

/** Whether the route sends a deferred request to the clinic as soon as it is opened. */
const isAutoSubmitRoute = ({ page, route }: PageRoute): boolean =>
  page === "search" && /(^|\/)(deferred|thanks\/auto)$/.test(route);

export function openMenuItem(KIV: Kiv, item: MenuItem): unknown {
  const isNewSignIn = item.page === "login" && !["login", "profile"].includes(KIV.getCurrentPage() ?? "");
  // Deletes the return route if it would send a deferred request. The user has left that request, and the next sign-in
  // would send it.
  if (isNewSignIn && isAutoSubmitRoute(getReturnRoute(KIV))) deleteReturnRoute(KIV);
  if (item.onClick) return item.onClick();
  const beforeOpen = item.page === "search" ? KIV.prepareBooking?.({ isForNextCaller: true }) : undefined;
  KIV.changePage(item.page, item.route, { force: item.resetsPage, beforeOpen });
}

export function logoutFromMenu(KIV: Kiv): void {
  if (KIV.isOneTimeUser()) return void KIV.killOneTimeSession();
  KIV.setLastPage("reservations", "");
  KIV.LM.doLogout();
}
