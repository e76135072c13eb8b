import type { Kiv } from "../../core/kiv.ts";
import type { PageRoute } from "../../core/navigation/page-route.ts";
import { forgetWayBack, wayBack } from "../../core/navigation/way-back.ts";

/** One entry of a menu. It opens its page, or runs its own action instead. */
export interface MenuItem {
  /** Key in the clinic's menu settings. */
  config: string | null;
  page: string | null;
  route: string | null;
  label: string | null;
  beginsAnew: boolean;
  /** Icon classes. */
  icon: string;
  onClick: (() => unknown) | null;
  /** Marker by which tests and embedding pages find the entry. */
  e2eid: string;
}

export const menuItem = (fields: Partial<MenuItem>): MenuItem => ({
  config: null,
  page: null,
  route: null,
  label: null,
  beginsAnew: false,
  icon: "",
  onClick: null,
  e2eid: "",
  ...fields,
});

/** Keeps the entries that are due: each is given behind its condition. */
export const present = (entries: (MenuItem | false | null | undefined)[]): MenuItem[] =>
  entries.filter((entry): entry is MenuItem => Boolean(entry));

/** The clinic would get the request as soon as the person has signed in. */
const sendsRequest = ({ page, route }: PageRoute): boolean =>
  page === "search" && /(^|\/)(deferred|thanks\/auto)$/.test(route);

export function openMenuItem(KIV: Kiv, item: MenuItem): unknown {
  const isNewSignIn = item.page === "login" && !["login", "profile"].includes(KIV.getCurrentPage() ?? "");
  // Whoever has left the way to a request, and signs in elsewhere, no longer asks for it.
  if (isNewSignIn && sendsRequest(wayBack(KIV))) forgetWayBack(KIV);
  if (item.onClick) return item.onClick();
  const onOpening = item.page === "search" ? KIV.beginVisit?.({ isNextCaller: true }) : undefined;
  KIV.changePage(item.page, item.route, { force: item.beginsAnew, onOpening });
}

export function logoutFromMenu(KIV: Kiv): void {
  if (KIV.isOneTimeUser()) return void KIV.killOneTimeSession();
  KIV.setLastPage("reservations", "");
  KIV.LM.doLogout();
}
