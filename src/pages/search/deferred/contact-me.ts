import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import { type DeferredObject, makeDeferredRequest } from "../../../services/deferred.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { forgetAnswers } from "../../../visit/deferred/kept-answers.ts";
import { goOnAfterRequest, submitDeferredRequest } from "../../../visit/deferred/sending.ts";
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
    ...(!empty(way.app_request_url) && { kivBookabilityOptions: { deferredTarget: way.app_request_url } }),
  };
}

function askForCall(KIV: Kiv, request: DeferredObject): void {
  const report = (answer?: { result?: string; msg?: string }) => {
    const isSent = !answer || answer.result === "OK";
    const alert: AlertOptions = isSent
      ? { type: "success", msg: t("Deferred Email Success") }
      : { type: "danger", msg: answer.msg };
    if (isSent && KIV.isKioskKiv()) {
      goOnAfterRequest(KIV, alert);
      return;
    }
    KIV.trigger("search:change");
    KIV.execute("KIV:alert", alert);
  };
  makeDeferredRequest(KIV, null, true, report, null, request);
}

/** What the contact-me button does. Whoever is not signed in does so first, and then finds the request under way. */
export function contactMe(KIV: Kiv, activity: Item): void {
  const request = requestFor(KIV, activity);
  const { entity } = KIV.SearchApp;
  const signInFirst = (route: string | undefined) =>
    KIV.changePage("login", null, { anchor: { page: "search", route } });
  const hasForm = !empty(request.app_request_url);

  if (!empty(activity.get("show_summary_page"))) {
    forgetAnswers(KIV);
    KIV.localStorage.set("deferredObject", request);
    const summary = `${entity}/thanks`;
    if (KIV.isLoggedIn()) KIV.changePage("search", summary);
    else signInFirst(summary);
  } else if (KIV.isLoggedIn()) {
    if (hasForm) submitDeferredRequest(KIV, request);
    else askForCall(KIV, request);
  } else if (hasForm) {
    signInFirst(KIV.getCurrentRoute());
  } else {
    KIV.localStorage.set("deferredObject", request);
    signInFirst(`${entity}/thanks/auto`);
  }
}
