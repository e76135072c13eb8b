import type { Id } from "../../core/platform-data.ts";
import type { SubApp } from "../../framework/index.ts";
import type { SearchObject } from "../../records/search-object.ts";
import type { AvailabilitiesStore } from "../../scheduling/store/hooks.ts";
import type { SearchCriteria } from "../../scheduling/store/state.ts";

/** The state that the slot list, the booking summary and the request page share. */
export interface AvailabilitiesApp extends SubApp {
  searchObject: SearchObject | null;
  /** The store of the shown search. The first page that needs the store creates it. */
  store: AvailabilitiesStore | undefined;
  /**
   * The criteria after "forceQuery" in the route. The slot list does not use them, but the event "availabilities:show"
   * adds them to the route of the next slot list.
   */
  forceQueryStringRoute: Record<string, unknown> | null;
  /**
   * True if the criteria contain at least two services. A single service does not count, even if the user is going to
   * add others.
   */
  isMultipleSearch(query?: SearchCriteria): boolean;
}

declare module "../../core/kiv.ts" {
  interface AppMembers {
    AvailabilitiesApp: AvailabilitiesApp;
  }
  interface KivEventMap {
    /** Shows the free slots of a search. `query` is form-encoded. */
    "availabilities:show": [query: string];
    "availabilities:multiple:show": [query: string];
    /** Opens the booking summary for a slot or a solution of the list. */
    "availabilities:summary": [id: Id];
    "availabilities:multiple:summary": [id: Id];
    "availabilities:kiosk": [];
    "search:multiple:reservationsInserted": [];
  }
}
