import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/return-route.ts";
import type { CriterionFieldName, SearchObject } from "../../records/search-object.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { encodePlatformQuery, encodeQuery } from "../../utilities/query.ts";
import { getBookingDraft } from "../booking-draft.ts";
import { omitEmptyInsuranceUnlessDeclined } from "../search-insurance.ts";
import type { StoreThunk } from "./hooks.ts";
import {
  searchActions,
  setAllListPartViews,
  setNeighbourLocationsDialogShown,
  setViewWithoutRows,
  updateSponsoredDoctorsFilter,
} from "./list-reducers.ts";
import { buildSlotListRows } from "./rows.ts";
import { hasSlots, searchWeek, showSlotListRows } from "./search-slots.ts";
import { getSearchName, getShownSearch } from "./selectors.ts";
import {
  type AvailabilitiesState,
  DEFAULT_VIEW,
  type ListPartView,
  NEIGHBOUR_VIEW,
  type RequestedWeek,
  type ShownSearchView,
  SPONSORED_FILTER_DISABLED,
  SPONSORED_FILTER_ENABLED,
} from "./state.ts";
import { getNextWeek, getPreviousWeek, getWeekStartingAt } from "./weeks.ts";

/** Rebuilds the rows of the current view from the loaded responses. */
const rebuildRows =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const search = getShownSearch(getState());
    const week = buildSlotListRows(KIV, getState(), search.rawResponse);
    const { mergeStartDates } = searchActions[getSearchName(getState().currentAvailabilitiesView)];
    if (week.start_date) dispatch(mergeStartDates({ [search.pageCounter]: week.start_date }));
    dispatch(showSlotListRows(KIV, week));
  };

/** Shows the slots of another search, without a new request. */
export const setView =
  (KIV: Kiv, view: ShownSearchView): StoreThunk =>
  (dispatch) => {
    dispatch(setViewWithoutRows(view));
    // Shows all doctors, because the first slot of this search may be with a doctor who has no score.
    if (view !== DEFAULT_VIEW) dispatch(updateSponsoredDoctorsFilter({ enabled: SPONSORED_FILTER_DISABLED }));
    dispatch(rebuildRows(KIV));
  };

/**
 * Whether the current history entry shows the slots of the other insurance. These slots have their own entry, so that
 * the back button returns to the searched slots.
 */
export const isOtherInsuranceHistoryEntry = (): boolean => Boolean(window.history.state?.isCompared);

export const backToDefaultView =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    // Goes back to the previous history entry. `syncViewWithHistory` then shows the searched slots.
    if (isOtherInsuranceHistoryEntry()) window.history.back();
    else dispatch(setView(KIV, DEFAULT_VIEW));
  };

export const showNeighbourSolutions =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    dispatch(setNeighbourLocationsDialogShown(false));
    dispatch(setView(KIV, NEIGHBOUR_VIEW));
  };

/** Opens another week and clears the alert, because it was about the shown week. */
const openWeek =
  (KIV: Kiv, week: RequestedWeek): StoreThunk<Promise<void>> =>
  (dispatch) => {
    KIV.execute("KIV:clearAlert");
    return dispatch(searchWeek(KIV, week));
  };

export const nextWeek =
  (KIV: Kiv, pinnedRow?: RequestedWeek["pinnedRow"]): StoreThunk<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(openWeek(KIV, { ...getNextWeek(KIV, getShownSearch(getState())), pinnedRow }));

export const prevWeek =
  (KIV: Kiv, pinnedRow?: RequestedWeek["pinnedRow"]): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const week = getPreviousWeek(getShownSearch(getState()));
    if (week) await dispatch(openWeek(KIV, { ...week, pinnedRow }));
  };

export const goToDateResults =
  (KIV: Kiv, date: Date): StoreThunk<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(openWeek(KIV, getWeekStartingAt(KIV, getShownSearch(getState()), date)));

export const setListPartView =
  (part: string, partView: ListPartView): StoreThunk =>
  (dispatch, getState) =>
    void dispatch(setAllListPartViews({ ...getState().partViews, [part]: partView }));

/** Switches between sponsored doctors and all doctors. */
export const setToggle =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const isOn = getState().sponsoredResources.enabled === SPONSORED_FILTER_ENABLED;
    dispatch(updateSponsoredDoctorsFilter({ enabled: isOn ? SPONSORED_FILTER_DISABLED : SPONSORED_FILTER_ENABLED }));
    dispatch(rebuildRows(KIV));
  };

/**
 * Returns criteria that the user has left empty on purpose. Without them, the search page would prefill them again, for
 * example with the last insurance.
 */
const getDeclinedCriteria = (search: SearchObject): string[] =>
  ["insuranceid", "areaid", "resourceid"]
    .filter((name) => search.originalQuery[name] === "" && realEmpty(search.get(name as CriterionFieldName)))
    .map((name) => `${name}=`);

/**
 * Returns the search criteria for the URL. For several appointments it returns only what they have in common, because
 * the search page loads their services from the draft.
 */
function encodeSearchCriteria(KIV: Kiv): string {
  const search = KIV.AvailabilitiesApp.searchObject?.clone();
  if (search && !getBookingDraft(KIV, "appointmentCriteria")) {
    return [search.toQuerystringNotEmpty(), ...getDeclinedCriteria(search)].filter(Boolean).join("&");
  }
  search?.set({ all_activityids: [], all_typologyids: [], all_resourceids: [] });
  return search ? encodePlatformQuery(omitEmptyInsuranceUnlessDeclined(KIV, search.attributes)) : "";
}

/** Returns the route of the search page with the chosen criteria. */
export function getSearchRoute(KIV: Kiv): string | null {
  const criteria = encodeSearchCriteria(KIV);
  return criteria ? `query/${encodeQuery(criteria)}` : null;
}

/** Whether the back button returns from another view to the searched slots. False if the search has found none. */
export const shouldReturnToSearchedSlots = ({
  currentAvailabilitiesView,
  availabilities,
}: AvailabilitiesState): boolean => currentAvailabilitiesView !== DEFAULT_VIEW && hasSlots(availabilities.rawResponse);

/** Returns from another view to the searched slots, and from there to the search with its criteria. */
export const handleBackButton =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const state = getState();
    if (shouldReturnToSearchedSlots(state)) {
      dispatch(backToDefaultView(KIV));
      return;
    }
    // When rescheduling, returns to the page from which the user came. The search page would continue to move the
    // appointment.
    if (!empty(state.querystring.reservationid)) {
      if (!goBackToList(KIV)) KIV.goToLastPage(null, "reservations");
      return;
    }
    KIV.changePage("search", getSearchRoute(KIV));
  };
