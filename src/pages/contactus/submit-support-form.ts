import type { Kiv } from "../../core/kiv.ts";
import { submitChange } from "../../core/page/change-tracker.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { checkResponseOrUndefined } from "../../core/requests/unchecked-response.ts";
import { sendFormUnchecked } from "../../shell/form-request.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { supportMessageChange } from "./changes.ts";
import { getChoiceLists } from "./settings.ts";
import {
  type ContactState,
  type ContactStore,
  type FieldKey,
  sendingBegun,
  sendingEnded,
  setMissingFields,
} from "./store.ts";

/** Returns the required fields that are empty. Email address and phone number are optional. */
function getMissingFields(KIV: Kiv, formValues: ContactState["formValues"]): FieldKey[] {
  const [supportType, additionalInfo] = getChoiceLists(KIV);
  const requiredFields: FieldKey[] = [
    ...(supportType.enabled ? (["selectSupportType"] as const) : []),
    "name",
    "textArea",
    ...(additionalInfo.enabled ? (["selectAdditionalInfo"] as const) : []),
  ];
  return requiredFields.filter((key) => empty(formValues[key].trim()));
}

/** Returns the clinic's location from the URL, or an empty object if the URL contains none. */
function getLocationParametersFromUrl({ querystring }: Kiv): Record<string, string> {
  const { areaid = "", areaTitle = "" } = querystring;
  if (!empty(areaid)) return { areaid };
  return empty(areaTitle) ? {} : { areaTitle };
}

/** Checks the route too, because the page with the clinic's contact information has the same page name. */
const isSupportPage = (KIV: Kiv): boolean =>
  KIV.getCurrentPage() === "contactus" && !KIV.getCurrentRoute()?.includes("custom");

export async function submitSupportForm(KIV: Kiv, { getState, dispatch }: ContactStore): Promise<void> {
  const { formValues, sendButtonLoader } = getState();
  if (sendButtonLoader) return;
  const missing = getMissingFields(KIV, formValues);
  dispatch(setMissingFields(missing));
  if (missing.length > 0) return;

  KIV.execute("KIV:clearAlert");
  dispatch(sendingBegun());
  const message = {
    name: formValues.name,
    email: formValues.email,
    phone: formValues.phone,
    message: formValues.textArea,
    support_reason: t(formValues.selectSupportType),
    additionalInfo1: t(formValues.selectAdditionalInfo),
    ...getLocationParametersFromUrl(KIV),
  };
  const { state } = await submitChange(KIV, supportMessageChange, {
    subject: "support",
    subjectName: t("Send Comments"),
    data: {},
    async send(requestContext) {
      const response = await sendFormUnchecked(KIV, "send_support_mail", message, requestContext);
      return response ? checkResponseOrUndefined(KIV, response) : { exception: NO_RESPONSE_EXCEPTION };
    },
    // Shows no success alert while the form is on the screen, because the form shows the success itself. Errors always
    // appear as an alert.
    continueWithResult: (result) => result.state === "made" && isSupportPage(KIV),
  });
  dispatch(sendingEnded(state === "made"));
}
