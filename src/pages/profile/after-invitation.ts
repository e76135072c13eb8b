import { usesNewerPage } from "../../core/config/front-ends.ts";
import type { Kiv } from "../../core/kiv.ts";

/** The invitation stood in the way of a search, whose criteria follow. */
const OF_A_SEARCH = /^profile\/invitation\/search-fallback\/query\/?(.*)$/;

/** Where somebody goes who has an account now: on with the search, or to the appointments. */
export function afterInvitation(KIV: Kiv, route: string): { page: string; route?: string } {
  const [isOfSearch, query] = OF_A_SEARCH.exec(route) ?? [];
  if (!isOfSearch) return { page: "reservations" };
  const start = usesNewerPage(KIV, "search") ? ["query"] : ["search", KIV.config.getDefaultSearchEntity()];
  return { page: "search", route: [...start, query].filter(Boolean).join("/") };
}
