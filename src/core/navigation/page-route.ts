import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";

export interface PageRoute {
  page: string;
  route: string;
}

export function formatPageRoute(KIV: Kiv, page?: string | null, route?: string | null): PageRoute {
  assertApp(KIV, "The KIV parameter is missing.");
  const requestedPage = page || KIV.getCurrentPage() || "";
  // Links and menus use "cancel" as a page, but it is a route of the appointments page.
  const [targetPage, targetRoute] = requestedPage === "cancel" ? ["reservations", "cancel"] : [requestedPage, route];
  if (!targetRoute || targetRoute === targetPage) return { page: targetPage, route: targetPage };
  return {
    page: targetPage,
    route: targetRoute.startsWith(`${targetPage}/`) ? targetRoute : `${targetPage}/${targetRoute}`,
  };
}

/**
 * Returns the page that is being opened, or else the current one. During a page change the URL and the page on the
 * screen may differ.
 */
export const getOpeningOrCurrentRoute = (KIV: Kiv): Partial<PageRoute> =>
  (KIV.isPageOpening && KIV.openedPage) || { page: KIV.getCurrentPage(), route: KIV.getCurrentRoute() };
