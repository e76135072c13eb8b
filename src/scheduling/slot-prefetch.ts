import type { Kiv } from "../core/kiv.ts";
import { prefetchResponse } from "../core/requests/prefetched-response.ts";
import { SearchObject } from "../records/search-object.ts";
import { empty } from "../utilities/emptiness.ts";
import { parseNestedQuery } from "../utilities/nested-query.ts";
import { decodeQuery } from "../utilities/query.ts";
import { getServiceKeyFromAnyId } from "./criteria.ts";
import { buildAvailabilitiesSearchParams, getAreaRequestKeys, getSlotSearchRequestUrl } from "./search-requests.ts";
import { buildSlotListCriteria } from "./slot-list-criteria.ts";
import type { SearchCriteria } from "./store/state.ts";

/** Sends the search for slots while the page's code is still loading, if a link opens the list of slots. */
export function prefetchSlots(KIV: Kiv): void {
  const route = KIV.getCurrentRoute() ?? "";
  const [, text] = /^availabilities\/query\/([^/]+)$/.exec(route) ?? [];
  // If the page's code is loaded already, the page sends the search itself.
  if (!text || (KIV as Partial<Kiv>).AvailabilitiesApp || !KIV.canVisitorOpen("availabilities", route)) return;
  const query: SearchCriteria = parseNestedQuery(decodeQuery(text));
  // Searches for several locations, for several services or for rescheduling use other requests.
  if (getAreaRequestKeys(query.areaid).length > 1 || !empty(query.all_activityids) || !empty(query.reservationid))
    return;
  const search = new SearchObject();
  const criteria = buildSlotListCriteria(KIV, search, query, {}, false);
  // A link without a service opens the search page, which needs no slots.
  if (getServiceKeyFromAnyId(criteria) === "") return;
  const searchParams = buildAvailabilitiesSearchParams(KIV, criteria, false, search);
  // The location may come from the link that opened the app instead of the route.
  const [areaKey = ""] = getAreaRequestKeys(criteria.areaid);
  prefetchResponse(KIV, getSlotSearchRequestUrl(KIV, { ...searchParams, userid: criteria.userid }, areaKey));
}
