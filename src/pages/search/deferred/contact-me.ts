import type { Kiv } from "../../../core/kiv.ts";
import type { SearchFields } from "../../../records/search-object.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { empty } from "../../../utilities/emptiness.ts";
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
function requestFor(KIV: Kiv, activity: Item): DeferredObject {
  const { searchObject } = KIV;
  const insurance = insuranceRequest(KIV);
  const way = insurance ?? {
    app_request_url: activity.get("app_request_url") as string | null | undefined,
    app_request_email: activity.get("app_request_email"),
  };
  // The insurance takes requests for every service that has been put together.
  const others = (KIV.searchObjects?.toJSON() ?? []).map((search: Partial<SearchFields>) => ({
    activityid: search.activityid,
    activityTitle: String(search.activityTitle),
    typologyTitle: String(search.typologyTitle),
  }));
  const hasArea = !empty(searchObject?.get("areaid"));
  const areas = KIV.widgets[KIV.constants.WIDGET_AREA] as EntityBase | undefined;
  return {
    app_request_url: way.app_request_url,
    app_request_email: way.app_request_email,
    res_custom_policy: activity.get("res_custom_policy"),
    activityid: searchObject?.get("activityid"),
    insuranceid: searchObject?.get("insuranceid"),
    activityTitle: String(searchObject?.get("activityTitle") ?? ""),
    typologyTitle: String(searchObject?.get("typologyTitle") ?? ""),
    activityTags: activity.get("tags"),
    areaTitle: hasArea ? String(searchObject?.get("areaTitle") ?? "") : "",
    areaAddress: hasArea ? String(areas?.collection.selected?.get("address") ?? "") : "",
    ...(empty(activity.get("isHiddenPriceByInsurance")) && { price: activity.get("price") }),
    ...(insurance && others.length > 0 && { others }),
    ...(!empty(way.app_request_url) && { kivBookabilityOptions: { deferredTarget: way.app_request_url } }),
  };
}

/** The search stays unless the clinic has the request: it may have to be sent again. */
async function askForCall(KIV: Kiv, request: DeferredObject): Promise<void> {
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome) && KIV.isKioskKiv()) {
    goOnAfterRequest(KIV, alertOf(outcome), outcome.sender);
    return;
  }
  if (isSent(outcome) && outcome.sender?.isHere()) KIV.trigger("search:change");
  tellOutcome(KIV, outcome);
}

/** What the contact-me button does. Whoever is not signed in does so first, and then finds the request under way. */
export function contactMe(KIV: Kiv, activity: Item): void {
  const request = requestFor(KIV, activity);
  const { entity } = KIV.SearchApp;
  const signInFirst = (route: string | undefined) =>
    KIV.changePage("login", null, { anchor: { page: "search", route } });
  const hasForm = !empty(request.app_request_url);

  if (!empty(activity.get("show_summary_page"))) {
    changeVisit(KIV, { request });
    const summary = `${entity}/thanks`;
    if (KIV.isLoggedIn()) KIV.changePage("search", summary);
    else signInFirst(summary);
  } else if (KIV.isLoggedIn()) {
    if (hasForm) submitDeferredRequest(KIV, request);
    else void askForCall(KIV, request);
  } else if (hasForm) {
    signInFirst(KIV.getCurrentRoute());
  } else {
    changeVisit(KIV, { request });
    noteAsked(KIV);
    signInFirst(`${entity}/thanks/auto`);
  }
}
