/*
 * Types for starting the app and loading its pages: `startIndex` yields the first page as a
 * `StartResult`, and `goToSelectedInstance` takes one of the `portalInstances`.
 */
import type { AlertOptions } from "./commands.ts";
import type { Kiv } from "./kiv.ts";

export interface StartResult {
  page: string;
  /**
   * Must be given even when there is no route, unlike the optional anchors.
   */
  route: string | undefined;
  anchorPage?: string;
  anchorRoute?: string;
  alert: AlertOptions | null;
}

/** A centre of a portal. */
export interface PortalInstance {
  name?: string;
  "header-name"?: string;
  instance: string;
  params?: Record<string, string>;
  coords?: { lat: number; lng: number };
  defaultPage?: string;
}

export interface PageLoaderMembers {
  /** Settles when the page's code is ready; nothing for a page without code. */
  pageLoader(KIV: Kiv, page: string): Promise<void> | undefined;
  startIndex(KIV: Kiv): StartResult;
  startRouter(KIV: Kiv): void;
  /**
   * Takes a function instead of a promise, because a settled promise cannot run again.
   */
  retryLoad<Loaded>(load: () => Promise<Loaded>, tries?: number, pause?: number): Promise<Loaded>;
  goToSelectedInstance(instance: PortalInstance, remember?: boolean): void;
  portalInstances: readonly PortalInstance[];
}

export declare function pageLoaderMembers(KIV: Kiv): PageLoaderMembers;
