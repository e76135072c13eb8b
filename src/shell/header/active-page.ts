import { backTitle, type Page, type PageTable } from "../../core/navigation/page-table.ts";
import { t } from "../../phrases/translator.ts";
import type { MenuItem } from "./menu-item.ts";

/** Where the person is, as far as the menus and the back bar tell it. */
export interface ActivePage {
  page: string | null;
  /** Set only where a menu has several entries of one page. */
  route: string | null;
  title: string | null;
}

export const noPage: ActivePage = { page: null, route: null, title: null };

function markedRoute({ links = [] }: Pick<Page, "links">, route: string): string | null {
  if (route === "login/otp") return "otp";
  return links.find((link) => link.isOwnPlace && link.route && route.includes(link.route))?.route ?? null;
}

export function describePage(
  pages: PageTable,
  page: string | undefined,
  route: string,
  isSignedIn: boolean,
): ActivePage {
  if (!page) return noPage;
  const title = backTitle(pages, page, route, isSignedIn);
  return { page, route: markedRoute(pages[page] ?? {}, route), title: title ? t(title) : null };
}

export const isActive = (item: Pick<MenuItem, "page" | "route">, active: ActivePage): boolean =>
  item.page !== null && item.page === active.page && (item.route || null) === (active.route || null);
