import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { areaStatesOf } from "../search-answers.ts";
import { buildNeighbourSearchParams, searchAvailabilitiesByArea } from "../search-requests.ts";
import { type SlotAnswer, slotsOf } from "../slot.ts";
import { searches, setNeighbourDialog } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { isRescheduling } from "./selectors.ts";
import {
  type AvailabilitiesState,
  DEFAULT_VIEW,
  emptySearch,
  isMultipleRequest,
  type SearchResultSlice,
  type WantedWeek,
} from "./state.ts";

/** Holds slots of other places back until the patient wants to see them. */
export const keepForLater =
  (answers: readonly SlotAnswer[], searchParams: SearchResultSlice["searchParams"]): StoreAction =>
  (dispatch) => {
    const found = { rawResponse: answers, multipleData: areaStatesOf(answers), searchedAt: Date.now() };
    dispatch(searches.neighbour.change({ ...emptySearch(searchParams), ...found }));
    dispatch(setNeighbourDialog(true));
  };

/** Only for a place that the patient has chosen: one that the hosting page prescribes is not to be left. */
function mayLookElsewhere(KIV: Kiv, state: AvailabilitiesState): boolean {
  const prescribed = KIV.AvailabilitiesApp.searchObject?.preFilters.areaid;
  return !state.isMultiple && !isRescheduling(state) && !empty(state.querystring.areaid) && empty(prescribed);
}

/** Looks at other places when the chosen ones have nothing free. */
export const proposeNeighbours =
  (KIV: Kiv, wanted: WantedWeek): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { searchParams } = getState().availabilities;
    if (!searchParams || isMultipleRequest(searchParams) || !mayLookElsewhere(KIV, getState())) return;
    const elsewhere = { ...buildNeighbourSearchParams(searchParams), areaid: "" };
    const answers = await searchAvailabilitiesByArea(KIV, elsewhere, {}, true);
    const { availabilities, currentAvailabilitiesView } = getState();
    const isOvertaken = availabilities.wanted !== wanted || currentAvailabilitiesView !== DEFAULT_VIEW;
    if (!isOvertaken && answers.some((answer) => slotsOf(answer).length > 0)) {
      dispatch(keepForLater(answers, elsewhere));
    }
  };
