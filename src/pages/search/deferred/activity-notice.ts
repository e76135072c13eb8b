import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { Item } from "../engine/base.ts";
import type {} from "../page-state.ts";
import type {} from "../widgets/settings.ts";

interface StaffNotice {
  description?: string;
}

export interface ActivityNotice {
  /** The clinic's text as HTML. */
  description: string;
  /** The text of the button that starts a request. Undefined for staff, and if the clinic accepts no requests. */
  buttonLabel?: string;
}

const isExactlyOne = (value: unknown) => toInteger(value) === 1;

/**
 * Returns the settings for deferred requests with the selected insurance. Returns null if that insurance has none, and
 * for staff, because the settings apply to patients only.
 */
export const getInsuranceRequestSettings = (KIV: Kiv) => (KIV.isAdminLoggedIn() ? null : KIV.insuranceDeferredSelected);

/** True if patients can only request the service, not book it. */
export function isRequestOnly(KIV: Kiv, activity: Item): boolean {
  const isHidden =
    !empty(activity.get("description")) &&
    isExactlyOne(activity.get("showDescription")) &&
    isExactlyOne(activity.get("isHidden"));
  return (isHidden && !KIV.querystring.fromApp) || Boolean(KIV.insuranceDeferredSelected);
}

function getActivityNoticeText(KIV: Kiv, activity: Item): string {
  const [staffNotice] = (activity.get("operator_notices") as StaffNotice[] | undefined) ?? [];
  if (KIV.isAdminLoggedIn() && staffNotice?.description) return staffNotice.description;
  if (!isExactlyOne(activity.get("showDescription"))) return "";
  const setting = toInteger(KIV.config.getInstanceConfig("portalActivityDescriptionEnabled"));
  const centreDescription = activity.get("member_description");
  return String((setting === 0 && !empty(centreDescription) ? centreDescription : activity.get("description")) || "");
}

/** Returns the notice that is shown below the selected service. Returns undefined if the service has none. */
export function getActivityNotice(KIV: Kiv, activity: Item): ActivityNotice | undefined {
  const insurance = getInsuranceRequestSettings(KIV);
  const description = insurance?.description ?? getActivityNoticeText(KIV, activity);
  if (!description) return undefined;
  const acceptsRequests = isExactlyOne(insurance ? insurance.app_request_enable : activity.get("app_request_enable"));
  if (!acceptsRequests || KIV.isAdminLoggedIn()) return { description };
  const formUrl = insurance ? insurance.app_request_url : activity.get("app_request_url");
  const label = empty(formUrl) ? t("Deferred Email Btn") : t("Deferred Url Btn");
  return { description, buttonLabel: KIV.isLoggedIn() ? label : t("Kiv Log In To Continue") };
}
