import type { ReactNode } from "react";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { PasswordField } from "../password/index.tsx";
import { AddressSuggestions } from "./address-suggestions.tsx";
import { goBackFromForm } from "./back.ts";
import { CalendarFeed } from "./calendar-feed.tsx";
import { FieldInput } from "./field-input.tsx";
import { SECTIONS } from "./fields.ts";
import { FormPart, sectionTitles } from "./section.tsx";
import { offersTaxCode, TaxCodeButton } from "./tax-code.tsx";
import type { FormSection, FormSlot, FormVariant, ProfileFormProps } from "./types.ts";
import { useProfileForm } from "./use-profile-form.ts";
import "./profile-form.css";

const SLOTS_AFTER: Partial<Record<FormSection, FormSlot>> = {
  name: "afterName",
  contacts: "afterContacts",
  payment: "afterPayment",
  invoice: "beforePassword",
};

/** Short lists, which need titles above consents only. */
const UNTITLED: FormVariant[] = ["completion", "invitation"];
const CANCELLED: FormVariant[] = ["relative", "newPatient", "patient"];
const FOR_DOCTORS: FormVariant[] = ["editing", "completion", "relative"];

function submitText(variant: FormVariant): string {
  if (variant === "oneTime") return t("KIV OTRegister");
  if (variant === "registration" || variant === "signOn") return t("Register");
  if (variant === "invitation") return t("Save New Password");
  return variant === "completion" ? t("Proceed") : t("Save");
}

type Form = ReturnType<typeof useProfileForm>;

/** The fields of one section with what belongs to them; nothing when the clinic asks nothing here. */
function Part({ form, section, after }: { form: Form; section: FormSection; after?: ReactNode }) {
  const { context, values, errors, change, password, passwordKind } = form;
  const fields = form.fields.filter((field) => field.section === section);
  const hasPassword = section === "password" && passwordKind !== "none";
  const isTitled = !UNTITLED.includes(context.settings.variant) || section === "privacy";
  const title = sectionTitles[section];
  const isEmpty = fields.length === 0 && !hasPassword;
  return (
    <>
      {!isEmpty && (
        <FormPart title={isTitled && title ? t(title) : undefined}>
          {fields.map((field) => (
            <FieldInput
              key={field.name}
              field={field}
              value={values[field.name] ?? ""}
              error={errors[field.name]}
              onChange={(value) => change({ [field.name]: value })}
            />
          ))}
          {section === "document" && offersTaxCode(context) && !fields.some(({ isLocked }) => isLocked) && (
            <TaxCodeButton
              values={values}
              onResult={({ code, errors: found }) =>
                found ? form.showErrors(found) : change({ idnumber: code ?? "" })
              }
            />
          )}
          {section === "address" && <AddressSuggestions fields={fields} onChoose={change} />}
          {hasPassword && (
            <PasswordField
              value={password.text}
              onChange={password.change}
              onVerdict={password.judge}
              label={passwordKind === "change" ? t("New Password") : t("Kiv Registration Form Choose Password")}
              hint={passwordKind === "change" ? t("Kiv Patient Enter Password Placeholder") : undefined}
              isOptional={passwordKind === "change"}
              isLocked={Number(context.user.cannot_edit) === 1}
              error={errors.password}
            />
          )}
        </FormPart>
      )}
      {after}
    </>
  );
}

function Buttons({ form, props }: { form: Form; props: ProfileFormProps }) {
  const KIV = useKiv();
  const { settings, user, submitLabel, buttons, onCancel } = props;
  const isRegister = ["registration", "oneTime", "signOn"].includes(settings.variant);
  const maySave = isRegister || UNTITLED.includes(settings.variant) || Number(user.cannot_edit) !== 1;
  const maySignOut = settings.variant === "editing" && KIV.TM.isMenuPageVisibileForUserRole("logout");
  return (
    <div className="qv-profile__buttons">
      {maySave && (
        <button
          type="button"
          id="profile_submitButton"
          className="qv-button qv-button--primary submit"
          aria-disabled={form.isSending || undefined}
          aria-busy={form.isSending || undefined}
          onClick={() => form.submit()}
          data-e2eid={isRegister ? "profile-register-button" : "profile-update-button"}
        >
          {submitLabel ?? submitText(settings.variant)}
          {form.isSending && <UiSpinner />}
        </button>
      )}
      {buttons}
      {CANCELLED.includes(settings.variant) && (
        <button
          type="button"
          className="qv-button qv-button--secondary"
          onClick={() => {
            form.discard();
            if (onCancel) onCancel();
            else goBackFromForm(KIV);
          }}
        >
          {t("Cancel")}
        </button>
      )}
      {maySignOut && (
        <button type="button" className="qv-button qv-button--secondary" id="logout" onClick={() => KIV.LM.doLogout()}>
          {t("Log Out")}
        </button>
      )}
    </div>
  );
}

/** The one form of all profile pages. The clinic's policies and the screen's settings say what it asks. */
export function ProfileForm(props: ProfileFormProps) {
  const { settings, slots = {} } = props;
  const KIV = useKiv();
  const form = useProfileForm(props);
  return (
    <form
      id="profileForm"
      className="qv-card qv-profile"
      ref={form.form}
      noValidate
      // Only the button sends: the Enter key ends a word's suggestion on many phones.
      onSubmit={(event) => event.preventDefault()}
    >
      {slots.top}
      {KIV.getLoggedUser()?.isResourceLoggedIn() && FOR_DOCTORS.includes(settings.variant) && <CalendarFeed />}
      {SECTIONS.map((section) => {
        const slot = SLOTS_AFTER[section];
        return <Part key={section} form={form} section={section} after={slot && slots[slot]} />;
      })}
      {slots.beforeButtons}
      <Buttons form={form} props={props} />
    </form>
  );
}
