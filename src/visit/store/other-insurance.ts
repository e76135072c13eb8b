import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { questions } from "../answers.ts";
import { otherInsuranceIn } from "../comparison.ts";
import { firstSlot } from "../grouping/week-table.ts";
import { areaStatesOf, classifyAvailabilitiesFallback } from "../search-answers.ts";
import { searchAvailabilitiesByArea } from "../search-requests.ts";
import { slotsOf } from "../slot.ts";
import { searches, setComparisonBanner, setDeferredComparisonData } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { isRescheduling } from "./selectors.ts";
import { emptySearch, isMultipleRequest } from "./state.ts";

/**
 * Looks at what another insurance offers for the same search, once and behind the list: the patient reads and chooses
 * in the meantime, and hears of it only when there is something to compare.
 */
export const compareWithOther =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { searchParams, rawResponse } = state.availabilities;
    const other = otherInsuranceIn(rawResponse);
    const { insurance_comparison_insuranceid: insuranceid, insurance_comparison_insurance_title: title } = other;
    if (!searchParams || isMultipleRequest(searchParams) || isRescheduling(state) || empty(title)) return;
    if (wholeNumber(other.insurance_comparison_is_deferred) === 1) {
      // It has no free times, and only patients ask the clinic to arrange a visit.
      if (KIV.isAdminLoggedIn()) return;
      dispatch(setDeferredComparisonData({ ...other }));
      dispatch(setComparisonBanner(true));
      return;
    }
    if (empty(insuranceid) || state.comparedAvailabilities.searchParams) return;

    const criteria = { ...omitKeys(searchParams, questions.insurance), insuranceid, insurance_title: title };
    dispatch(searches.compared.change(emptySearch(criteria)));
    const answers = await searchAvailabilitiesByArea(KIV, criteria, {}, true);
    const { availabilities: own, comparedAvailabilities: compared } = getState();
    if (own.searchParams !== searchParams || compared.searchParams !== criteria) return;
    const first = firstSlot(answers.flatMap(slotsOf));
    // Nobody has agreed to other places.
    if (!first || classifyAvailabilitiesFallback(KIV, answers) === "ask") {
      // Without anything to compare, no booking comes from a comparison.
      dispatch(searches.compared.change(emptySearch()));
      return;
    }
    dispatch(
      searches.compared.change({
        rawResponse: answers,
        multipleData: areaStatesOf(answers),
        startDatePages: { 1: first.start_date },
        firstStartDate: first.start_date,
        searchedAt: Date.now(),
        emptyAvailabilities: rawResponse.every((answer) => slotsOf(answer).length === 0),
      }),
    );
    dispatch(setComparisonBanner(true));
  };

/** What was found holds for the person and the search that it was asked for. */
export const forgetComparison = (): StoreAction => (dispatch) => {
  dispatch(searches.compared.change(emptySearch()));
  dispatch(setComparisonBanner(false));
  dispatch(setDeferredComparisonData(null));
};
