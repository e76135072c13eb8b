/*
 * Describes, purely as types, the members with which the app changes pages: `changePage` as the
 * general way, shortcuts to a person's appointments, `executeAction` for what a route runs, and a
 * handler for clicked links. Both functions take the `KIV` they work for and return their members
 * as one object.
 */
import type { AlertOptions } from "./commands.ts";
import type { Id } from "./envelope.ts";
import type { QueryParameters } from "./guard.ts";
import type { Kiv } from "./kiv.ts";

export interface PageChangeMembers {
  /**
   * Arguments are positional. Those before the three booleans also accept null, so that a caller
   * can skip one; the booleans accept only `undefined` for that.
   */
  changePage(
    page?: string | null,
    route?: string | null,
    anchorPage?: string | null,
    anchorRoute?: string | null,
    alert?: AlertOptions | null,
    language?: string | null,
    parameters?: QueryParameters | null,
    leftOut?: readonly string[] | null,
    external?: boolean,
    freshQuery?: boolean,
    force?: boolean,
  ): void;
  /** Runs a route's action when the route guard and the router's own guard allow it. */
  executeAction<Parameters extends unknown[]>(
    name: string,
    action: (...parameters: Parameters) => unknown,
    parameters?: Parameters,
    routerGuard?: () => boolean,
  ): void;
  startSubApp(name?: string, options?: unknown, force?: boolean): void;
  goToPrintReservation(
    reservationId: Id,
    userid?: Id,
    alert?: AlertOptions | null,
    force?: boolean,
    fromPage?: string,
  ): void;
  goToMyReservations(userid?: Id, alert?: AlertOptions | null, cancelled?: unknown, force?: boolean): void;
  showCloseButtonLauncherEmbedded(): void;
}

export interface CommonViewModule {
  /** Follows the page link of the clicked element (`data-page-linked`, `data-page-route`). */
  goToPage(event: Event, target?: HTMLElement): void;
}

export declare function pageChangeMembers(KIV: Kiv): PageChangeMembers;
export declare function commonViewModule(KIV: Kiv): CommonViewModule;
