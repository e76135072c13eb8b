import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import type { SearchFields } from "../../../records/search-object.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { LATEST_REQUEST, leaveLatestRequest } from "../../../visit/deferred/latest-request.ts";
import { requestFor } from "../../../visit/deferred/request.ts";
import {
  alertOf,
  goOnAfterRequest,
  isSent,
  sendRequest,
  submitDeferredRequest,
  tellOutcome,
} from "../../../visit/deferred/sending.ts";
import { noteAsked } from "../../../visit/deferred/waiting.ts";
import { changeVisit } from "../../../visit/visit.ts";
import type { Item } from "../engine/base.ts";
import type { EntityBase } from "../engine/entity-base.ts";
import { insuranceRequest } from "./activity-notice.ts";

/** Everything that the clinic needs to know of a request for the chosen service. */
function requestOf(KIV: Kiv, activity: Item): DeferredObject {
  const insurance = insuranceRequest(KIV);
  const field = (name: string) => activity.get(name) as string | null | undefined;
  const form = insurance ? insurance.app_request_url : field("app_request_url");
  // The insurance takes requests for every service that has been put together.
  const others = (KIV.searchObjects?.toJSON() ?? []).map((search: Partial<SearchFields>) => ({
    activityid: search.activityid,
    activityTitle: String(search.activityTitle),
    typologyTitle: String(search.typologyTitle),
  }));
  const areas = KIV.widgets[KIV.constants.WIDGET_AREA] as EntityBase | undefined;
  return requestFor(KIV, KIV.searchObject?.attributes ?? {}, {
    app_request_url: form,
    app_request_email: insurance ? insurance.app_request_email : field("app_request_email"),
    res_custom_policy: activity.get("res_custom_policy"),
    activityTags: activity.get("tags"),
    areaAddress: String(areas?.collection.selected?.get("address") ?? ""),
    ...(empty(activity.get("isHiddenPriceByInsurance")) && { price: activity.get("price") }),
    ...(insurance && others.length > 0 && { others }),
    ...(!empty(form) && {
      kivBookability: secondaryConstants.BOOKABILITY_FORM_REDIRECT,
      kivBookabilityOptions: { deferredTarget: form },
    }),
  });
}

/** The search stays unless the clinic has the request: it may have to be sent again. */
async function askForCall(KIV: Kiv, request: DeferredObject): Promise<void> {
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome) && KIV.isKioskKiv()) {
    goOnAfterRequest(KIV, alertOf(outcome), outcome.sender);
    return;
  }
  const isRead = isSent(outcome) && outcome.sender?.isHere();
  if (isRead) KIV.trigger("search:change");
  tellOutcome(KIV, outcome, isRead ? { matter: LATEST_REQUEST } : {});
}

/** What the contact-me button does. Whoever is not signed in does so first, and then finds the request under way. */
export function contactMe(KIV: Kiv, activity: Item): void {
  const request = requestOf(KIV, activity);
  const { entity } = KIV.SearchApp;
  const signInFirst = (route: string | undefined) =>
    KIV.changePage("login", null, { anchor: { page: "search", route } });
  const hasForm = !empty(request.app_request_url);
  leaveLatestRequest(KIV);

  const insurance = insuranceRequest(KIV);
  const hasSummary = insurance
    ? wholeNumber(insurance.show_summary_page) !== 0
    : !empty(activity.get("show_summary_page"));
  if (hasSummary) {
    changeVisit(KIV, { request });
    const summary = `${entity}/thanks`;
    if (KIV.isLoggedIn()) KIV.changePage("search", summary);
    else signInFirst(summary);
  } else if (KIV.isLoggedIn()) {
    if (hasForm) void submitDeferredRequest(KIV, request);
    else void askForCall(KIV, request);
  } else if (hasForm) {
    signInFirst(KIV.getCurrentRoute());
  } else {
    changeVisit(KIV, { request });
    noteAsked(KIV);
    signInFirst(`${entity}/thanks/auto`);
  }
}
