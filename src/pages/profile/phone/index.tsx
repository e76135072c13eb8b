import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import { saveCodeReceiverKind, sendVerificationCode } from "../../../core/session/verification-code.ts";
import { createKitView } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { type FormField, type FormHandle, ProfileForm } from "../form/index.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { ownDataChange, treatSavedAsOk } from "../profile-changes.ts";
import { MIN_MOBILE_DIGITS } from "../validation/index.ts";

/** Creates the phone field. It is always required, because staff cannot sign in without a phone number. */
const createPhoneField = (): FormField => ({
  name: "phone",
  key: "kivMobile",
  section: "contacts",
  kind: "tel",
  label: t("Mobile"),
  error: t("Mobile is required"),
  minDigits: MIN_MOBILE_DIGITS,
  isRequired: true,
  isLocked: false,
  autoComplete: "tel",
});

/** Saves the phone number and opens the page for the verification code. */
async function savePhone(KIV: Kiv, phone: string, form: FormHandle): Promise<void> {
  const user = KIV.getLoggedUser();
  await submitChange(KIV, ownDataChange, {
    subject: "phone",
    subjectName: t("Mobile"),
    data: { userid: user.id ?? "", fields: { phone } },
    send: async (requestContext) => treatSavedAsOk(await user.updatePhone({ phone }, requestContext)),
    show({ state, response }, alert, requestContext) {
      if (state !== "made") return requestContext.notify(alert);
      form.markSaved();
      // If the platform has sent a code already, its response contains an exception.
      if (response?.exception) saveCodeReceiverKind(KIV, phone);
      else sendVerificationCode(KIV);
      const msg = response?.exception ? t("Admin First Access KIV Insert Vcode") : alert.msg;
      KIV.changePage("login", "vcode", { alert: { type: "success", msg } });
    },
  });
}

/** Asks staff for a phone number, which they need to get verification codes when they sign in. */
export const addPhone: CreateScreen<void> = (KIV) => {
  KIV.trigger("showBack", false);
  const page = (
    <ProfileForm
      settings={{ variant: "completion", extraFields: [createPhoneField()] }}
      user={KIV.getLoggedUserData() ?? {}}
      draft="staff-phone"
      onSubmit={({ values }, form) => savePhone(KIV, String(values.phone), form)}
      slots={{
        top: (
          <header>
            <h1 className="qv-card__title">{t("Phone: of staff")}</h1>
            <p>{t("First Access KIV Phone Required")}</p>
          </header>
        ),
      }}
    />
  );
  return [createKitView(KIV, page), "never ages"];
};
