/*
 * Declares, as types without bodies, the checks that decide whether a page may open.
 * `guardMembers` takes the application object and returns the members, which the `Kiv` type
 * includes, so callers reach them on `KIV` itself. `routeGuard` gives the verdict on which a
 * page's action depends.
 */
import type { UserFields } from "../records/user.ts";
import type { Kiv } from "./kiv.ts";
import type { PageEntry, PageRoute } from "./page-config.ts";

export type QueryParameters = Record<string, unknown>;

export interface GuardMembers {
  getPageConfigMapping(): Record<string, PageEntry[]>;
  getFirstActivePage(): PageRoute;
  canNavigateToPage(page: string, route?: string): boolean;
  checkLoginFirstWhiteListPages(page: string, route?: string): boolean;
  getProfileFieldToUpdate(user?: Partial<UserFields>): string[];
  checkIfProfileIsComplete(route?: string): boolean;
  checkIfPrivacyUpdated(route?: string): boolean;
  /** True lets the page's action run; false means that the guard has led the user elsewhere. */
  routeGuard(page?: string, route?: string): boolean;
  getKivPageUrl(
    target: { page?: string; route?: string },
    parameters?: QueryParameters,
    leftOut?: readonly string[],
    external?: boolean,
    freshQuery?: boolean,
  ): string;
}

export declare function guardMembers(KIV: Kiv): GuardMembers;
