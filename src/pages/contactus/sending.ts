import type { Kiv } from "../../core/kiv.ts";
import { makeChange } from "../../core/page/ledger.ts";
import { certain } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { supportMessage } from "./changes.ts";
import type { ContactActionType, ContactStore, FieldKey } from "./store.ts";

const errorActions: Record<FieldKey, ContactActionType> = {
  selectSupportType: "ERROR_SUPPORT_TYPE_FIELD",
  name: "ERROR_NAME_FIELD",
  email: "ERROR_EMAIL_FIELD",
  phone: "ERROR_PHONE_FIELD",
  textArea: "ERROR_TEXTAREA_FIELD",
  selectAdditionalInfo: "ERROR_ADDITIONAL_INFO_FIELD",
};

/** The clinic takes messages without an e-mail address or a number. */
const OPTIONAL: FieldKey[] = ["email", "phone"];

/** The place that the page was opened for. */
function placeOf({ querystring }: Kiv): Record<string, string> {
  const { areaid = "", areaTitle = "" } = querystring;
  if (!empty(areaid)) return { areaid };
  return empty(areaTitle) ? {} : { areaTitle };
}

/** The clinic's own words on how to reach it stand on a page of the same name. */
const isSupportPage = (KIV: Kiv): boolean =>
  KIV.getCurrentPage() === "contactus" && !KIV.getCurrentRoute()?.includes("custom");

export async function submitSupportForm(KIV: Kiv, { getState, dispatch }: ContactStore): Promise<void> {
  const { fields, sendButtonLoader } = getState().support;
  if (sendButtonLoader) return;
  const keys = Object.keys(fields) as FieldKey[];
  const invalid = keys.filter(
    (key) => fields[key].enabled && !OPTIONAL.includes(key) && empty(fields[key].value.trim()),
  );
  for (const key of keys) dispatch({ type: errorActions[key], value: invalid.includes(key) });
  if (invalid.length > 0) return;

  KIV.execute("KIV:clearAlert");
  dispatch({ type: "SET_SEND_BUTTON_LOADER", value: true });
  const message = {
    name: fields.name.value,
    email: fields.email.value,
    phone: fields.phone.value,
    message: fields.textArea.value,
    support_reason: fields.selectSupportType.value,
    additionalInfo1: fields.selectAdditionalInfo.value,
    ...placeOf(KIV),
  };
  const { state } = await makeChange(KIV, supportMessage, {
    matter: "support",
    about: t("Send Comments"),
    data: {},
    send: (outcome) =>
      KIV.ajaxRest({
        fetch_fn: "send_support_mail",
        ajax: { options: { method: "POST" }, data: message },
        ...certain,
        outcome,
      }),
    // The page itself says so, also to whoever has come back to it. Nothing else in the app does.
    takeOver: (result) => result.state === "made" && isSupportPage(KIV),
  });
  dispatch({ type: "SET_SEND_BUTTON_LOADER", value: false });
  dispatch({ type: "SET_SHOW_THUMS_UP", value: state === "made" });
}
