import { formatTodayInstanceDate } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { areaStatesOf, classifyAvailabilitiesFallback, isSearchFailure } from "../search-answers.ts";
import { type SearchName, searches } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { forgetComparison } from "./other-insurance.ts";
import { buildRows } from "./rows.ts";
import { drawWeek, request, showWeek } from "./searching.ts";
import { isPageOpen, searchNameOf, searchOf } from "./selectors.ts";
import { isBefore } from "./weeks.ts";

/** Asks for the same week again. Where nobody can tell, what is known stands as it was, and the answer is `false`. */
const refresh =
  (KIV: Kiv, name: SearchName): StoreAction<Promise<boolean>> =>
  async (dispatch, getState) => {
    const search = searchOf(getState(), name);
    const { pageCounter: page, startDatePages, wanted, rawResponse } = search;
    if (rawResponse.length === 0) return true;
    const today = formatTodayInstanceDate(KIV);
    const first = startDatePages[page];
    const start_date = first && isBefore(KIV, first, today) ? today : first;
    const route = KIV.getCurrentRoute();
    const answers = await request(KIV, search, { page, start_date }, true);

    const state = getState();
    const { change, mergeAreaStates, mergeStartDates, setAnswers } = searches[name];
    const isAsItWas = searchOf(state, name).wanted === wanted && searchOf(state, name).pageCounter === page;
    // Whoever has chosen a time meanwhile needs the answers in which it was found.
    if (!isPageOpen(KIV, state) || !isAsItWas || state.isSearching || KIV.getCurrentRoute() !== route) return true;
    if (answers.some(isSearchFailure)) return false;

    const isShown = searchNameOf(state.currentAvailabilitiesView) === name;
    const isHeldBack = name !== "neighbour" && classifyAvailabilitiesFallback(KIV, answers) === "ask";
    const week = buildRows(KIV, state, isHeldBack ? [] : answers);
    if (!week.start_date) {
      // Nothing of what stands there is free any more.
      if (isShown && state.slots.data.length > 0) await dispatch(showWeek(KIV, { page: 1 }));
      else if (!isShown && name === "compared") dispatch(forgetComparison());
      return true;
    }
    dispatch(setAnswers(answers));
    dispatch(mergeAreaStates(areaStatesOf(answers)));
    dispatch(mergeStartDates({ [page]: week.start_date }));
    dispatch(change({ searchedAt: Date.now(), ...(page === 1 && { firstStartDate: week.start_date }) }));
    if (isShown) dispatch(drawWeek(KIV, week));
    return true;
  };

/** Behind the list: times that are over or were taken meanwhile go, in the other insurance's list too. */
export const refreshTimes =
  (KIV: Kiv): StoreAction<Promise<boolean>> =>
  async (dispatch, getState) => {
    if (getState().isSearching) return true;
    const shown = searchNameOf(getState().currentAvailabilitiesView);
    let hasWorked = true;
    for (const name of new Set<SearchName>([shown, "main", "compared"])) {
      hasWorked = (await dispatch(refresh(KIV, name))) && hasWorked;
    }
    return hasWorked;
  };
