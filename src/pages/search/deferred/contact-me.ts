/*
 * Turns the selected service into a deferred request and starts it when the patient asks to be
 * contacted. The request combines the search criteria with settings that come from the selected
 * insurance or, without one, from the service. The click then either leads a visitor to the
 * sign-in or hands the request over together with the route of the summary page, if that page can
 * show every required field.
 */
import { appConstants } from "../../../core/app-constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { buildDeferredRequest } from "../../../scheduling/deferred/build-request.ts";
import { clearLatestRequestAlert } from "../../../scheduling/deferred/latest-request-alert.ts";
import { hasClinicForm, startDeferredRequest } from "../../../scheduling/deferred/start-request.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import {
  FIELD_TYPES,
  getRequestedFields,
  type ServiceCustomFieldKeys,
} from "../../../shell/booking-form-fields/field-settings.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { Item } from "../engine/base.ts";
import type { EntityBase } from "../engine/entity-base.ts";
import { getInsuranceRequestSettings } from "./activity-notice.ts";

/**
 * Reads the service, the area widget and the search criteria, but changes none of them.
 */
function createActivityDeferredRequest(KIV: Kiv, activity: Item): DeferredRequest {
  const insurance = getInsuranceRequestSettings(KIV);
  const getField = (name: string) => activity.get(name) as string | null | undefined;
  // The settings of an insurance replace those of the service as a whole. If the insurance has no
  // form URL, the URL of the service is not used in its place.
  const formUrl = insurance ? insurance.app_request_url : getField("app_request_url");
  // The page may lack an area widget or have no selected area. The address is then an empty
  // string.
  const areas = KIV.widgets[KIV.constants.WIDGET_AREA] as EntityBase | undefined;
  return buildDeferredRequest(KIV, KIV.searchObject?.attributes ?? {}, {
    app_request_url: formUrl,
    app_request_email: insurance ? insurance.app_request_email : getField("app_request_email"),
    res_custom_policy: activity.get("res_custom_policy"),
    activityTags: activity.get("tags"),
    areaAddress: String(areas?.collection.selected?.get("address") ?? ""),
    ...(empty(activity.get("isHiddenPriceByInsurance")) && { price: activity.get("price") }),
    ...(!empty(formUrl) && {
      kivBookability: appConstants.BOOKABILITY_FORM_REDIRECT,
      kivBookabilityOptions: { deferredTarget: formUrl },
    }),
  });
}

/** True if the clinic requires a field that the summary of this search does not have, such as a file upload. */
const requiresUnsupportedField = (KIV: Kiv, { res_custom_policy }: DeferredRequest): boolean =>
  getRequestedFields(KIV, res_custom_policy as ServiceCustomFieldKeys).some(
    ({ isCompulsory, type }) => isCompulsory && type >= FIELD_TYPES.upload,
  );

/** Starts a request when the patient clicks the "contact me" button. */
export function contactMe(KIV: Kiv, activity: Item): void {
  const deferredObject = createActivityDeferredRequest(KIV, activity);
  const insurance = getInsuranceRequestSettings(KIV);
  // The fallback to 0 belongs to the service's value only, so a service without this setting
  // counts as having no summary page.
  const showSummary = insurance ? insurance.show_summary_page : activity.get("show_summary_page") || 0;
  const route = KIV.getCurrentRoute();
  const isClinicForm = hasClinicForm(deferredObject);
  // A visitor with a clinic form and the setting 0 goes to the sign-in and then back to this
  // search, where another click is needed. With the setting 1, the request continues below,
  // because the summary comes before the form.
  if (isClinicForm && !KIV.isLoggedIn() && toInteger(showSummary) === 0) {
    // Asks the visitor to sign in before the request starts. Otherwise the clinic's form would open too late after the
    // click, and browsers would block it.
    clearLatestRequestAlert(KIV);
    KIV.changePage("login", null, { anchor: { page: "search", route } });
    return;
  }
  // For the entity "activity" this gives "activity/thanks". It stays undefined if a required
  // upload has to be filled in and the clinic has no form of its own, because the summary could
  // never be completed.
  const summaryRoute =
    isClinicForm || !requiresUnsupportedField(KIV, deferredObject) ? `${KIV.SearchApp.entity}/thanks` : undefined;
  void startDeferredRequest(KIV, {
    deferredObject,
    showSummary,
    autoRequestRoute: route,
    endsSearch: true,
    summaryRoute,
  });
}
