import { appConstants } from "../../core/app-constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { buildDeferredRequest } from "../deferred/build-request.ts";
import { startDeferredRequest } from "../deferred/start-request.ts";
import type { SlotResponse } from "../slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { setDeferredRequestBannerShown } from "./list-reducers.ts";
import { getShownSearch } from "./selectors.ts";
import type { SearchCriteria } from "./state.ts";

/**
 * The `kivBookability` of services for which the clinic arranges appointments itself, by email or with its own form.
 */
const DEFERRED_REQUEST_BOOKABILITIES = [2, 4, appConstants.BOOKABILITY_FORM_REDIRECT];

interface DeferredRequestSettings {
  kivBookability?: unknown;
  kivBookabilityOptions?: DeferredRequest["kivBookabilityOptions"];
  from_fallback?: unknown;
  show_summary_page?: unknown;
}

/** Returns the request settings of the first searched location that accepts requests. */
const findDeferredRequestSettings = (responses: readonly SlotResponse[]): DeferredRequestSettings | undefined =>
  responses
    .map(({ additional_data }): DeferredRequestSettings => additional_data ?? {})
    .find(({ kivBookability }) => DEFERRED_REQUEST_BOOKABILITIES.includes(toInteger(kivBookability)));

export const canRequestAppointment = (responses: readonly SlotResponse[]): boolean =>
  findDeferredRequestSettings(responses) !== undefined;

/**
 * Builds a deferred request from the criteria of the list of slots. Used if the search has found no slots, or if the
 * clinic only accepts requests for the other insurance.
 */
export const buildFallbackDeferredObject = (
  KIV: Kiv,
  { querystring, ...settings }: DeferredRequestSettings & { querystring: SearchCriteria },
): DeferredRequest =>
  buildDeferredRequest(KIV, querystring, {
    ...settings,
    originInsuranceTitle: querystring.origin_insurance_title,
    originInsuranceid: querystring.origin_insuranceid,
  });

/** Asks the clinic to contact the patient. */
export const sendDeferredRequest =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { rawResponse } = getShownSearch(state);
    const { kivBookability, kivBookabilityOptions, from_fallback, show_summary_page } =
      findDeferredRequestSettings(rawResponse) ?? {};
    const settings = { kivBookability, kivBookabilityOptions, from_fallback };
    const deferredObject = buildFallbackDeferredObject(KIV, { ...settings, querystring: state.querystring });
    // If the user has to sign in, the search page sends the request afterwards. The banner disappears after a request
    // was sent, because the clinic would call for each request.
    const autoRequestRoute = KIV.getCurrentRoute()?.replace(/^availabilities\b/, "search");
    if (await startDeferredRequest(KIV, { deferredObject, showSummary: show_summary_page, autoRequestRoute })) {
      dispatch(setDeferredRequestBannerShown(false));
    }
  };

/** Asks the clinic for an appointment with the other insurance, which only accepts requests. */
export const deferredComparisonButtonClicked =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const { querystring, deferredComparisonData: otherInsurance, slots } = getState();
    const origin = querystring.insurance_title || slots.header.insurance_title;
    const deferredObject = buildFallbackDeferredObject(KIV, {
      querystring: {
        ...querystring,
        insuranceid: otherInsurance?.insurance_comparison_insuranceid,
        insurance_title: otherInsurance?.insurance_comparison_insurance_title,
        origin_insurance_title: origin,
        origin_insuranceid: querystring.insuranceid,
      },
    });
    await startDeferredRequest(KIV, { deferredObject, showSummary: 1 });
  };
