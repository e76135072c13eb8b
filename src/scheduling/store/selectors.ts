import { usesNewerPage } from "../../core/config/newer-pages.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { empty } from "../../utilities/emptiness.ts";
import { CRITERIA_GROUPS } from "../criteria.ts";
import type { StaffListDay, WeekRow } from "../grouping/row-types.ts";
import { hasInsuranceCriterion } from "../search-insurance.ts";
import { isSearchFailure } from "../search-responses.ts";
import { type Availability, getSlots, getSolutions, type SlotResponse, type Solution } from "../slot.ts";
import type { SearchName } from "./list-reducers.ts";
import {
  type AvailabilitiesState,
  COMPARED_VIEW,
  isMultipleAppointmentsSearch,
  NEIGHBOUR_VIEW,
  RESOURCE_NEXT_AVAILABILITIES_VIEW,
  type SearchResultSlice,
  type ShownSearchView,
} from "./state.ts";

type State = AvailabilitiesState;

/**
 * False after the user has left the page or started another search, which creates a new store. `state` must be the
 * latest state, because every change creates a new one.
 */
export const isStateOfCurrentStore = (KIV: Kiv, state: State): boolean =>
  KIV.AvailabilitiesApp.store?.getState() === state;

export function getSearchName(view: ShownSearchView): SearchName {
  if (view === COMPARED_VIEW) return "compared";
  if (view === NEIGHBOUR_VIEW) return "neighbour";
  return view === RESOURCE_NEXT_AVAILABILITIES_VIEW ? "singleDoctor" : "main";
}

export const getSearch = (state: State, name: SearchName): SearchResultSlice =>
  ({
    main: state.availabilities,
    compared: state.comparedAvailabilities,
    neighbour: state.neighbourAvailabilities,
    singleDoctor: state.resourceNextAvailabilities.request,
  })[name];

/** Returns the search whose slots the list shows. */
export const getShownSearch = (state: State): SearchResultSlice =>
  getSearch(state, getSearchName(state.currentAvailabilitiesView));

/** Whether the search failed at every location, so that it is unknown whether there are slots. */
export function hasSearchFailed(state: State): boolean {
  const { rawResponse } = getShownSearch(state);
  return rawResponse.length > 0 && rawResponse.every(isSearchFailure);
}

/**
 * Whether the search for the shown slots contains an insurance, which the user has chosen or the app has prefilled.
 * Otherwise the platform assumes one.
 */
export function isSearchWithInsurance(state: State): boolean {
  const { searchParams } = getShownSearch(state);
  return hasInsuranceCriterion(
    isMultipleAppointmentsSearch(searchParams) ? searchParams.querystring : { ...searchParams },
  );
}

export const getShownPageNumber = (state: State): number => getShownSearch(state).pageCounter;

/** Whether this search is for moving an appointment to another slot. */
export function isRescheduling({ rescheduling, querystring }: Pick<State, "rescheduling" | "querystring">): boolean {
  const { resid } = rescheduling.prevReservation;
  const { reservationid } = querystring;
  return Boolean(resid) && Boolean(reservationid) && String(resid) === String(reservationid);
}

/**
 * Whether the newer search page has hidden the doctors, because the user has chosen several locations, but no doctor.
 * The list then has one row for each location.
 */
export const areDoctorsHiddenBySearch = (KIV: Kiv, { isMultipleArea, querystring }: State): boolean =>
  isMultipleArea && usesNewerPage(KIV, "search") && CRITERIA_GROUPS.doctor.every((name) => empty(querystring[name]));

// These functions only change the type. The list contains weeks for patients, days for staff, or solutions if several
// appointments are booked together.
export const getWeekRows = (state: State) => state.slots.data as readonly WeekRow[];
export const getStaffListDays = (state: State) => state.slots.data as readonly StaffListDay[];
export const getSolutionRows = (state: State) => state.slots.data as readonly Solution[];

/** Returns the responses of the current view, followed by those of the original search. */
export function getSearchAnswers(state: State): readonly SlotResponse[] {
  const main = state.availabilities.rawResponse;
  const { rawResponse } = getShownSearch(state);
  return rawResponse === main ? main : [...rawResponse, ...main];
}

export const getAreaSearchResults = (state: State): SearchResultSlice["multipleData"] => ({
  ...state.availabilities.multipleData,
  ...getShownSearch(state).multipleData,
});

/** Returns the slot with this id, or the solution if several appointments are booked together. */
export function findSlotOrSolution(state: State, id: Id | null): Availability | Solution | undefined {
  const hasSearchedId = (entryId: unknown) => String(entryId) === String(id);
  const responses = getSearchAnswers(state);
  return state.isMultiple
    ? responses.flatMap(getSolutions).find(({ solutionid }) => hasSearchedId(solutionid))
    : responses.flatMap(getSlots).find((slot) => hasSearchedId(slot.id));
}
