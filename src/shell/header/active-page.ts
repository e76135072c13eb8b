import { getBackTitleKey, type Page, type PageTable } from "../../core/navigation/page-table.ts";
import { t } from "../../translations/translator.ts";
import type { MenuItem } from "./menu-item.ts";

/** The current page as the menus and the back bar show it. */
export interface ActivePage {
  page: string | null;
  /**
   * Route of the active menu item, if a menu contains several items for the same page. "otp" on the page for the
   * sign-in code. Otherwise null.
   */
  route: string | null;
  title: string | null;
}

export const NO_ACTIVE_PAGE: ActivePage = { page: null, route: null, title: null };

function findActiveItemRoute({ links = [] }: Pick<Page, "links">, route: string): string | null {
  if (route === "login/otp") return "otp";
  return links.find((link) => link.hasOwnActiveState && link.route && route.includes(link.route))?.route ?? null;
}

export function getActivePage(
  pages: PageTable,
  page: string | undefined,
  route: string,
  isSignedIn: boolean,
): ActivePage {
  if (!page) return NO_ACTIVE_PAGE;
  const title = getBackTitleKey(pages, page, route, isSignedIn);
  return { page, route: findActiveItemRoute(pages[page] ?? {}, route), title: title ? t(title) : null };
}

export const isActiveMenuItem = (item: Pick<MenuItem, "page" | "route">, active: ActivePage): boolean =>
  item.page !== null && item.page === active.page && (item.route || null) === (active.route || null);
