import type { SearchObject } from "../../../records/search-object.ts";
import { updateBookingDraftCriteria } from "../../../scheduling/booking-draft.ts";
import { isSearchWithPrescription } from "../../../scheduling/search-insurance.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { formatNestedQuery } from "../../../utilities/nested-query.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import { hasDeclinedSuggestion } from "../criteria/auto-selection.ts";
import { idKeyLogic } from "../criteria/criterion-helpers.ts";
import {
  createDraftEvents,
  FIELDS_WITHOUT_CRITERION,
  getPendingSearchFields,
  getSelectedSearchFields,
} from "../criteria/search-fields.ts";
import type { Search } from "./create-search.ts";

const EMPTY_QUERY_PLACEHOLDER = "&";

const LOCATION_FIELDS = ["areaid", "province", "region", "latitude"];

/**
 * Returns the suggestions that the user has declined, as empty fields such as `insuranceid=`. Otherwise the app would
 * select them again after a reload.
 */
function getDeclinedSuggestionQueryParts({ KIV, settings, getState }: Search, searchObject: SearchObject): string[] {
  const isEmptyField = (name: string) => realEmpty(searchObject.get(name));
  const declinedCriteria = getState().criteria.filter(
    (criterion) => !criterion.isHidden && hasDeclinedSuggestion(criterion),
  );
  const names = new Set(declinedCriteria.map(({ name, keys }) => idKeyLogic(name, keys)));
  if (settings.lastInsurance && !isSearchWithPrescription(KIV, searchObject.attributes)) names.add("insuranceid");
  if (settings.lastBookedArea && LOCATION_FIELDS.every(isEmptyField)) names.add("areaid");
  return [...names].filter(isEmptyField).map((name) => `${name}=`);
}

function createSearchRoute(search: Search, searchObject: SearchObject): string {
  const forcedFields = search.getState().originalQuery.forceQuerystring;
  const force = empty(forcedFields) ? "" : `/forceQuery/${encodeQuery(formatNestedQuery(forcedFields))}`;
  const query = [searchObject.toQuerystringNotEmpty(), ...getDeclinedSuggestionQueryParts(search, searchObject)]
    .filter(Boolean)
    .join("&");
  return `search/query/${encodeQuery(query || EMPTY_QUERY_PLACEHOLDER)}${force}`;
}

/** Returns the search including the items that will be selected after their lists have loaded. */
export function getSearchWithPendingSelections(search: Search): SearchObject {
  const complete = search.searchObject.clone();
  const pendingFields = Object.entries(getPendingSearchFields(search.getState().criteria));
  const missingFields = pendingFields.filter(([name, value]) => !realEmpty(value) && realEmpty(complete.get(name)));
  complete.set(Object.fromEntries(missingFields));
  return complete;
}

/** Returns the route of the slot list for this search. */
export const getAvailabilitiesRoute = (search: Search): string =>
  createSearchRoute(search, getSearchWithPendingSelections(search)).replace(/^search/, "availabilities");

/** Saves the search in the URL, so that a reload, a link or the back button restore the selections. */
export const navigateToSearchQuery = (search: Search, trigger = false): void =>
  search.KIV.navigate(
    createSearchRoute(search, getSearchWithPendingSelections(search)),
    { replace: true, trigger },
    true,
  );

/** Saves the selections in the booking draft, which also stores whether the user or the app made them. */
export function saveSelectionsInDraft({ KIV, getState }: Search): void {
  const state = getState();
  updateBookingDraftCriteria(KIV, ...state.criteria.flatMap((criterion) => createDraftEvents(criterion, state)));
}

export const serializeSearchToJson = ({ searchObject }: Search): string => JSON.stringify(searchObject.toJSON());

/**
 * Updates the search from all selections, including cart and bundle, and saves it in the route. `shouldReload` opens
 * the page again from that route.
 */
export function updateSearchObjectFromCriteria(search: Search, shouldReload = false): void {
  const { KIV, searchObject } = search;
  const state = search.getState();
  const previousSearch = serializeSearchToJson(search);
  const carriedValues = FIELDS_WITHOUT_CRITERION.map((name) => [name, searchObject.get(name)]).filter(
    ([, value]) => !realEmpty(value),
  );
  const prefilters = { ...KIV.querystring, ...state.originalQuery.forceQuerystring };
  searchObject.resetAndLoad({ ...getSelectedSearchFields(state), ...Object.fromEntries(carriedValues) }, prefilters);
  saveSelectionsInDraft(search);
  navigateToSearchQuery(search, shouldReload);
  if (serializeSearchToJson(search) !== previousSearch)
    for (const listener of [...search.searchChangeListeners]) listener();
}
