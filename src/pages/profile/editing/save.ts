import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { newPassword, ownData } from "../changes.ts";
import type { FormHandle, Submission } from "../form/index.tsx";
import { reopenProfile } from "../parts.ts";
import { changesOf, saveChanges, sendRecord } from "../saving.ts";
import { parseEmptyData } from "../validation/index.ts";

/** True when the platform has taken the password; otherwise the person knows why not. */
async function changePassword(KIV: Kiv, password: string, form: FormHandle, isAll: boolean): Promise<boolean> {
  const { state } = await makeChange(KIV, newPassword, {
    matter: "password",
    about: t("Kiv Profile Change Password"),
    data: {},
    send: (outcome) => KIV.getLoggedUser().updatePassword({ password }, outcome),
    show({ state }, alert, outcome) {
      if (state !== "made") outcome.tell(alert);
      else if (isAll) reopenProfile(KIV, alert);
    },
  });
  // A second "Save" must not change it again: the clinic may forbid the same password twice.
  if (state === "made") form.clearPassword();
  return state === "made";
}

/** Saves what the person has changed: the password first, which may be refused by itself. */
export async function saveEditedProfile(KIV: Kiv, submission: Submission, form: FormHandle): Promise<void> {
  const userid = KIV.getLoggedUserId() ?? "";
  const { password, ...data } = changesOf(KIV, userid, submission);
  const isAll = Object.keys(data).length === 0;
  if (isAll && !password) {
    KIV.execute("KIV:alert", { type: "warning", msg: t("KIV Edit Profile No Information Has Changed") });
    return;
  }
  if (password && !(await changePassword(KIV, String(password), form, isAll))) return;
  if (isAll) return;
  await saveChanges(KIV, ownData, {
    userid,
    about: t("Change My Profile Information/Password"),
    data,
    form,
    send: (outcome) => sendRecord(KIV, KIV.getLoggedUser(), parseEmptyData(data), form, false, outcome),
    goOn(alert) {
      if (["fname", "lname", "lname_2"].some((name) => name in data)) KIV.trigger("header:show");
      const language = KIV.checkUserLanguage();
      if (language) KIV.changePage("profile", "profile/edit", { alert, language });
      else reopenProfile(KIV, alert);
    },
  });
}
