import { formatTodayInstanceDate } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { classifyAvailabilitiesFallback, getAreaSearchStates, isSearchFailure } from "../search-responses.ts";
import {
  type Availability,
  getAppointmentsKey,
  getInsuranceKey,
  getSlotsAndSolutions,
  getSlotsOfEntry,
  type Solution,
} from "../slot.ts";
import { clearInsuranceComparison } from "./compared-view.ts";
import { fetchSlotsOfWeek } from "./fetch-slots.ts";
import type { StoreThunk } from "./hooks.ts";
import { type SearchName, searchActions } from "./list-reducers.ts";
import { buildSlotListRows } from "./rows.ts";
import { searchWeek, showSlotListRows } from "./search-slots.ts";
import { getSearch, getSearchName, isStateOfCurrentStore } from "./selectors.ts";
import { isDateBefore } from "./weeks.ts";

/** Requests the same week again. If a location cannot be searched, its old slots stay, and the result is `false`. */
const refreshSearch =
  (KIV: Kiv, name: SearchName): StoreThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const search = getSearch(getState(), name);
    const { pageCounter: page, startDatePages, requestedWeek, rawResponse } = search;
    if (rawResponse.length === 0) return true;
    const today = formatTodayInstanceDate(KIV);
    const firstDay = startDatePages[page];
    const start_date = firstDay && isDateBefore(KIV, firstDay, today) ? today : firstDay;
    const route = KIV.getCurrentRoute();
    const newResponses = await fetchSlotsOfWeek(KIV, search, { page, start_date }, true);

    const state = getState();
    const { change, mergeAreaStates, mergeStartDates, setResponses } = searchActions[name];
    const isSameWeek =
      getSearch(state, name).requestedWeek === requestedWeek && getSearch(state, name).pageCounter === page;
    // If the user has opened another page or chosen a slot meanwhile, the old responses stay, because they contain that
    // slot.
    if (!isStateOfCurrentStore(KIV, state) || !isSameWeek || state.isSearching || KIV.getCurrentRoute() !== route)
      return true;
    if (newResponses.every(isSearchFailure)) return false;
    const findOldResponse = (key?: string) => rawResponse.find(({ requestId }) => requestId === key);
    const responses = newResponses.map(
      (response) => (isSearchFailure(response) && findOldResponse(response.requestId)) || response,
    );

    const isShown = getSearchName(state.currentAvailabilitiesView) === name;
    const needsConsent = name !== "neighbour" && classifyAvailabilitiesFallback(KIV, responses) === "ask";
    const week = buildSlotListRows(KIV, state, needsConsent ? [] : responses);
    if (!week.start_date) {
      // None of the old slots is available any more.
      if (isShown && state.slots.data.length > 0) await dispatch(searchWeek(KIV, { page: 1 }));
      else if (!isShown && name === "compared") dispatch(clearInsuranceComparison());
      return true;
    }
    dispatch(setResponses(responses));
    dispatch(mergeAreaStates(getAreaSearchStates(responses)));
    dispatch(mergeStartDates({ [page]: week.start_date }));
    if (page === 1) dispatch(change({ firstStartDate: week.start_date }));
    if (isShown) dispatch(showSlotListRows(KIV, week));
    if (newResponses.some(isSearchFailure)) return false;
    dispatch(change({ searchedAt: Date.now() }));
    return true;
  };

/**
 * Requests the shown week again in the background, also for the other insurance, to remove past and taken slots.
 * Returns false if a search fails. Its old slots then stay.
 */
export const refreshSlots =
  (KIV: Kiv): StoreThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    if (getState().isSearching) return true;
    const shownSearch = getSearchName(getState().currentAvailabilitiesView);
    let isRefreshed = true;
    for (const name of new Set<SearchName>([shownSearch, "main", "compared"])) {
      isRefreshed = (await dispatch(refreshSearch(KIV, name))) && isRefreshed;
    }
    return isRefreshed;
  };

/**
 * Refreshes the shown list, and returns the id with which it still contains this slot or solution. Returns undefined if
 * the slot is gone. Rejects if the slot's location cannot be searched.
 */
export const findIdInRefreshedList =
  (KIV: Kiv, chosenEntry: Availability | Solution): StoreThunk<Promise<Id | undefined>> =>
  async (dispatch, getState) => {
    const searchName = getSearchName(getState().currentAvailabilitiesView);
    await dispatch(refreshSearch(KIV, searchName));
    const { rawResponse } = getSearch(getState(), searchName);
    const chosenKey = getAppointmentsKey(getSlotsOfEntry(chosenEntry));
    const sameEntries = getSlotsAndSolutions(rawResponse).filter(
      (entry) => getAppointmentsKey(getSlotsOfEntry(entry)) === chosenKey,
    );
    // If the list still contains the old record, the location has not sent a new one.
    if (sameEntries.includes(chosenEntry)) throw new Error("The slot could not be refreshed");
    const currentEntry =
      sameEntries.find((entry) => getInsuranceKey(entry) === getInsuranceKey(chosenEntry)) ?? sameEntries[0];
    return currentEntry && ("solutionid" in currentEntry ? currentEntry.solutionid : currentEntry.id);
  };
