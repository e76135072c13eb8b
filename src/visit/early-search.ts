import type { Kiv } from "../core/kiv.ts";
import { askEarly } from "../core/requests/early-answer.ts";
import { SearchObject } from "../records/search-object.ts";
import { empty } from "../utilities/emptiness.ts";
import { parseNestedQuery } from "../utilities/nested-query.ts";
import { decodeQuery } from "../utilities/query.ts";
import { linkedServicesOf } from "./answers.ts";
import { criteriaOfList } from "./criteria-of-list.ts";
import { buildAvailabilitiesSearchParams, requestKeys, searchAddress } from "./search-requests.ts";
import type { SearchCriteria } from "./store/state.ts";

/** Somebody who follows a link to free times waits for the page's code; the platform can search in the meantime. */
export function searchEarly(KIV: Kiv): void {
  const route = KIV.getCurrentRoute() ?? "";
  const [, text] = /^availabilities\/query\/([^/]+)$/.exec(route) ?? [];
  // With its code there, the page asks by itself.
  if (!text || (KIV as Partial<Kiv>).AvailabilitiesApp || !KIV.isOpenToVisitor("availabilities", route)) return;
  const query: SearchCriteria = parseNestedQuery(decodeQuery(text));
  // These are asked for in other ways.
  if (requestKeys(query.areaid).length > 1 || !empty(query.all_activityids) || !empty(query.reservationid)) return;
  const search = new SearchObject();
  const criteria = criteriaOfList(KIV, search, query, {}, false);
  // A link without a service opens the search page, which needs no free times.
  if (linkedServicesOf(criteria) === "") return;
  const sent = buildAvailabilitiesSearchParams(KIV, criteria, false, search);
  // The page's address may ask for another place than the route.
  const [place = ""] = requestKeys(criteria.areaid);
  askEarly(KIV, searchAddress(KIV, { ...sent, userid: criteria.userid }, place));
}
