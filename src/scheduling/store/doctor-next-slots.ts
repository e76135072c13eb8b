import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { StoreThunk } from "./hooks.ts";
import { searchActions, setViewWithoutRows, updateDoctorNextSlotsState } from "./list-reducers.ts";
import { searchWeek } from "./search-slots.ts";
import { createEmptySearch, isMultipleAppointmentsSearch, RESOURCE_NEXT_AVAILABILITIES_VIEW } from "./state.ts";

/** Delay before the searches for the doctors' next slots begin, so that the patient can read the list first. */
const NEXT_SLOTS_SEARCH_DELAY_MS = 500;

/** Searches in the background for the next slots of the service's other doctors. */
export const fetchDoctorNextSlotsAfterDelay =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { resourceNextAvailabilities, availabilities } = getState();
    const { requestedWeek: week } = availabilities;
    if (resourceNextAvailabilities.week === week) return;
    if (resourceNextAvailabilities.timer) clearTimeout(resourceNextAvailabilities.timer);
    const timer = setTimeout(() => {
      dispatch(updateDoctorNextSlotsState({ timer: null }));
      import("./fetch-doctor-next-slots.ts")
        .then(({ fetchDoctorNextSlots }) => dispatch(fetchDoctorNextSlots(KIV)))
        .catch(KIV.log);
    }, NEXT_SLOTS_SEARCH_DELAY_MS);
    dispatch(updateDoctorNextSlotsState({ previews: [], week, timer }));
  };

/** Call this when the user leaves the list, to avoid needless searches. */
export const cancelDoctorNextSlotsFetch =
  (_KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { timer } = getState().resourceNextAvailabilities;
    if (!timer) return;
    clearTimeout(timer);
    dispatch(updateDoctorNextSlotsState({ week: null, timer: null }));
  };

/** Shows the slots of one doctor, beginning with the first one. */
export const selectResourceNextAvailabilities =
  (KIV: Kiv, resourceid: Id, areaid?: Id): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { searchParams } = getState().availabilities;
    if (!searchParams || isMultipleAppointmentsSearch(searchParams)) return;
    const criteria = { ...searchParams, resourceid, ...(!empty(areaid) && { areaid }) };
    dispatch(searchActions.singleDoctor.change(createEmptySearch(criteria)));
    dispatch(setViewWithoutRows(RESOURCE_NEXT_AVAILABILITIES_VIEW));
    await dispatch(searchWeek(KIV, { page: 1 }));
  };
