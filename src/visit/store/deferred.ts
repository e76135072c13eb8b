import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { requestFor } from "../deferred/request.ts";
import { startDeferredRequest } from "../deferred/starting.ts";
import type { SlotAnswer } from "../slot.ts";
import { setDeferredBanner } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { currentSearch } from "./selectors.ts";
import type { SearchCriteria } from "./state.ts";

/** Codes of services that the clinic arranges itself, by mail or on its own form. */
const BY_REQUEST = [2, 4, secondaryConstants.BOOKABILITY_FORM_REDIRECT];

interface RequestWay {
  kivBookability?: unknown;
  kivBookabilityOptions?: DeferredObject["kivBookabilityOptions"];
  from_fallback?: unknown;
  show_summary_page?: unknown;
}

/** How the clinic takes requests, by the first of the searched places that says so. */
const requestWay = (answers: readonly SlotAnswer[]): RequestWay | undefined =>
  answers
    .map(({ additional_data }): RequestWay => additional_data ?? {})
    .find(({ kivBookability }) => BY_REQUEST.includes(wholeNumber(kivBookability)));

export const isByRequest = (answers: readonly SlotAnswer[]): boolean => requestWay(answers) !== undefined;

/** What the clinic hears of a search that found nothing. */
export const buildFallbackDeferredObject = (
  KIV: Kiv,
  { querystring, ...way }: RequestWay & { querystring: SearchCriteria },
): DeferredObject =>
  requestFor(KIV, querystring, {
    ...way,
    originInsuranceTitle: querystring.origin_insurance_title,
    originInsuranceid: querystring.origin_insuranceid,
  });

/** Asks the clinic to contact the patient. */
export const sendDeferredRequest =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { rawResponse } = currentSearch(state);
    const { kivBookability, kivBookabilityOptions, from_fallback, show_summary_page } = requestWay(rawResponse) ?? {};
    const way = { kivBookability, kivBookabilityOptions, from_fallback };
    const deferredObject = buildFallbackDeferredObject(KIV, { ...way, querystring: state.querystring });
    // Once is enough: the clinic would call for each request.
    const autoRequestRoute = KIV.getCurrentRoute()?.replace(/^availabilities\b/, "search");
    if (await startDeferredRequest(KIV, { deferredObject, showSummary: show_summary_page, autoRequestRoute })) {
      dispatch(setDeferredBanner(false));
    }
  };

/** Asks the clinic for an appointment under the other insurance, which takes requests only. */
export const deferredComparisonButtonClicked =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (_dispatch, getState) => {
    const { querystring, deferredComparisonData: other, slots } = getState();
    const origin = querystring.insurance_title || slots.header.insurance_title;
    const deferredObject = buildFallbackDeferredObject(KIV, {
      querystring: {
        ...querystring,
        insuranceid: other?.insurance_comparison_insuranceid,
        insurance_title: other?.insurance_comparison_insurance_title,
        origin_insurance_title: origin,
        origin_insuranceid: querystring.insuranceid,
      },
    });
    await startDeferredRequest(KIV, { deferredObject, showSummary: 1 });
  };
