import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import { t } from "../../../translations/translator.ts";
import type { FormHandle, Submission } from "../form/index.tsx";
import { newPasswordChange, ownDataChange } from "../profile-changes.ts";
import { returnToProfileWithAlert } from "../profile-navigation.ts";
import { getFieldsToSend, saveUserChanges, sendUserRecord } from "../save-profile.ts";
import { parseEmptyData } from "../validation/index.ts";

/** Changes the password. Returns false if that fails; the user has then seen an error. */
async function changePassword(KIV: Kiv, password: string, form: FormHandle, isOnlyChange: boolean): Promise<boolean> {
  const { state } = await submitChange(KIV, newPasswordChange, {
    subject: "password",
    subjectName: t("Kiv Profile Change Password"),
    data: {},
    send: (requestContext) => KIV.getLoggedUser().updatePassword({ password }, requestContext),
    show({ state }, alert, requestContext) {
      if (state !== "made") requestContext.notify(alert);
      else if (isOnlyChange) returnToProfileWithAlert(KIV, alert);
    },
  });
  // Clears the field, so that saving again does not send the password again. Some clinics refuse a password that was
  // used before.
  if (state === "made") form.clearPassword();
  return state === "made";
}

/** Saves the changed data. The password is sent first, because it can be refused separately. */
export async function saveEditedProfile(KIV: Kiv, submission: Submission, form: FormHandle): Promise<void> {
  const userid = KIV.getLoggedUserId() ?? "";
  const { password, ...data } = getFieldsToSend(KIV, userid, submission);
  const isOnlyPassword = Object.keys(data).length === 0;
  if (isOnlyPassword && !password) {
    KIV.execute("KIV:alert", { type: "warning", msg: t("KIV Edit Profile No Information Has Changed") });
    return;
  }
  if (password && !(await changePassword(KIV, String(password), form, isOnlyPassword))) return;
  if (isOnlyPassword) return;
  await saveUserChanges(KIV, ownDataChange, {
    userid,
    subjectName: t("Change My Profile Information/Password"),
    data,
    form,
    send: (requestContext) =>
      sendUserRecord(KIV, KIV.getLoggedUser(), parseEmptyData(data), form, false, requestContext),
    openNextPage(alert) {
      if (["fname", "lname", "lname_2"].some((name) => name in data)) KIV.trigger("header:show");
      const language = KIV.checkUserLanguage();
      if (language) KIV.changePage("profile", "profile/edit", { alert, language });
      else returnToProfileWithAlert(KIV, alert);
    },
  });
}
