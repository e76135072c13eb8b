import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { fetchIsHiddenArea } from "../deferred/catalogue-names.ts";
import { type Availability, getSlots, type SlotResponse } from "../slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { searchActions, updateSlotList } from "./list-reducers.ts";
import { areDoctorsHiddenBySearch, getSearchName, getShownSearch, getWeekRows } from "./selectors.ts";
import { setView } from "./views.ts";

/**
 * Hides the locations in the list if the service takes place by video or telephone. Call this if the list
 * was shown before `isHiddenArea` was known.
 */
export const hideLocationsOfRemoteService =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { currentAvailabilitiesView: view } = getState();
    const { rawResponse } = getShownSearch(getState());
    const activityid = rawResponse.flatMap(getSlots)[0]?.activityid;
    const isHiddenArea = await fetchIsHiddenArea(KIV, activityid);
    const state = getState();
    // The list calls this function again for other responses.
    if (getShownSearch(state).rawResponse !== rawResponse) return;
    const addField = (slot: Availability) => (slot.activityid === activityid ? { ...slot, isHiddenArea } : slot);
    const addFieldToSlots = (response: SlotResponse): SlotResponse => {
      const results = { ...response.return?.results, availabilities: getSlots(response).map(addField) };
      return { ...response, return: { ...response.return, results } };
    };
    dispatch(searchActions[getSearchName(view)].setResponses(rawResponse.map(addFieldToSlots)));
    if (empty(isHiddenArea) || state.isSearching) return;
    // Patients keep the rows for each doctor and location until the next search, because rows must not move while
    // somebody chooses a slot. Rows without doctors have to be replaced, because they would have no title.
    if (KIV.isAdminLoggedIn() || areDoctorsHiddenBySearch(KIV, state)) dispatch(setView(KIV, view));
    else dispatch(updateSlotList({ data: getWeekRows(state).map((row) => ({ ...row, isHiddenArea })) }));
  };
