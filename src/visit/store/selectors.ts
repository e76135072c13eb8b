import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { OperatorDay, WeekRow } from "../grouping/rows.ts";
import { isPayerNamed } from "../payer.ts";
import { isSearchFailure } from "../search-answers.ts";
import { type Availability, type SlotAnswer, type Solution, slotsOf, solutionsOf } from "../slot.ts";
import type { SearchName } from "./fields.ts";
import {
  type AvailabilitiesState,
  type AvailabilitiesView,
  COMPARED_VIEW,
  isMultipleRequest,
  NEIGHBOUR_VIEW,
  RESOURCE_NEXT_AVAILABILITIES_VIEW,
  type SearchResultSlice,
} from "./state.ts";

type State = AvailabilitiesState;

/** The patient may have left the page, or begun another search, while the platform was thinking. */
export const isPageOpen = (KIV: Kiv, state: State): boolean => KIV.AvailabilitiesApp.store?.getState() === state;

export function searchNameOf(view: AvailabilitiesView): SearchName {
  if (view === COMPARED_VIEW) return "compared";
  if (view === NEIGHBOUR_VIEW) return "neighbour";
  return view === RESOURCE_NEXT_AVAILABILITIES_VIEW ? "ofResource" : "main";
}

export const searchOf = (state: State, name: SearchName): SearchResultSlice =>
  ({
    main: state.availabilities,
    compared: state.comparedAvailabilities,
    neighbour: state.neighbourAvailabilities,
    ofResource: state.resourceNextAvailabilities.request,
  })[name];

/** The search whose slots the list shows. */
export const currentSearch = (state: State): SearchResultSlice =>
  searchOf(state, searchNameOf(state.currentAvailabilitiesView));

/** No place could be searched, so nobody knows whether there are free times. */
export function hasSearchFailed(state: State): boolean {
  const { rawResponse } = currentSearch(state);
  return rawResponse.length > 0 && rawResponse.every(isSearchFailure);
}

/** Whether somebody has named the insurance whose times the list shows. */
export function isPayerChosen(state: State): boolean {
  const { searchParams } = currentSearch(state);
  return isPayerNamed(isMultipleRequest(searchParams) ? searchParams.querystring : { ...searchParams });
}

export const currentPage = (state: State): number => currentSearch(state).pageCounter;

/** Whether the search was started to move the appointment that the patient came from. */
export function isRescheduling({ rescheduling, querystring }: Pick<State, "rescheduling" | "querystring">): boolean {
  const { resid } = rescheduling.prevReservation;
  const { reservationid } = querystring;
  return Boolean(resid) && Boolean(reservationid) && String(resid) === String(reservationid);
}

// The rows are of one kind, which follows from who looks at which search.
export const weekRows = (state: State) => state.slots.data as readonly WeekRow[];
export const operatorDays = (state: State) => state.slots.data as readonly OperatorDay[];
export const solutionRows = (state: State) => state.slots.data as readonly Solution[];

/** The answers in which a chosen slot is found: those of the view that it was chosen in come first. */
export function getSearchAnswers(state: State): readonly SlotAnswer[] {
  const main = state.availabilities.rawResponse;
  const { rawResponse } = currentSearch(state);
  return rawResponse === main ? main : [...rawResponse, ...main];
}

export const getAreaSearchResults = (state: State): SearchResultSlice["multipleData"] => ({
  ...state.availabilities.multipleData,
  ...currentSearch(state).multipleData,
});

/** The slot, or in a booking of several appointments the solution, with an id. */
export function chosenEntry(state: State, id: Id | null): Availability | Solution | undefined {
  const isChosen = (one: unknown) => String(one) === String(id);
  const answers = getSearchAnswers(state);
  return state.isMultiple
    ? answers.flatMap(solutionsOf).find(({ solutionid }) => isChosen(solutionid))
    : answers.flatMap(slotsOf).find((slot) => isChosen(slot.id));
}
