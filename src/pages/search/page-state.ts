import type { Kiv } from "../../core/kiv.ts";
import type { SubApp } from "../../framework/index.ts";
import type { SearchObject } from "../../records/search-object.ts";
import type { SearchObjectList } from "../../records/search-object-list.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import type { Base } from "./engine/base.ts";
import type { WidgetUpdater } from "./engine/widget-updater.ts";
import type { SearchAvailabilitiesLayout } from "./layout/search-layout.ts";

/** The entity that starts the search: service, location or doctor. */
export type StartEntity = "activity" | "area" | "resource";

export interface SearchApp extends SubApp {
  entity: StartEntity | null;
}

/**
 * The selected insurance's settings for deferred requests. Used if the insurance has no slots, because the clinic
 * arranges its appointments.
 */
export type InsuranceRequestSettings = Pick<DeferredRequest, "app_request_url"> & {
  app_request_enable: unknown;
  app_request_email: unknown;
  /** If this is on or missing, the patient sees a summary and chooses the patient before the request is sent. */
  show_summary_page: unknown;
  /** The clinic's text as HTML. */
  description: string;
};

declare module "../../core/kiv.ts" {
  /**
   * The shared state of the search page. Outside this page, `widgets` is empty and the members that can be null are
   * null.
   */
  interface AppMembers {
    SearchApp: SearchApp;
    searchObject: SearchObject | null;
    searchObjects: SearchObjectList | null;
    /** Values to preselect. Each widget removes its own value after reading it. */
    preselectionObject: SearchObject | null;
    searchAppLayout: SearchAvailabilitiesLayout | null;
    widgetUpdater: WidgetUpdater;
    widgets: Record<string, Base>;
    insuranceDeferredSelected: InsuranceRequestSettings | null;
  }
}

/** False for doctors or locations if the clinic has turned that criterion off. */
export const canStartSearchWith = ({ config }: Kiv, entity: StartEntity): boolean =>
  entity === "activity" || config.isSearchWidgetEnabled(entity === "area" ? "areas" : "resources");
