import { escapePattern } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import type { PageRoute } from "./page-route.ts";

interface PageCode {
  /** Makes the page's sub-application and routes known; called once. */
  register(KIV: Kiv): void;
}

export type PageSource = (KIV: Kiv) => Promise<PageCode>;

/** An entry that leads to a page from the menus, the bottom bar too. */
export interface PageLink {
  /** Key of the clinic's menu: it says who sees the entry and may give it a title. */
  config?: string;
  /** The clinic's menu does not decide whether the entry is shown. */
  isAlwaysOffered?: boolean;
  /** Further conditions for the link only: the page still opens by its address, where its own guard decides. */
  isDue?: (KIV: Kiv) => boolean;
  /**
   * `main` stands in every layout, `phone` only where there is no account menu, `information` in a drop-down of its own
   * on large screens, and `account` behind the person's name there.
   */
  menus: readonly ("main" | "information" | "phone" | "account")[];
  /** Among the entries of a menu the lowest comes first. */
  place: number;
  /** Phrase that names the entry. */
  label: string;
  /** The clinic's title for the key means another entry. */
  keepsLabel?: boolean;
  /** Icon classes. */
  icon?: string;
  /** Marker by which tests and embedding pages find the entry. */
  marker?: string;
  route?: string;
  /** The route is a place of its own: there this entry is the active one, not the page's first. */
  isOwnPlace?: boolean;
  /** On its own page, too, the entry leads to an empty one. */
  beginsAnew?: boolean;
  /** The clinic keeps the page at an address of its own. */
  isOutside?: boolean;
  /** What runs instead of the page change, if anything. */
  open?: (KIV: Kiv) => (() => unknown) | null;
}

/** What the core must know of a page. In a route `*` stands for anything. */
export interface Page {
  links?: readonly PageLink[];
  /** Phrase that names the window, where the menu does not name the page. */
  title?: string;
  /** Phrase in the phone layout's bar with the way back. */
  backTitle?: string;
  /** Routes where that bar says something else; the first that fits counts. */
  backTitles?: Record<string, string | { signedIn: string; visitor: string }>;
  /** The page's code, which loads when the page is first opened. */
  load: PageSource;
  /** What has to be known each time before the page opens. A failure offers another try in the page's place. */
  prepare?: (KIV: Kiv) => Promise<void> | undefined;
  /** Keys of the clinic's menu, which says who may open the page, each with the route that it stands for. */
  menu?: Record<string, string>;
  /** What the app itself demands or offers by other ways, open also where the clinic hides the page in its menu. */
  demanded?: readonly string[];
  /** Where an unfinished profile must not interrupt. */
  undisturbed?: readonly string[];
  /** What can be seen in a clinic that wants its patients to sign in before anything else. */
  beforeSignIn?: readonly string[];
}

/** The app opens on the first page whose menu entry the person may see, so the order of the pages matters. */
export type PageTable = Record<string, Page>;

export interface PageEntry {
  pageConfig: string;
  route: string;
}

type IsVisible = (menuKey: string) => boolean;

const pageOf = (pages: PageTable, page: string): Page | undefined =>
  Object.hasOwn(pages, page) ? pages[page] : undefined;

export const pageSource = (pages: PageTable, page: string): PageSource | undefined => pageOf(pages, page)?.load;

export const preparePage = (KIV: Kiv, page: string): Promise<void> | undefined =>
  pageOf(KIV.pages, page)?.prepare?.(KIV);

const entriesOf = (page?: Page): PageEntry[] =>
  Object.entries(page?.menu ?? {}).map(([pageConfig, route]) => ({ pageConfig, route }));

/** The pages of the menu with their entries. */
export const menuEntries = (pages: PageTable): Record<string, PageEntry[]> =>
  Object.fromEntries(
    Object.entries(pages).flatMap(([name, page]) => {
      const entries = entriesOf(page);
      return entries.length > 0 ? [[name, entries]] : [];
    }),
  );

const expressions = new Map<string, RegExp>();

function fits(pattern: string, route: string): boolean {
  const known = expressions.get(pattern) ?? new RegExp(`^${pattern.split("*").map(escapePattern).join(".*")}$`);
  expressions.set(pattern, known);
  return known.test(route);
}

/** The phrase in the bar with the way back. */
export function backTitle(pages: PageTable, name: string, route: string, isSignedIn: boolean): string | undefined {
  const page = pageOf(pages, name);
  const special = Object.entries(page?.backTitles ?? {}).find(([pattern]) => fits(pattern, route))?.[1];
  if (typeof special === "object") return isSignedIn ? special.signedIn : special.visitor;
  return special ?? page?.backTitle;
}

export const isRoute = (pages: PageTable, exception: "demanded" | "undisturbed", route: string): boolean =>
  Object.values(pages).some((page) => page[exception]?.some((pattern) => fits(pattern, route)));

export function isOpenBeforeSignIn(pages: PageTable, page: string, route: string): boolean {
  const open = pageOf(pages, page)?.beforeSignIn ?? [];
  return route ? open.some((pattern) => fits(pattern, route)) : open.length > 0;
}

export function firstActivePage(pages: PageTable, isVisible: IsVisible): PageRoute {
  for (const [page, entries] of Object.entries(menuEntries(pages))) {
    const found = entries.find(({ pageConfig }) => isVisible(pageConfig));
    // The star stands for whatever follows; the page itself has no such route.
    if (found) return { page, route: found.route.replace("/*", "") };
  }
  return { page: "404", route: "" };
}

export function mayNavigate(pages: PageTable, page: string, route: string, isVisible: IsVisible): boolean {
  const entries = entriesOf(pageOf(pages, page));
  if (isRoute(pages, "demanded", route)) return true;
  const found =
    entries.length === 1
      ? entries[0]
      : (entries.find((each) => each.route.includes(route)) ?? entries.find((each) => each.route.includes("*")));
  return !found || isVisible(found.pageConfig);
}
