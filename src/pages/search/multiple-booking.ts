import type { Kiv } from "../../core/kiv.ts";
import type { SearchObject } from "../../records/search-object.ts";
import { SearchObjectList } from "../../records/search-object-list.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodeFormData, encodeQuery } from "../../utilities/query.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { findService } from "../../visit/deferred/service.ts";
import { withoutOpenPayer } from "../../visit/payer.ts";
import { changeVisit, readVisit } from "../../visit/visit.ts";

declare module "../../core/kiv.ts" {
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
  changeVisit(KIV, { several: undefined });
}

/** The language may have changed since the service was chosen. */
export async function nameAnew(KIV: Kiv, search: SearchObject): Promise<void> {
  const service = await findService(KIV, search.get("activityid")).catch(KIV.log);
  if (service?.activityTitle) search.set(pickKeys(service, ["activityTitle", "typologyTitle"]));
}

/** Several appointments that are searched, and booked, together. */
export function registerMultipleBooking(KIV: Kiv, restart: Restart): void {
  /** What every appointment of the booking shares with the first. */
  const commonQuery = () =>
    KIV.searchObjects?.length
      ? encodeFormData(withoutOpenPayer(KIV, KIV.searchObjects.getQuerystringParams()))
      : undefined;

  const add = (search: SearchObject, keepsRunning = false) => {
    KIV.searchObjects ??= new SearchObjectList();
    if (KIV.searchObjects.length >= KIV.constants.MAX_MULTIPLE_RESERVATIONS) {
      KIV.trigger("search:multiple:disableSearch");
      return;
    }
    KIV.trigger("search:multiple:enableSearch");
    KIV.searchObjects.add(search.clone(), KIV);
    restart(commonQuery(), keepsRunning);
  };

  KIV.on("search:multiple:add", add);
  KIV.on("search:multiple:remove", (cid) => {
    const query = commonQuery();
    KIV.searchObjects?.remove(cid, KIV);
    restart(commonQuery() ?? query);
  });

  /** The slot page takes the services of the whole booking from its route, so that a reload and a link keep them. */
  const wholeBooking = (list: SearchObjectList) =>
    encodeFormData({
      ...withoutOpenPayer(KIV, list.getQuerystringParams()),
      all_activityids: list.pluck("activityid"),
      all_typologyids: list.pluck("typologyid"),
      ...(list.some((search) => !empty(search.get("resourceid"))) && { all_resourceids: list.pluck("resourceid") }),
    });

  KIV.on("search:goToAvailabilities", () => {
    const [first, second] = KIV.searchObjects?.models ?? [];
    if (first && !second) {
      // One appointment is an ordinary search, and whoever comes back finds it chosen.
      const route = `search/${KIV.SearchApp.entity}/query/${encodeQuery(encodeFormData(withoutOpenPayer(KIV, first.attributes)))}`;
      KIV.navigate(route, { replace: true, trigger: false }, true);
      dropSearchList(KIV);
    }
    const isMultiple = KIV.config.isAllowMultipleReservationsEnabled() && Boolean(KIV.searchObjects?.length);
    const { searchObjects } = KIV;
    if (isMultiple && searchObjects) {
      KIV.changePage("availabilities", `query/${encodeQuery(wholeBooking(searchObjects))}`);
      return;
    }
    if (readVisit(KIV, "several")) dropSearchList(KIV);
    const query = (KIV.getCurrentRoute() ?? "").replace(/^search\/(activity|area|resource)\//, "");
    KIV.changePage("availabilities", query);
  });
}
