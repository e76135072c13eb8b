import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";

export interface PageRoute {
  page: string;
  route: string;
}

export function formatPageRoute(KIV: Kiv, page?: string | null, route?: string | null): PageRoute {
  requireApp(KIV, "The KIV parameter is missing.");
  const asked = page || KIV.getCurrentPage() || "";
  // Cancelling is a route of the appointments page, but links and menus name it as a page.
  const [target, path] = asked === "cancel" ? ["reservations", "cancel"] : [asked, route];
  if (!path || path === target) return { page: target, route: target };
  return { page: target, route: path.startsWith(`${target}/`) ? path : `${target}/${path}` };
}

/** Where the person is, or is going to while a page's code is on its way: address and page may be of two places then. */
export const askedPlace = (KIV: Kiv): Partial<PageRoute> =>
  (KIV.isPageOpening && KIV.openedPage) || { page: KIV.getCurrentPage(), route: KIV.getCurrentRoute() };
