import { Fragment, type KeyboardEvent, useState } from "react";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { PasswordField } from "../password/index.tsx";
import { AddressSuggestions } from "./address-suggestions.tsx";
import { goBackFromForm } from "./back.ts";
import { CalendarFeed } from "./calendar-feed.tsx";
import { FieldInput } from "./field-input.tsx";
import { SECTIONS } from "./fields.ts";
import { isOnlyRead } from "./later.ts";
import { namedDocument } from "./person-fields.ts";
import { isAboutOthers, isBackOfficeForm, isRegistration } from "./policy.ts";
import { FormPart, sectionTitles } from "./section.tsx";
import { TaxCodeButton, taxCodeParts } from "./tax-code.tsx";
import type { FormSection, FormSettings, FormSlot, FormVariant, ProfileFormProps } from "./types.ts";
import { Unsaved } from "./unsaved.tsx";
import { useProfileForm } from "./use-profile-form.ts";
import { inheritedText } from "./values.ts";
import "./profile-form.css";

const SLOTS_AFTER: Partial<Record<FormSection, FormSlot>> = {
  name: "afterName",
  payment: "afterPayment",
};

const BRIEF: FormVariant[] = ["completion", "invitation"];
const ALWAYS_TITLED: FormSection[] = ["privacy", "channels"];
/** Of a record that the clinic has, where what was typed would look like it. */
const OF_RECORDS: FormVariant[] = ["patient", "editing", "relative"];

/** The Enter key in a field that does not need it for itself, as a list of suggestions does. */
const endsTyping = (event: KeyboardEvent) =>
  event.key === "Enter" &&
  !event.repeat &&
  !event.nativeEvent.isComposing &&
  !event.defaultPrevented &&
  event.target instanceof HTMLInputElement &&
  !event.target.list &&
  !["checkbox", "radio", "file"].includes(event.target.type);

function submitText(settings: FormSettings): string {
  const { variant, part } = settings;
  if (variant === "oneTime") return t("KIV OTRegister");
  if (isRegistration({ settings })) return t("Register");
  if (variant === "invitation" || part === "password") return t("Save New Password");
  return variant === "completion" ? t("Proceed") : t("Save");
}

type Form = ReturnType<typeof useProfileForm>;

interface PartProps {
  form: Form;
  section: FormSection;
  /** Those behind "Add more" instead of those in front of it. */
  isLater?: boolean;
}

/** The fields of one section with what belongs to them; nothing when the clinic asks nothing here. */
function Part({ form, section, isLater = false }: PartProps) {
  const { context, values, errors, change, password, passwordKind } = form;
  const fields = form.fields.filter(
    (field) =>
      field.section === section && form.later.includes(field.name) === isLater && !isOnlyRead(context.settings, field),
  );
  const hasPassword = section === "password" && passwordKind !== "none" && !isLater;
  const { variant } = context.settings;
  // Those that ask little at first need titles only where the fields do not say by themselves what is asked.
  const isShort = isRegistration(context) || variant === "relative" || BRIEF.includes(variant);
  const isTitled = isLater || !isShort || ALWAYS_TITLED.includes(section);
  const title = sectionTitles[section];
  if (fields.length === 0 && !hasPassword) return null;
  return (
    <FormPart fields={fields} title={isTitled && title && context.settings.part !== "password" ? t(title) : undefined}>
      {fields.map((field) => (
        <FieldInput
          key={field.name}
          field={field.kind === "document" ? namedDocument(context, field, values) : field}
          value={values[field.name] ?? ""}
          error={errors[field.name]}
          onChange={(value) => change({ [field.name]: value })}
        />
      ))}
      {section === "document" && taxCodeParts(context).length > 0 && !fields.some(({ isLocked }) => isLocked) && (
        <TaxCodeButton
          values={values}
          onResult={({ code, errors: found }) => (found ? form.showErrors(found) : change({ idnumber: code ?? "" }))}
        />
      )}
      {section === "address" && <AddressSuggestions fields={fields} onChoose={change} />}
      {hasPassword && (
        <PasswordField
          password={password}
          label={variant === "editing" ? t("New Password") : t("Kiv Registration Form Choose Password")}
          hint={passwordKind === "change" ? t("Kiv Patient Enter Password Placeholder") : undefined}
          isLocked={wholeNumber(context.user.cannot_edit) === 1}
          error={errors.password}
        />
      )}
    </FormPart>
  );
}

/** What nobody changes here: only the clinic can, or whoever it is inherited from, in their own details. */
function Known({ form: { context, fields, values }, isInherited }: { form: Form; isInherited: boolean }) {
  const known = fields.flatMap((field) => {
    const value = values[field.name];
    if (!isOnlyRead(context.settings, field) || typeof value !== "string" || !value) return [];
    if ((inheritedText(context, field.name) !== "") !== isInherited) return [];
    const text = field.options?.find((option) => option.value === value)?.label ?? value;
    return [{ name: field.name, label: field.label, text }];
  });
  if (known.length === 0) return null;
  return (
    <FormPart title={t(isInherited ? "Kiv Profile Inherited Contacts" : "Kiv Profile Only Clinic Changes")}>
      <dl className="qv-profile__known">
        {known.map(({ name, label, text }) => (
          <div key={name}>
            <dt>{label}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    </FormPart>
  );
}

/** What may be left out. It opens by itself where something in it was typed or has to be mended. */
function Later({ form }: { form: Form }) {
  const [isOpen, setOpen] = useState(false);
  const { settings } = form.context;
  if (!form.fields.some((field) => form.later.includes(field.name) && !isOnlyRead(settings, field))) return null;
  return (
    <details
      className="qv-profile__later"
      open={isOpen || form.isLaterOpen}
      onToggle={({ currentTarget: { open } }) => {
        setOpen(open);
        if (open) form.showLater();
      }}
    >
      <summary data-e2eid="profile-add-more">{t("Kiv Profile Add More")}</summary>
      <div className="qv-profile__later-parts">
        {SECTIONS.map((section) => (
          <Part key={section} form={form} section={section} isLater />
        ))}
      </div>
    </details>
  );
}

export function SignOutButton() {
  const KIV = useKiv();
  if (!KIV.TM.isMenuPageVisibileForUserRole("logout")) return null;
  return (
    <button type="button" className="qv-button qv-button--secondary" id="logout" onClick={() => KIV.LM.doLogout()}>
      {t("Log Out")}
    </button>
  );
}

function Buttons({ form, props }: { form: Form; props: ProfileFormProps }) {
  const KIV = useKiv();
  const { settings, user, submitLabel, buttons, onCancel } = props;
  const isRegister = isRegistration(props);
  const maySave = isRegister || BRIEF.includes(settings.variant) || wholeNumber(user.cannot_edit) !== 1;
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
          {submitLabel ?? submitText(settings)}
          {form.isSending && <UiSpinner />}
        </button>
      )}
      {buttons}
      {isAboutOthers(props) && (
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
      {settings.variant === "editing" && !settings.part && <SignOutButton />}
    </div>
  );
}

/** The one form of all profile pages. The clinic's policies and the screen's settings say what it asks. */
export function ProfileForm(props: ProfileFormProps) {
  const { settings, user, slots = {} } = props;
  const KIV = useKiv();
  const form = useProfileForm(props);
  const isOfRecord = OF_RECORDS.includes(settings.variant) && !empty(user.id);
  return (
    <form
      id="profileForm"
      className="qv-card qv-profile"
      ref={form.form}
      noValidate
      // Only the button sends: the Enter key ends a word's suggestion on many phones.
      onSubmit={(event) => event.preventDefault()}
      onKeyDown={(event) => {
        // At the desk somebody waits, and staff type from field to field.
        if (!isBackOfficeForm(props) || KIV.config.isMobile() || !endsTyping(event)) return;
        event.currentTarget.querySelector<HTMLElement>("#profile_submitButton")?.click();
      }}
    >
      {slots.top}
      {form.unsaved.length > 0 && (isOfRecord || settings.variant === "newPatient") && (
        <Unsaved labels={isOfRecord ? form.unsaved.map(({ label }) => label) : []} onDiscard={form.discard} />
      )}
      {KIV.getLoggedUser()?.isResourceLoggedIn() && settings.variant === "editing" && <CalendarFeed />}
      {SECTIONS.map((section) => {
        const slot = SLOTS_AFTER[section];
        return (
          <Fragment key={section}>
            {section === "privacy" && <Later form={form} />}
            <Part form={form} section={section} />
            {slot && slots[slot]}
          </Fragment>
        );
      })}
      {slots.beforeButtons}
      <Buttons form={form} props={props} />
      <Known form={form} isInherited={false} />
      <Known form={form} isInherited />
      {slots.end}
    </form>
  );
}
