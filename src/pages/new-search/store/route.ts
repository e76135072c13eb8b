import type { SearchObject } from "../../../records/search-object.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { formatNestedQuery } from "../../../utilities/nested-query.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import { isPrescribed } from "../../../visit/payer.ts";
import { noteAnswer } from "../../../visit/visit.ts";
import { isDeclined } from "../criteria/auto-choice.ts";
import { idKeyLogic } from "../criteria/keys.ts";
import { answerEvents, answersToSearchFields, carriedFields, waitingSearchFields } from "../criteria/search-fields.ts";
import type { Search } from "./search.ts";

const NOTHING_SEARCHED = "&";

const places = ["areaid", "province", "region", "latitude"];

/** What the page would answer by itself, unless the address says that the patient wants none. */
function declined({ KIV, settings, getState }: Search, searched: SearchObject): string[] {
  const isOpen = (name: string) => realEmpty(searched.get(name));
  const refused = getState().criteria.filter((criterion) => !criterion.isHidden && isDeclined(criterion));
  const names = new Set(refused.map(({ name, keys }) => idKeyLogic(name, keys)));
  if (settings.lastInsurance && !isPrescribed(KIV, searched.attributes)) names.add("insuranceid");
  if (settings.lastArea && places.every(isOpen)) names.add("areaid");
  return [...names].filter(isOpen).map((name) => `${name}=`);
}

function routeOf(search: Search, searched: SearchObject): string {
  const forced = search.getState().originalQuery.forceQuerystring;
  const force = empty(forced) ? "" : `/forceQuery/${encodeQuery(formatNestedQuery(forced))}`;
  const query = [searched.toQuerystringNotEmpty(), ...declined(search, searched)].filter(Boolean).join("&");
  return `search/query/${encodeQuery(query || NOTHING_SEARCHED)}${force}`;
}

/** The search with the answers whose lists have not come, which count all the same. */
export function remembered(search: Search): SearchObject {
  const complete = search.searchObject.clone();
  const waiting = Object.entries(waitingSearchFields(search.getState().criteria));
  const missing = waiting.filter(([name, value]) => !realEmpty(value) && realEmpty(complete.get(name)));
  complete.set(Object.fromEntries(missing));
  return complete;
}

/** Where the free times of this search stand. */
export const availabilitiesRoute = (search: Search): string =>
  routeOf(search, remembered(search)).replace(/^search/, "availabilities");

/** Writes the search into the page's address, so that a reload, a link or the way back find the same answers. */
export const navigateToSearchQuery = (search: Search, trigger = false): void =>
  search.KIV.navigate(routeOf(search, remembered(search)), { replace: true, trigger }, true);

/** The visit knows whose answers they are when the page is left, loaded again or come back to. */
export function noteAnswers({ KIV, getState }: Search): void {
  const state = getState();
  noteAnswer(KIV, ...state.criteria.flatMap((criterion) => answerEvents(criterion, state)));
}

export const snapshot = ({ searchObject }: Search): string => JSON.stringify(searchObject.toJSON());

/**
 * Rebuilds the search from the answers, cart and bundle included, and writes it into the route. `asksAnew`: the page is
 * built again from there.
 */
export function updateSearchObjectFromCriteria(search: Search, asksAnew = false): void {
  const { KIV, searchObject } = search;
  const state = search.getState();
  const before = snapshot(search);
  const carried = carriedFields.map((name) => [name, searchObject.get(name)]).filter(([, value]) => !realEmpty(value));
  const prefilters = { ...KIV.querystring, ...state.originalQuery.forceQuerystring };
  searchObject.resetAndLoad({ ...answersToSearchFields(state), ...Object.fromEntries(carried) }, prefilters);
  noteAnswers(search);
  navigateToSearchQuery(search, asksAnew);
  if (snapshot(search) !== before) for (const tell of [...search.overtaken]) tell();
}
