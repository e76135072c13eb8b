import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { CRITERIA_GROUPS } from "../criteria.ts";
import { fetchInsuranceIdByTitle } from "../deferred/catalogue-names.ts";
import { findEarliestSlot } from "../grouping/week-table.ts";
import { getSuggestedInsurance } from "../insurance-comparison.ts";
import { searchAvailabilitiesByArea } from "../search-requests.ts";
import { classifyAvailabilitiesFallback, getAreaSearchStates } from "../search-responses.ts";
import { getSlots } from "../slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { searchActions, setInsuranceComparisonBannerShown, setRequestOnlyInsurance } from "./list-reducers.ts";
import { isRescheduling } from "./selectors.ts";
import { createEmptySearch, isMultipleAppointmentsSearch } from "./state.ts";

/**
 * Searches in the background with another insurance that the platform suggests, and offers the comparison if there are
 * slots. If the clinic only accepts requests for this insurance, offers a request without searching.
 */
export const searchWithOtherInsurance =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { searchParams, rawResponse } = state.availabilities;
    const suggestedInsurance = getSuggestedInsurance(rawResponse);
    const { insurance_comparison_insurance_title: title } = suggestedInsurance;
    if (!searchParams || isMultipleAppointmentsSearch(searchParams) || isRescheduling(state) || empty(title)) return;
    const insuranceid =
      suggestedInsurance.insurance_comparison_insuranceid ?? (await fetchInsuranceIdByTitle(KIV, title));
    if (getState().availabilities.searchParams !== searchParams) return;
    const otherInsurance = { ...suggestedInsurance, insurance_comparison_insuranceid: insuranceid };
    if (toInteger(otherInsurance.insurance_comparison_is_deferred) === 1) {
      // Staff do not see the offer to send a request.
      if (KIV.isAdminLoggedIn()) return;
      dispatch(setRequestOnlyInsurance(otherInsurance));
      dispatch(setInsuranceComparisonBannerShown(true));
      return;
    }
    if (empty(insuranceid) || getState().comparedAvailabilities.searchParams) return;

    const criteria = { ...omitKeys(searchParams, CRITERIA_GROUPS.insurance), insuranceid, insurance_title: title };
    dispatch(searchActions.compared.change(createEmptySearch(criteria)));
    const responses = await searchAvailabilitiesByArea(KIV, criteria, {}, true);
    const { availabilities: ownSearch, comparedAvailabilities: comparedSearch } = getState();
    if (ownSearch.searchParams !== searchParams || comparedSearch.searchParams !== criteria) return;
    const firstComparedSlot = findEarliestSlot(responses.flatMap(getSlots));
    // Does not offer the comparison if its slots are at other locations or with other doctors, because the patient has
    // not agreed to them.
    if (!firstComparedSlot || classifyAvailabilitiesFallback(KIV, responses) === "ask") {
      // Deletes the search with the other insurance, because otherwise a later booking would count as the result of a
      // comparison.
      dispatch(searchActions.compared.change(createEmptySearch()));
      return;
    }
    dispatch(
      searchActions.compared.change({
        rawResponse: responses,
        multipleData: getAreaSearchStates(responses),
        startDatePages: { 1: firstComparedSlot.start_date },
        firstStartDate: firstComparedSlot.start_date,
        searchedAt: Date.now(),
        emptyAvailabilities: rawResponse.every((response) => getSlots(response).length === 0),
      }),
    );
    dispatch(setInsuranceComparisonBannerShown(true));
  };
