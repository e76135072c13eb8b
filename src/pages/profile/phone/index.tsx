import { useRef, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { noteCodeReceiver, sendContactCode } from "../../../core/session/contact-code.ts";
import { kitView, UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";
import { writtenPhone } from "../../../utilities/person-data.ts";
import { asAccepted, ownData } from "../changes.ts";
import { FieldInput } from "../form/field-input.tsx";
import type { FormField } from "../form/types.ts";
import type { Screen } from "../screen.ts";
import { fieldError, MOBILE_DIGITS } from "../validation/index.ts";
import "../form/profile-form.css";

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
async function savePhone(KIV: Kiv, phone: string): Promise<void> {
  const user = KIV.getLoggedUser();
  await makeChange(KIV, ownData, {
    matter: "phone",
    about: t("Mobile"),
    data: { userid: user.id ?? "", fields: { phone } },
    send: async (outcome) => asAccepted(await user.updatePhone({ phone }, outcome)),
    show({ state, answer }, alert, outcome) {
      if (state !== "made") return outcome.tell(alert);
      // With an exception the platform says that it has sent one by itself.
      if (answer?.exception) noteCodeReceiver(KIV, phone);
      else sendContactCode(KIV);
      const msg = answer?.exception ? t("Admin First Access KIV Insert Vcode") : alert.msg;
      KIV.changePage("login", "vcode", { alert: { type: "success", msg } });
    },
  });
}

function AddPhone() {
  const KIV = useKiv();
  const [phone, setPhone] = useState("");
  const [error, setError] = useState<string>();
  const [isSending, setSending] = useState(false);
  const field = phoneField();
  const place = useRef<HTMLDivElement>(null);

  const submit = async () => {
    const problem = fieldError(KIV, field, phone, { isRelative: false });
    setError(problem);
    if (problem) {
      // Once the reason is drawn, it is heard with the field.
      setTimeout(() => place.current?.querySelector("input")?.focus());
      return;
    }
    setSending(true);
    await savePhone(KIV, writtenPhone(phone, KIV.config.getInstanceConfig("defaultPrefix")));
    setSending(false);
  };

  return (
    <ScreenCard title={t("Kiv Staff Phone Title")}>
      <p>{t("First Access KIV Phone Required")}</p>
      <div ref={place}>
        <FieldInput
          field={field}
          value={phone}
          error={error}
          onChange={(text) => {
            setPhone(String(text));
            setError(undefined);
          }}
        />
      </div>
      <UiButton loading={isSending} onClick={() => void submit()}>
        {t("Proceed")}
      </UiButton>
    </ScreenCard>
  );
}

/** The clinic's staff sign in with a code, which needs a number to go to. */
export const addPhone: Screen<void> = (KIV) => {
  KIV.trigger("showBack", false);
  return [kitView(KIV, <AddPhone />), "never ages"];
};
