import type { Kiv } from "../../core/kiv.ts";
import type { SearchObject } from "../../records/search-object.ts";
import type { SearchObjectList } from "../../records/search-object-list.ts";
import type { SubApp } from "../../screen/index.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import type { Base } from "./engine/base.ts";
import type { SearchRun } from "./engine/run.ts";
import type { SearchAvailabilitiesLayout } from "./layout/layout.ts";

/** Where a search begins: with the service, the place or the doctor. */
export type SearchEntity = "activity" | "area" | "resource";

export interface SearchApp extends SubApp {
  entity: SearchEntity | null;
}

/** Requests for an insurance whose appointments the clinic arranges itself. */
export type InsuranceRequest = Pick<DeferredObject, "app_request_url"> & {
  app_request_enable: unknown;
  app_request_email: unknown;
  /** Whether the patient sees, and says for whom, before the request goes out; when missing, too. */
  show_summary_page: unknown;
  /** Markup of the clinic. */
  description: string;
};

declare module "../../core/kiv.ts" {
  /** What the widgets of the search page share; null or empty while no search is open. */
  interface AppMembers {
    SearchApp: SearchApp;
    searchObject: SearchObject | null;
    searchObjects: SearchObjectList | null;
    /** Each widget takes its value out of it, once. */
    preselectionObject: SearchObject | null;
    searchAppLayout: SearchAvailabilitiesLayout | null;
    searchRun: SearchRun;
    widgets: Record<string, Base>;
    insuranceDeferredSelected: InsuranceRequest | null;
  }
}

/** A clinic that does not ask for doctors or places cannot be searched by them either. */
export const canBeginWith = ({ config }: Kiv, entity: SearchEntity): boolean =>
  entity === "activity" || config.isSearchWidgetEnabled(entity === "area" ? "areas" : "resources");
