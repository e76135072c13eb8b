import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { tellRefusal } from "../../../shell/refusals.ts";
import type { FormHandle, FormValues } from "../form/index.tsx";
import { readSavedAnswer, sendRecord, settledAnswer } from "../saved-answer.ts";
import { parseEmptyData } from "../validation/index.ts";

/** True when the platform has taken the password; otherwise the person knows why not. */
async function changePassword(KIV: Kiv, password: string, form: FormHandle, outcome: Outcome): Promise<boolean> {
  try {
    await KIV.getLoggedUser().updatePassword({ password }, outcome);
  } catch (refusal) {
    const answer = refusal as ResponseEnvelope | undefined;
    // No look-up tells a person's passwords: whoever took the new one for refused could not sign in the next time.
    const isUnknown = answer?.exception === NO_ANSWER;
    if (isUnknown) outcome.tell({ type: "warning", msg: t("Kiv Expired Password Update Unknown") });
    else tellRefusal(KIV, answer, "danger", outcome);
    return false;
  }
  // A second "Save" must not change it again: the clinic may forbid the same password twice.
  form.clearPassword();
  return true;
}

/** Saves what the person has changed: the password first, which may be refused by itself. */
export async function saveEditedProfile(KIV: Kiv, changes: FormValues, form: FormHandle): Promise<void> {
  const { password, ...data } = changes;
  const outcome = awaitOutcome(KIV, {
    about: t(password ? "Kiv Profile Change Password" : "Change My Profile Information/Password"),
  });
  // Whoever has gone elsewhere meanwhile stays there. Reopened, the page would take away what is said before.
  const finish = (alert: AlertOptions) => {
    if (outcome.isHere()) {
      KIV.trigger("profile:edit");
      KIV.execute("KIV:alert", alert);
    } else outcome.tell(alert);
  };
  if (password && !(await changePassword(KIV, String(password), form, outcome))) return;
  if (Object.keys(data).length === 0) {
    if (password) finish({ type: "success", msg: t("Your request was processed successfully.") });
    else KIV.execute("KIV:alert", { type: "warning", msg: t("KIV Edit Profile No Information Has Changed") });
    return;
  }

  const userid = KIV.getLoggedUserId();
  const sent = await sendRecord(KIV, KIV.getLoggedUser(), parseEmptyData(data), form, false, outcome);
  const answer = await settledAnswer(KIV, userid, sent, data, outcome);
  const duplicateText = t("User Update Unique Matching");
  const saved = readSavedAnswer(KIV, answer, { isOwn: true, duplicateText, form, data, outcome });
  if (!saved.isStored) return;
  if (["fname", "lname", "lname_2"].some((name) => name in data)) KIV.trigger("header:show");
  const language = KIV.checkUserLanguage();
  if (language && outcome.isHere()) {
    KIV.changePage("profile", "profile/edit", { alert: saved.alert, language });
    return;
  }
  finish(saved.alert);
}
