import { escapeRegExp } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import type { PageRoute } from "./page-route.ts";

interface PageModule {
  /** Registers the page's sub-application and routes. Called once. */
  register(KIV: Kiv): void;
}

export type PageImport = (KIV: Kiv) => Promise<PageModule>;

/** A link to the page in the menus and the bottom bar. */
export interface PageLink {
  /** The key in the clinic's menu settings, which decide who sees the link and may change its title. */
  config?: string;
  /** Shows the link whatever the clinic's menu settings say. */
  ignoresClinicMenu?: boolean;
  /** Further conditions for the link. They do not apply when the page is opened by its URL. */
  isLinkShown?: (KIV: Kiv) => boolean;
  /**
   * The menus that contain the link: `main` in every layout, `phone` in layouts without an account menu, `information`,
   * which is a separate drop-down on large screens, and `account`, which opens from the user's name.
   */
  menus: readonly ("main" | "information" | "phone" | "account")[];
  /** The position in the menu; the lowest number comes first. */
  position: number;
  /** The translation key of the link's text. */
  label: string;
  /** Ignores the clinic's title for this key, because it belongs to another link. */
  ignoresClinicLabel?: boolean;
  /** The CSS classes of the icon. */
  icon?: string;
  /** A marker by which tests and parent pages find the link. */
  marker?: string;
  route?: string;
  /** On its route this link is shown as active, instead of the page's first link. */
  hasOwnActiveState?: boolean;
  /** The link opens the page without its previous input, even if the user is already on this page. */
  resetsPage?: boolean;
  /** The page shows a web page of the clinic. The link is hidden if the clinic has not set the URL. */
  isExternalPage?: boolean;
  /** Returns a function that runs instead of the page change, or null. */
  open?: (KIV: Kiv) => (() => unknown) | null;
}

/** What the core knows about a page. In a route `*` matches any text. */
export interface Page {
  links?: readonly PageLink[];
  /** The translation key of the window's title. Without this key, the title of the page's first menu link is used. */
  title?: string;
  /** The translation key for the back bar of the phone layout. */
  backTitle?: string;
  /** Other titles of the back bar by route pattern. The first match is used. */
  backTitles?: Record<string, string | { signedIn: string; visitor: string }>;
  /** Imports the page's code when the page is first opened. */
  load: PageImport;
  /** Runs each time before the page opens. If it fails, the user can try again. */
  prepare?: (KIV: Kiv) => Promise<void> | undefined;
  /** The clinic's menu keys that decide who may open the page, each with the route to which it applies. */
  menu?: Record<string, string>;
  /**
   * Routes that the app itself requires or links to. They can be opened even if the clinic hides the page in its menu.
   */
  alwaysAllowedRoutes?: readonly string[];
  /** Routes on which the app does not ask the user to complete the profile. */
  routesWithoutProfileCheck?: readonly string[];
  /** Routes that visitors can open even if the clinic requires the sign-in first. */
  routesBeforeSignIn?: readonly string[];
}

/**
 * All pages of the app. Their order matters, because the app starts on the first page that the user may see in the
 * menu.
 */
export type PageTable = Record<string, Page>;

export interface MenuAccessRule {
  pageConfig: string;
  route: string;
}

type MenuVisibilityCheck = (menuKey: string) => boolean;

const findPage = (pages: PageTable, page: string): Page | undefined =>
  Object.hasOwn(pages, page) ? pages[page] : undefined;

export const getPageImport = (pages: PageTable, page: string): PageImport | undefined => findPage(pages, page)?.load;

export const preparePage = (KIV: Kiv, page: string): Promise<void> | undefined =>
  findPage(KIV.pages, page)?.prepare?.(KIV);

const getPageAccessRules = (page?: Page): MenuAccessRule[] =>
  Object.entries(page?.menu ?? {}).map(([pageConfig, route]) => ({ pageConfig, route }));

/** Returns the access rules of all pages that have any. */
export const getMenuAccessRules = (pages: PageTable): Record<string, MenuAccessRule[]> =>
  Object.fromEntries(
    Object.entries(pages).flatMap(([name, page]) => {
      const accessRules = getPageAccessRules(page);
      return accessRules.length > 0 ? [[name, accessRules]] : [];
    }),
  );

const patternCache = new Map<string, RegExp>();

function matchesRoute(pattern: string, route: string): boolean {
  const expression = patternCache.get(pattern) ?? new RegExp(`^${pattern.split("*").map(escapeRegExp).join(".*")}$`);
  patternCache.set(pattern, expression);
  return expression.test(route);
}

export function getBackTitleKey(
  pages: PageTable,
  name: string,
  route: string,
  isSignedIn: boolean,
): string | undefined {
  const page = findPage(pages, name);
  const routeTitle = Object.entries(page?.backTitles ?? {}).find(([pattern]) => matchesRoute(pattern, route))?.[1];
  if (typeof routeTitle === "object") return isSignedIn ? routeTitle.signedIn : routeTitle.visitor;
  return routeTitle ?? page?.backTitle;
}

export const isRouteInExceptionList = (
  pages: PageTable,
  exception: "alwaysAllowedRoutes" | "routesWithoutProfileCheck",
  route: string,
): boolean => Object.values(pages).some((page) => page[exception]?.some((pattern) => matchesRoute(pattern, route)));

export function canOpenBeforeSignIn(pages: PageTable, page: string, route: string): boolean {
  const patterns = findPage(pages, page)?.routesBeforeSignIn ?? [];
  return route ? patterns.some((pattern) => matchesRoute(pattern, route)) : patterns.length > 0;
}

export function findFirstVisiblePage(pages: PageTable, isVisible: MenuVisibilityCheck): PageRoute {
  for (const [page, accessRules] of Object.entries(getMenuAccessRules(pages))) {
    const visibleRule = accessRules.find(({ pageConfig }) => isVisible(pageConfig));
    // Removes the wildcard, because the access rule for "find_doctor/*" opens the route "find_doctor".
    if (visibleRule) return { page, route: visibleRule.route.replace("/*", "") };
  }
  return { page: "404", route: "" };
}

export function isAllowedByMenu(
  pages: PageTable,
  page: string,
  route: string,
  isVisible: MenuVisibilityCheck,
): boolean {
  const accessRules = getPageAccessRules(findPage(pages, page));
  if (isRouteInExceptionList(pages, "alwaysAllowedRoutes", route)) return true;
  const matchingRule =
    accessRules.length === 1
      ? accessRules[0]
      : (accessRules.find((rule) => rule.route.includes(route)) ??
        accessRules.find((rule) => rule.route.includes("*")));
  return !matchingRule || isVisible(matchingRule.pageConfig);
}
