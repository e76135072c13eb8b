import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { noteCodeReceiver, sendContactCode } from "../../../core/session/contact-code.ts";
import { kitView } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { asAccepted, ownData } from "../changes.ts";
import { type FormField, type FormHandle, ProfileForm } from "../form/index.tsx";
import type { Screen } from "../screen.ts";
import { MOBILE_DIGITS } from "../validation/index.ts";

/** Asked whatever the clinic's policy for patients says: without a number there is no way on. */
const phoneField = (): FormField => ({
  name: "phone",
  key: "kivMobile",
  section: "contacts",
  kind: "tel",
  label: t("Mobile"),
  error: t("Mobile is required"),
  minDigits: MOBILE_DIGITS,
  isRequired: true,
  isLocked: false,
  autoComplete: "tel",
});

/** Whatever the clinic's answer, the code is asked for next. */
async function savePhone(KIV: Kiv, phone: string, form: FormHandle): Promise<void> {
  const user = KIV.getLoggedUser();
  await makeChange(KIV, ownData, {
    matter: "phone",
    about: t("Mobile"),
    data: { userid: user.id ?? "", fields: { phone } },
    send: async (outcome) => asAccepted(await user.updatePhone({ phone }, outcome)),
    show({ state, answer }, alert, outcome) {
      if (state !== "made") return outcome.tell(alert);
      form.markSaved();
      // With an exception the platform says that it has sent one by itself.
      if (answer?.exception) noteCodeReceiver(KIV, phone);
      else sendContactCode(KIV);
      const msg = answer?.exception ? t("Admin First Access KIV Insert Vcode") : alert.msg;
      KIV.changePage("login", "vcode", { alert: { type: "success", msg } });
    },
  });
}

/** The clinic's staff sign in with a code, which needs a number to go to. */
export const addPhone: Screen<void> = (KIV) => {
  KIV.trigger("showBack", false);
  const page = (
    <ProfileForm
      settings={{ variant: "completion", extraFields: [phoneField()] }}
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
  return [kitView(KIV, page), "never ages"];
};
