import type { Kiv } from "../../core/kiv.ts";
import type { SearchObject } from "../../records/search-object.ts";
import { SearchObjectList } from "../../records/search-object-list.ts";
import { getBookingDraft, updateBookingDraft } from "../../scheduling/booking-draft.ts";
import { fetchService } from "../../scheduling/deferred/catalogue-names.ts";
import { omitEmptyInsuranceUnlessDeclined } from "../../scheduling/search-insurance.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePlatformQuery, encodeQuery } from "../../utilities/query.ts";
import { pickKeys } from "../../utilities/record-keys.ts";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "search:multiple:add": [search: SearchObject, keepsRunning?: boolean];
    "search:multiple:remove": [cid: string];
    "search:multiple:disableSearch": [];
    "search:multiple:enableSearch": [];
    "search:goToAvailabilities": [search: SearchObject | null];
  }
}

export type RestartSearch = (query?: string, keepsRunning?: boolean, clearsAddedAppointments?: boolean) => void;

export function clearAddedAppointments(KIV: Kiv): void {
  KIV.searchObjects = new SearchObjectList();
  updateBookingDraft(KIV, { appointmentCriteria: undefined });
}

/** Fetches the title of the service again, because the language may have changed. */
export async function refreshServiceTitle(KIV: Kiv, search: SearchObject): Promise<void> {
  const service = await fetchService(KIV, search.get("activityid")).catch(KIV.log);
  if (service?.activityTitle) search.set(pickKeys(service, ["activityTitle", "typologyTitle"]));
}

/** Registers the events for several appointments that are searched and booked together. */
export function registerMultipleBooking(KIV: Kiv, restart: RestartSearch): void {
  /**
   * Returns the criteria that all appointments of the booking have in common, or undefined if there are no
   * appointments.
   */
  const getCommonQuery = () =>
    KIV.searchObjects?.length
      ? encodePlatformQuery(omitEmptyInsuranceUnlessDeclined(KIV, KIV.searchObjects.getQuerystringParams()))
      : undefined;

  const add = (search: SearchObject, keepsRunning = false) => {
    KIV.searchObjects ??= new SearchObjectList();
    if (KIV.searchObjects.length >= KIV.constants.MAX_MULTIPLE_RESERVATIONS) {
      KIV.trigger("search:multiple:disableSearch");
      return;
    }
    KIV.trigger("search:multiple:enableSearch");
    KIV.searchObjects.add(search.clone(), KIV);
    restart(getCommonQuery(), keepsRunning);
  };

  KIV.on("search:multiple:add", add);
  KIV.on("search:multiple:remove", (cid) => {
    const query = getCommonQuery();
    KIV.searchObjects?.remove(cid, KIV);
    restart(getCommonQuery() ?? query);
  });

  /** Returns the query for the slot list. It contains all services, so that a reload and a shared link keep them. */
  const getBookingQuery = (list: SearchObjectList) =>
    encodePlatformQuery({
      ...omitEmptyInsuranceUnlessDeclined(KIV, list.getQuerystringParams()),
      all_activityids: list.pluck("activityid"),
      all_typologyids: list.pluck("typologyid"),
      ...(list.some((search) => !empty(search.get("resourceid"))) && { all_resourceids: list.pluck("resourceid") }),
    });

  KIV.on("search:goToAvailabilities", () => {
    const [first, second] = KIV.searchObjects?.models ?? [];
    if (first && !second) {
      // Treats a single appointment like an ordinary search, so that its criteria are selected when the user returns.
      const route = `search/${KIV.SearchApp.entity}/query/${encodeQuery(encodePlatformQuery(omitEmptyInsuranceUnlessDeclined(KIV, first.attributes)))}`;
      KIV.navigate(route, { replace: true, trigger: false }, true);
      clearAddedAppointments(KIV);
    }
    const isMultiple = KIV.config.isAllowMultipleReservationsEnabled() && Boolean(KIV.searchObjects?.length);
    const { searchObjects } = KIV;
    if (isMultiple && searchObjects) {
      KIV.changePage("availabilities", `query/${encodeQuery(getBookingQuery(searchObjects))}`);
      return;
    }
    if (getBookingDraft(KIV, "appointmentCriteria")) clearAddedAppointments(KIV);
    const query = (KIV.getCurrentRoute() ?? "").replace(/^search\/(activity|area|resource)\//, "");
    KIV.changePage("availabilities", query);
  });
}
