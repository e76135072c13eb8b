import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import { t } from "../../phrases/translator.ts";
import { wholeNumber } from "../../records/reservation-fields.ts";
import { createDeferredForm, type DeferredObject, makeDeferredRequest } from "../../services/deferred.ts";
import { handleFormRedirection } from "../../services/form-posting.ts";
import { empty } from "../../utilities/emptiness.ts";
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
}

const requestWay = ([answer]: readonly SlotAnswer[]): RequestWay => answer?.additional_data ?? {};

export const isByRequest = (answers: readonly SlotAnswer[]): boolean =>
  BY_REQUEST.includes(wholeNumber(requestWay(answers).kivBookability));

const orNothing = (value: unknown) => (empty(value) ? undefined : value);

/** What the clinic hears of a search that found nothing. */
export function buildFallbackDeferredObject({
  querystring,
  ...way
}: RequestWay & { querystring: SearchCriteria }): DeferredObject {
  const { areaid, resourceid, resourceName, activityid, insuranceid } = querystring;
  const text = (name: string) => querystring[name] as string | undefined;
  const isOneArea = Array.isArray(areaid) && areaid.length === 1;
  return {
    ...way,
    activityid: activityid as Id,
    activityTitle: text("activityTitle"),
    areaid: isOneArea ? areaid[0] : undefined,
    areaTitle: text("areaTitle"),
    insuranceid: insuranceid as Id,
    insuranceTitle: text("insurance_title"),
    originInsuranceTitle: text("origin_insurance_title"),
    typologyTitle: text("typologyTitle"),
    resourceid: orNothing(resourceid) as Id | undefined,
    resourceName: orNothing(resourceName) as string | undefined,
  };
}

/** Asks the clinic to contact the patient, who signs in first. */
export const sendDeferredRequest =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const state = getState();
    const { kivBookability, kivBookabilityOptions, from_fallback } = requestWay(currentSearch(state).rawResponse);
    const way = { kivBookability, kivBookabilityOptions, from_fallback };
    const request = buildFallbackDeferredObject({ ...way, querystring: state.querystring });
    const hasForm = wholeNumber(kivBookability) === secondaryConstants.BOOKABILITY_FORM_REDIRECT;

    if (!KIV.isLoggedIn() && hasForm) {
      KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    } else if (!KIV.isLoggedIn()) {
      KIV.localStorage.set("deferredObject", request);
      KIV.changePage("login", null, {
        anchor: { page: "search", route: `${KIV.config.getDefaultSearchEntity()}/thanks/auto` },
      });
    } else if (hasForm) {
      // First, since the form may take the whole page away.
      makeDeferredRequest(KIV, null, false, null, null, request);
      handleFormRedirection(KIV, createDeferredForm(KIV, request));
    } else {
      const report = (answer?: ResponseEnvelope) => {
        const isSent = !answer || answer.result === "OK";
        // Once is enough: the clinic would call for each request.
        if (isSent) dispatch(setDeferredBanner(false));
        KIV.execute(
          "KIV:alert",
          isSent ? { type: "success", msg: t("Deferred Email Success") } : { type: "danger", msg: answer.msg },
        );
      };
      makeDeferredRequest(KIV, null, true, report, null, request);
    }
  };
