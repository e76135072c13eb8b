import type { Id } from "../../core/envelope.ts";
import type { SearchObject } from "../../records/search-object.ts";
import type { SubApp } from "../../screen/index.ts";
import type { AvailabilitiesStore } from "../../visit/store/hooks.ts";
import type { SearchCriteria } from "../../visit/store/state.ts";

/** What the slot list, the booking summary and the request page share while the patient moves between them. */
export interface AvailabilitiesApp extends SubApp {
  searchObject: SearchObject | null;
  /** Made by the first page that needs it. */
  store: AvailabilitiesStore | undefined;
  /** What the route's force part holds; the page only carries it along. */
  forceQueryStringRoute: Record<string, unknown> | null;
  /** Several services of one visit: all of them stand in the route, whatever search was left unfinished before. */
  isMultipleSearch(query?: SearchCriteria): boolean;
}

declare module "../../core/kiv.ts" {
  interface AppMembers {
    AvailabilitiesApp: AvailabilitiesApp;
  }
  interface AppEvents {
    /** Shows the free slots of a search, given as form-encoded text. */
    "availabilities:show": [query: string];
    "availabilities:multiple:show": [query: string];
    /** Goes on to book a slot or a solution of the list. */
    "availabilities:summary": [id: Id];
    "availabilities:multiple:summary": [id: Id];
    "availabilities:kiosk": [];
    "search:multiple:reservationsInserted": [];
  }
}
