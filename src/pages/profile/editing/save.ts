import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { watchPage } from "../../../core/page/left-page.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { tellRefusal } from "../../../shell/refusals.ts";
import type { FormHandle, FormValues } from "../form/index.tsx";
import { readSavedAnswer, sendRecord, settledAnswer } from "../saved-answer.ts";
import { parseEmptyData } from "../validation/index.ts";

/** True when the platform has taken the password; otherwise the person knows why not. */
async function changePassword(KIV: Kiv, password: string, form: FormHandle): Promise<boolean> {
  try {
    await KIV.getLoggedUser().updatePassword({ password });
  } catch (refusal) {
    const answer = refusal as ResponseEnvelope | undefined;
    // No look-up tells a person's passwords: whoever took the new one for refused could not sign in the next time.
    const isUnknown = answer?.exception === NO_ANSWER;
    if (isUnknown) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Expired Password Update Unknown") });
    else tellRefusal(KIV, answer, "danger");
    return false;
  }
  // A second "Save" must not change it again: the clinic may forbid the same password twice.
  form.clearPassword();
  return true;
}

/** Saves what the person has changed: the password first, which may be refused by itself. */
export async function saveEditedProfile(KIV: Kiv, changes: FormValues, form: FormHandle): Promise<void> {
  const { password, ...data } = changes;
  const isLeft = watchPage();
  // Whoever has gone elsewhere meanwhile stays there.
  const reopen = () => !isLeft() && KIV.trigger("profile:edit");
  if (password && !(await changePassword(KIV, String(password), form))) return;
  if (Object.keys(data).length === 0) {
    if (password) {
      reopen();
      KIV.execute("KIV:alert", { type: "success", msg: t("Your request was processed successfully.") });
    } else KIV.execute("KIV:alert", { type: "warning", msg: t("KIV Edit Profile No Information Has Changed") });
    return;
  }

  const sent = await sendRecord(KIV, KIV.getLoggedUser(), parseEmptyData(data), form);
  const answer = await settledAnswer(KIV, KIV.getLoggedUserId(), sent, data);
  const duplicateText = t("User Update Unique Matching");
  const saved = readSavedAnswer(KIV, answer, { isOwn: true, duplicateText, form, data });
  if (!saved.isStored) return;
  if (["fname", "lname", "lname_2"].some((name) => name in data)) KIV.trigger("header:show");
  const language = KIV.checkUserLanguage();
  if (language) {
    KIV.changePage("profile", "profile/edit", { alert: saved.alert, language });
    return;
  }
  reopen();
  KIV.execute("KIV:alert", saved.alert);
}
