/*
 * Keeps the list of searches that are booked together, and restarts the search whenever that list
 * changes. Events drive it: adding and removing change KIV.searchObjects and then call restart
 * with the parameters the list yields, while going to the availabilities stores the list or drops
 * it. The bypass flag is set before each restart.
 */
import type { Kiv } from "../core/kiv.ts";
import type { SearchObject } from "../records/search-object.ts";
import { SearchObjectList } from "../records/search-object-list.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { encodeFormData } from "../utilities/query.ts";

declare module "../core/kiv.ts" {
  interface AppEvents {
    "search:multiple:add": [search: SearchObject, keepsRunning?: boolean];
    "search:multiple:remove": [cid: string];
    "search:multiple:disableSearch": [];
    "search:multiple:enableSearch": [];
    "search:goToAvailabilities": [search: SearchObject | null];
  }
}

export type Restart = (query?: string, keepsRunning?: boolean, dropsList?: boolean) => void;

export function dropSearchList(KIV: Kiv): void {
  KIV.searchObjects = new SearchObjectList();
  KIV.localStorage.unset("searchObjects");
}

/** Several appointments that are searched, and booked, together. */
export function registerMultipleBooking(KIV: Kiv, restart: Restart): void {
  /** What every appointment of the booking shares with the first. */
  const commonQuery = () =>
    KIV.searchObjects?.length ? encodeFormData(KIV.searchObjects.getQuerystringParams()) : undefined;

  const add = (search: SearchObject, keepsRunning = false) => {
    KIV.searchObjects ??= new SearchObjectList();
    // A full list only announces that searching is disabled: nothing is added and the search does
    // not restart.
    if (KIV.searchObjects.length >= KIV.constants.MAX_MULTIPLE_RESERVATIONS) {
      KIV.trigger("search:multiple:disableSearch");
      return;
    }
    KIV.trigger("search:multiple:enableSearch");
    KIV.searchObjects.add(search.clone(), KIV);
    KIV.bypassResetSearchObjects = true;
    restart(commonQuery(), keepsRunning);
  };

  KIV.on("search:multiple:add", add);
  KIV.on("search:multiple:remove", (cid) => {
    // Taken before the removal, because an empty list yields no query; after the last search is
    // removed, the restart still gets its parameters.
    const query = commonQuery();
    KIV.searchObjects?.remove(cid, KIV);
    KIV.bypassResetSearchObjects = true;
    restart(commonQuery() ?? query);
  });

  KIV.on("search:goToAvailabilities", (search) => {
    const isMultiple = KIV.config.isAllowMultipleReservationsEnabled() && Boolean(KIV.searchObjects?.length);
    if (isMultiple) {
      // Adding comes before saving, so that the stored list includes this search. Without an
      // activity it is not added, but the list is still saved.
      if (search && !realEmpty(search.get("activityid"))) add(search, true);
      KIV.localStorage.set("searchObjects", KIV.searchObjects?.toJSON());
    } else if (KIV.localStorage.has("searchObjects")) {
      dropSearchList(KIV);
    }
    // Cuts the step from the route: "search/area/a=1" leaves "a=1".
    const query = (KIV.getCurrentRoute() ?? "").replace(/^search\/(activity|area|resource)\//, "");
    KIV.changePage("availabilities", query);
  });
}
