import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { buildNeighbourSearchParams } from "../search-requests.ts";
import { getAreaSearchStates } from "../search-responses.ts";
import { getSlots, type SlotResponse } from "../slot.ts";
import { fetchSlotsOfWeek } from "./fetch-slots.ts";
import type { StoreThunk } from "./hooks.ts";
import { searchActions, setNeighbourLocationsDialogShown } from "./list-reducers.ts";
import { isRescheduling } from "./selectors.ts";
import {
  type AvailabilitiesState,
  createEmptySearch,
  DEFAULT_VIEW,
  isMultipleAppointmentsSearch,
  type RequestedWeek,
  type SearchResultSlice,
} from "./state.ts";

/** Stores slots at other locations or with other doctors, and asks the patient in a dialog whether to show them. */
export const offerSlotsAtNeighbourLocations =
  (responses: readonly SlotResponse[], searchParams: SearchResultSlice["searchParams"]): StoreThunk =>
  (dispatch) => {
    const result = {
      rawResponse: responses,
      multipleData: getAreaSearchStates(responses),
      searchedAt: Date.now(),
    };
    dispatch(searchActions.neighbour.change({ ...createEmptySearch(searchParams), ...result }));
    dispatch(setNeighbourLocationsDialogShown(true));
  };

/**
 * Whether other locations may be searched. False for several appointments, when rescheduling, and if the patient has
 * not chosen a location. A location in the link that opened the app does not count as chosen.
 */
function canSearchNeighbourLocations(KIV: Kiv, state: AvailabilitiesState): boolean {
  const areaOfPageUrl = KIV.AvailabilitiesApp.searchObject?.preFilters.areaid;
  return !state.isMultiple && !isRescheduling(state) && !empty(state.querystring.areaid) && empty(areaOfPageUrl);
}

/**
 * Searches other locations, and offers their slots in a dialog. Call this if there are no slots at the chosen
 * locations.
 */
export const searchNeighbourLocations =
  (KIV: Kiv, requestedWeek: RequestedWeek): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { searchParams } = getState().availabilities;
    if (!searchParams || isMultipleAppointmentsSearch(searchParams) || !canSearchNeighbourLocations(KIV, getState()))
      return;
    const neighbourCriteria = { ...buildNeighbourSearchParams(searchParams), areaid: "" };
    const responses = await fetchSlotsOfWeek(KIV, createEmptySearch(neighbourCriteria), { page: 1 });
    const { availabilities, currentAvailabilitiesView } = getState();
    const isOutdated = availabilities.requestedWeek !== requestedWeek || currentAvailabilitiesView !== DEFAULT_VIEW;
    if (!isOutdated && responses.some((response) => getSlots(response).length > 0)) {
      dispatch(offerSlotsAtNeighbourLocations(responses, neighbourCriteria));
    }
  };
