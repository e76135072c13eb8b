/*
 * Types the navigation functions that are built from a Kiv: reading and changing the current
 * route, returning to earlier pages, and dealing with a surrounding app or kiosk.
 */
import type { AlertOptions } from "./commands.ts";
import type { Id } from "./envelope.ts";
import type { Kiv } from "./kiv.ts";

export interface NavigationMembers {
  /**
   * Can be undefined while no page is set, so callers have to check; offerRetryIfPageIsMissing
   * gives up in that case.
   */
  getCurrentPage(): string | undefined;
  getCurrentRoute(): string | undefined;
  getPageFromRoute(): string;
  navigate(route: string, options?: { trigger?: boolean; replace?: boolean }, keepScroll?: boolean): void;
  /** Runs the route's action also when the route is the current one. */
  forceNavigate(route: string, keepScroll?: boolean): void;
  navigateBack(): void;
  getLastPage(): string;
  getLastPageRoute(): string;
  setLastPage(page: string, route: string): void;
  goToLastPage(alert?: AlertOptions | null, fallbackPage?: string, language?: string): void;
  goToAnchorPage(alert?: AlertOptions | null, fallbackPage?: string, language?: string): void;
  goToLocationDetails(areaid: Id, fromPage?: string): void;
  /**
   * Accepts undefined, so the result of getCurrentPage can be passed in directly, as goToPage
   * does.
   */
  isSearchPage(page: string | undefined): boolean;
  createPageUrlInIframe(page?: string, route?: string): string;
  forceSearchEntitiesVisibility(entity: string, value: unknown): void;
  restoreSearchEntitiesVisibility(entity: string): void;
  isSearchEntitiesVisible(entity: string): boolean;
  addBeforeLeavingHandler(): void;
  removeBeforeLeavingHandler(): void;
  fromMobileApp(): string | undefined;
  fromBackOffice(): string | undefined;
  /**
   * A string or false, not a boolean: an empty string would also count as no in a condition.
   */
  isKioskKiv(): string | false;
  backToApp(): void;
  /**
   * Whoever wants another route after the reload must put it into the address first, as
   * reloadAppAtRoute does.
   */
  refreshKIV(): void;
  log(message: unknown): void;
}

export declare function navigationMembers(KIV: Kiv): NavigationMembers;
