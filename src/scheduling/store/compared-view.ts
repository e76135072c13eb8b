import type { Kiv } from "../../core/kiv.ts";
import { setOwnerOrReplaceHistoryEntry } from "../../core/navigation/page-url.ts";
import { toInteger } from "../../utilities/numbers.ts";
import type { StoreThunk } from "./hooks.ts";
import { searchActions, setInsuranceComparisonBannerShown, setRequestOnlyInsurance } from "./list-reducers.ts";
import { COMPARED_SIDE_BY_SIDE_VIEW, COMPARED_VIEW, createEmptySearch, DEFAULT_VIEW } from "./state.ts";
import { isOtherInsuranceHistoryEntry, setView } from "./views.ts";

/**
 * Shows the slots with the other insurance. If the clinic's setting says so, they appear in a column beside the slots
 * with the searched insurance.
 */
export const setComparedView =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    const hasColumns = toInteger(KIV.config.getInstanceConfig("kivInsuranceComparisonMode")) === 1;
    if (!isOtherInsuranceHistoryEntry()) {
      window.history.pushState({ isCompared: true }, "");
      setOwnerOrReplaceHistoryEntry(KIV);
    }
    dispatch(setView(KIV, hasColumns ? COMPARED_SIDE_BY_SIDE_VIEW : COMPARED_VIEW));
  };

/** Shows the slots that belong to the current history entry. */
export const syncViewWithHistory =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { currentAvailabilitiesView: view, comparedAvailabilities } = getState();
    const isComparisonShown = view === COMPARED_VIEW || view === COMPARED_SIDE_BY_SIDE_VIEW;
    // After a reload there is no comparison yet.
    const isComparisonExpected = isOtherInsuranceHistoryEntry() && comparedAvailabilities.rawResponse.length > 0;
    if (isComparisonExpected !== isComparisonShown)
      dispatch(isComparisonExpected ? setComparedView(KIV) : setView(KIV, DEFAULT_VIEW));
  };

/** Deletes the comparison with the other insurance. Call this when the patient or the search changes. */
export const clearInsuranceComparison = (): StoreThunk => (dispatch) => {
  dispatch(searchActions.compared.change(createEmptySearch()));
  dispatch(setInsuranceComparisonBannerShown(false));
  dispatch(setRequestOnlyInsurance(null));
};
