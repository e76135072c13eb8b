import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { Item } from "../engine/base.ts";
import type {} from "../page-state.ts";
import type {} from "../widgets/settings.ts";

interface OperatorNotice {
  description?: string;
}

export interface ActivityNotice {
  /** Markup of the clinic. */
  description: string;
  /** Label of the button that asks the clinic to call back; absent when it takes no requests. */
  button?: string;
}

const isOn = (value: unknown) => wholeNumber(value) === 1;

/** The insurance's own way of asking for appointments, which is for patients. */
export const insuranceRequest = (KIV: Kiv) => (KIV.isAdminLoggedIn() ? null : KIV.insuranceDeferredSelected);

/** Whether patients can only ask for the service, not book it. */
export function isRequestOnly(KIV: Kiv, activity: Item): boolean {
  const isHidden =
    !empty(activity.get("description")) && isOn(activity.get("showDescription")) && isOn(activity.get("isHidden"));
  return (isHidden && !KIV.querystring.fromApp) || Boolean(KIV.insuranceDeferredSelected);
}

function descriptionOf(KIV: Kiv, activity: Item): string {
  const [forOperators] = (activity.get("operator_notices") as OperatorNotice[] | undefined) ?? [];
  if (KIV.isAdminLoggedIn() && forOperators?.description) return forOperators.description;
  if (!isOn(activity.get("showDescription"))) return "";
  const setting = wholeNumber(KIV.config.getInstanceConfig("portalActivityDescriptionEnabled"));
  const ofCentre = activity.get("member_description");
  return String((setting === 0 && !empty(ofCentre) ? ofCentre : activity.get("description")) || "");
}

/** What the patient reads below the chosen service. */
export function activityNotice(KIV: Kiv, activity: Item): ActivityNotice | undefined {
  const insurance = insuranceRequest(KIV);
  const description = insurance?.description ?? descriptionOf(KIV, activity);
  if (!description) return undefined;
  const takesRequests = isOn(insurance ? insurance.app_request_enable : activity.get("app_request_enable"));
  if (!takesRequests || KIV.isAdminLoggedIn()) return { description };
  const form = insurance ? insurance.app_request_url : activity.get("app_request_url");
  const label = empty(form) ? t("Deferred Email Btn") : t("Deferred Url Btn");
  return { description, button: KIV.isLoggedIn() ? label : t("Kiv Log In To Continue") };
}
