import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { changeNextAvailabilities, searches, setCurrentView } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { showWeek } from "./searching.ts";
import { emptySearch, isMultipleRequest, RESOURCE_NEXT_AVAILABILITIES_VIEW } from "./state.ts";

/** The patient has first to read what is there. */
const PAUSE = 500;

/** Looks, once the patient has the list, when the service's other doctors are free. */
export const previewOtherDoctors =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { resourceNextAvailabilities, availabilities } = getState();
    const { wanted: week } = availabilities;
    if (resourceNextAvailabilities.week === week) return;
    if (resourceNextAvailabilities.timer) clearTimeout(resourceNextAvailabilities.timer);
    const timer = setTimeout(() => {
      dispatch(changeNextAvailabilities({ timer: null }));
      import("./other-doctors.ts").then(({ loadPreviews }) => dispatch(loadPreviews(KIV))).catch(KIV.log);
    }, PAUSE);
    dispatch(changeNextAvailabilities({ previews: [], week, timer }));
  };

/** Whoever has left the list costs the platform no more searches. */
export const stopLookingForOthers =
  (_KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { timer } = getState().resourceNextAvailabilities;
    if (!timer) return;
    clearTimeout(timer);
    dispatch(changeNextAvailabilities({ week: null, timer: null }));
  };

/** Shows the free times of one doctor, from the first one on. */
export const selectResourceNextAvailabilities =
  (KIV: Kiv, resourceid: Id, areaid?: Id): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { searchParams } = getState().availabilities;
    if (!searchParams || isMultipleRequest(searchParams)) return;
    const criteria = { ...searchParams, resourceid, ...(!empty(areaid) && { areaid }) };
    dispatch(searches.ofResource.change(emptySearch(criteria)));
    dispatch(setCurrentView(RESOURCE_NEXT_AVAILABILITIES_VIEW));
    await dispatch(showWeek(KIV, { page: 1 }));
  };
