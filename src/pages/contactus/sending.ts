import type { Kiv } from "../../core/kiv.ts";
import { makeChange } from "../../core/page/ledger.ts";
import { certain } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { supportMessage } from "./changes.ts";
import { choiceLists } from "./settings.ts";
import { askAgain, type ContactState, type ContactStore, type FieldKey, sendingBegun, sendingEnded } from "./store.ts";

/** The clinic takes messages without an e-mail address or a number. */
function missingAnswers(KIV: Kiv, answers: ContactState["answers"]): FieldKey[] {
  const [supportType, additionalInfo] = choiceLists(KIV);
  const asked: FieldKey[] = [
    ...(supportType.enabled ? (["selectSupportType"] as const) : []),
    "name",
    "textArea",
    ...(additionalInfo.enabled ? (["selectAdditionalInfo"] as const) : []),
  ];
  return asked.filter((key) => empty(answers[key].trim()));
}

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
  const { answers, sendButtonLoader } = getState();
  if (sendButtonLoader) return;
  const missing = missingAnswers(KIV, answers);
  dispatch(askAgain(missing));
  if (missing.length > 0) return;

  KIV.execute("KIV:clearAlert");
  dispatch(sendingBegun());
  const message = {
    name: answers.name,
    email: answers.email,
    phone: answers.phone,
    message: answers.textArea,
    support_reason: t(answers.selectSupportType),
    additionalInfo1: t(answers.selectAdditionalInfo),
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
  dispatch(sendingEnded(state === "made"));
}
