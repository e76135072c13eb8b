import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/way-back.ts";
import type { Criterion, SearchObject } from "../../records/search-object.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { encodeFormData, encodeQuery } from "../../utilities/query.ts";
import { withoutOpenPayer } from "../payer.ts";
import { readVisit } from "../visit.ts";
import { changeSponsoredResources, searches, setCurrentView, setNeighbourDialog, setOpened } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { buildRows } from "./rows.ts";
import { drawWeek, hasTimes, showWeek } from "./searching.ts";
import { currentSearch, searchNameOf } from "./selectors.ts";
import {
  type AvailabilitiesState,
  type AvailabilitiesView,
  DEFAULT_VIEW,
  NEIGHBOUR_VIEW,
  type Opened,
  SPONSORED_DISABLED,
  SPONSORED_ENABLED,
  type WantedWeek,
} from "./state.ts";
import { nextWeekOf, previousWeekOf, weekOfDate } from "./weeks.ts";

/** Draws the current view from the answers that are there. */
const drawAgain =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const search = currentSearch(getState());
    const week = buildRows(KIV, getState(), search.rawResponse);
    const { mergeStartDates } = searches[searchNameOf(getState().currentAvailabilitiesView)];
    if (week.start_date) dispatch(mergeStartDates({ [search.pageCounter]: week.start_date }));
    dispatch(drawWeek(KIV, week));
  };

/** Shows another search's slots as they were left. */
export const setView =
  (KIV: Kiv, view: AvailabilitiesView): StoreAction =>
  (dispatch) => {
    dispatch(setCurrentView(view));
    // Its first free time was told of all doctors, and may be with one who is not featured.
    if (view !== DEFAULT_VIEW) dispatch(changeSponsoredResources({ enabled: SPONSORED_DISABLED }));
    dispatch(drawAgain(KIV));
  };

/** Another insurance's times are a step of their own in the browser's history, so that Back leads to the searched ones. */
export const isComparedStep = (): boolean => Boolean(window.history.state?.isCompared);

export const backToDefaultView =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    // The list follows the history.
    if (isComparedStep()) window.history.back();
    else dispatch(setView(KIV, DEFAULT_VIEW));
  };

export const showNeighbourSolutions =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    dispatch(setNeighbourDialog(false));
    dispatch(setView(KIV, NEIGHBOUR_VIEW));
  };

/** Leaves the shown week, and with it what was said of it, such as that no free time follows. */
const leaveFor =
  (KIV: Kiv, week: WantedWeek): StoreAction<Promise<void>> =>
  (dispatch) => {
    KIV.execute("KIV:clearAlert");
    return dispatch(showWeek(KIV, week));
  };

export const nextWeek =
  (KIV: Kiv, followed?: WantedWeek["followed"]): StoreAction<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(leaveFor(KIV, { ...nextWeekOf(KIV, currentSearch(getState())), followed }));

export const prevWeek =
  (KIV: Kiv, followed?: WantedWeek["followed"]): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const week = previousWeekOf(currentSearch(getState()));
    if (week) await dispatch(leaveFor(KIV, { ...week, followed }));
  };

export const goToDateResults =
  (KIV: Kiv, date: Date): StoreAction<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(leaveFor(KIV, weekOfDate(KIV, currentSearch(getState()), date)));

export const openInList =
  (part: string, opened: Opened): StoreAction =>
  (dispatch, getState) =>
    void dispatch(setOpened({ ...getState().opened, [part]: opened }));

/** Sponsored doctors only, or all. */
export const setToggle =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const isOn = getState().sponsoredResources.enabled === SPONSORED_ENABLED;
    dispatch(changeSponsoredResources({ enabled: isOn ? SPONSORED_DISABLED : SPONSORED_ENABLED }));
    dispatch(drawAgain(KIV));
  };

/** What the person wants none of: left out, the search would fill it in once more, such as the last insurance. */
const declined = (search: SearchObject): string[] =>
  ["insuranceid", "areaid", "resourceid"]
    .filter((name) => search.originalQuery[name] === "" && realEmpty(search.get(name as Criterion)))
    .map((name) => `${name}=`);

/**
 * The services of a booking of several appointments come back to the search page by themselves, under the address of what
 * they share.
 */
function searchCriteria(KIV: Kiv): string {
  const search = KIV.AvailabilitiesApp.searchObject?.clone();
  if (search && !readVisit(KIV, "several")) {
    return [search.toQuerystringNotEmpty(), ...declined(search)].filter(Boolean).join("&");
  }
  search?.set({ all_activityids: [], all_typologyids: [], all_resourceids: [] });
  return search ? encodeFormData(withoutOpenPayer(KIV, search.attributes)) : "";
}

/** The search page with what has been chosen there. */
export function searchRoute(KIV: Kiv): string | null {
  const criteria = searchCriteria(KIV);
  return criteria ? `query/${encodeQuery(criteria)}` : null;
}

/** From another view the way back leads to the searched slots, where there are any. */
export const leadsBackToOwnTimes = ({ currentAvailabilitiesView, availabilities }: AvailabilitiesState): boolean =>
  currentAvailabilitiesView !== DEFAULT_VIEW && hasTimes(availabilities.rawResponse);

/** From the searched slots it leads to the search with its criteria. */
export const handleBackButton =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const state = getState();
    if (leadsBackToOwnTimes(state)) {
      dispatch(backToDefaultView(KIV));
      return;
    }
    // A search of its own would go on moving the appointment.
    if (!empty(state.querystring.reservationid)) {
      if (!goBackToList(KIV)) KIV.goToLastPage(null, "reservations");
      return;
    }
    KIV.changePage("search", searchRoute(KIV));
  };
