import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { askedFields, type FieldKeys, fieldTypes } from "../../../shell/custom-fields/field-settings.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { leaveLatestRequest } from "../../../visit/deferred/latest-request.ts";
import { requestFor } from "../../../visit/deferred/request.ts";
import { hasOwnForm, startDeferredRequest } from "../../../visit/deferred/starting.ts";
import type { Item } from "../engine/base.ts";
import type { EntityBase } from "../engine/entity-base.ts";
import { insuranceRequest } from "./activity-notice.ts";

/** Everything that the clinic needs to know of a request for the chosen service. */
function requestOf(KIV: Kiv, activity: Item): DeferredObject {
  const insurance = insuranceRequest(KIV);
  const field = (name: string) => activity.get(name) as string | null | undefined;
  const form = insurance ? insurance.app_request_url : field("app_request_url");
  const areas = KIV.widgets[KIV.constants.WIDGET_AREA] as EntityBase | undefined;
  return requestFor(KIV, KIV.searchObject?.attributes ?? {}, {
    app_request_url: form,
    app_request_email: insurance ? insurance.app_request_email : field("app_request_email"),
    res_custom_policy: activity.get("res_custom_policy"),
    activityTags: activity.get("tags"),
    areaAddress: String(areas?.collection.selected?.get("address") ?? ""),
    ...(empty(activity.get("isHiddenPriceByInsurance")) && { price: activity.get("price") }),
    ...(!empty(form) && {
      kivBookability: secondaryConstants.BOOKABILITY_FORM_REDIRECT,
      kivBookabilityOptions: { deferredTarget: form },
    }),
  });
}

/** Such as a file, for which this search's own page has no field. */
const asksMore = (KIV: Kiv, { res_custom_policy }: DeferredObject): boolean =>
  askedFields(KIV, res_custom_policy as FieldKeys).some(
    ({ isCompulsory, type }) => isCompulsory && type >= fieldTypes.upload,
  );

/** What the contact-me button does. */
export function contactMe(KIV: Kiv, activity: Item): void {
  const deferredObject = requestOf(KIV, activity);
  const insurance = insuranceRequest(KIV);
  const showSummary = insurance ? insurance.show_summary_page : activity.get("show_summary_page") || 0;
  const route = KIV.getCurrentRoute();
  const isForm = hasOwnForm(deferredObject);
  if (isForm && !KIV.isLoggedIn() && wholeNumber(showSummary) === 0) {
    // A browser lets the clinic's own form open only right after a tap.
    leaveLatestRequest(KIV);
    KIV.changePage("login", null, { anchor: { page: "search", route } });
    return;
  }
  const summaryRoute = isForm || !asksMore(KIV, deferredObject) ? `${KIV.SearchApp.entity}/thanks` : undefined;
  void startDeferredRequest(KIV, {
    deferredObject,
    showSummary,
    autoRequestRoute: route,
    endsSearch: true,
    summaryRoute,
  });
}
