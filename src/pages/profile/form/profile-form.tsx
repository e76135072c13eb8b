/*
 * Renders the form for a person's data from the state that `useProfileForm` keeps. `ProfileForm`
 * calls that hook and passes its result to the sections, the "Add more" part, the buttons and the
 * read-only lists, so they all work on the same values and errors. An edit goes back through
 * `change`, and the submit button calls `form.submit`. A field has one place at most:
 * `isShownAsText` sends it to the read-only lists, `collapsibleFieldNames` puts it behind "Add
 * more", and otherwise it stands in its own section.
 */
import { Fragment, type KeyboardEvent, useState } from "react";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { PasswordField } from "../password/index.tsx";
import { AddressSuggestions } from "./address-suggestions.tsx";
import { CalendarFeed } from "./calendar-feed.tsx";
import { isShownAsText } from "./collapsible-fields.ts";
import { FieldGroup, SECTION_TITLE_KEYS } from "./field-group.tsx";
import { FieldInput } from "./field-input.tsx";
import { isRegistration, isStaffForm } from "./field-policy.ts";
import { SECTION_ORDER } from "./form-fields.ts";
import { getInheritedText } from "./form-values.ts";
import { goBackFromForm } from "./go-back-from-form.ts";
import { replaceLabelByDocumentType } from "./person-fields.ts";
import { getTaxCodePolicyKeys, TaxCodeButton } from "./tax-code.tsx";
import type { FormSection, FormSettings, FormSlot, FormVariant, ProfileFormProps } from "./types.ts";
import { UnsavedChangesNotice } from "./unsaved-changes-notice.tsx";
import { useProfileForm } from "./use-profile-form.ts";
import "./profile-form.css";

/**
 * Sections that are followed by a screen's own elements. `ProfileForm` places the other slots
 * itself.
 */
const SLOTS_BY_SECTION: Partial<Record<FormSection, FormSlot>> = {
  name: "afterName",
  payment: "afterPayment",
};

/**
 * These variants go without most section titles, and they keep their submit button even if the
 * record's `cannot_edit` is 1.
 */
const SHORT_VARIANTS: FormVariant[] = ["completion", "invitation"];
const SECTIONS_WITH_TITLE_IN_SHORT_FORMS: FormSection[] = ["privacy", "channels"];
/**
 * Forms for existing records. They show a warning if a draft was restored, because its values would look like saved
 * data.
 */
const EXISTING_RECORD_VARIANTS: FormVariant[] = ["patient", "editing", "relative"];

/** Whether Enter was pressed in a text field that does not need this key itself, such as for a list of suggestions. */
const isSubmittingEnter = (event: KeyboardEvent) =>
  event.key === "Enter" &&
  !event.repeat &&
  !event.nativeEvent.isComposing &&
  !event.defaultPrevented &&
  event.target instanceof HTMLInputElement &&
  !event.target.list &&
  !["checkbox", "radio", "file"].includes(event.target.type);

/**
 * The order of the checks decides the label. `oneTime` comes before the general check for
 * registrations, so it keeps its own text whatever that check says of it. For `editing`, the part
 * "password" gives "Save New Password", while "details" or no part falls through to "Save".
 */
function getSubmitLabel(settings: FormSettings): string {
  const { variant, part } = settings;
  if (variant === "oneTime") return t("KIV OTRegister");
  if (isRegistration({ settings })) return t("Register");
  if (variant === "invitation" || part === "password") return t("Save New Password");
  return variant === "completion" ? t("Proceed") : t("Save");
}

/**
 * Derived from the hook, so the components below follow its result without a second declaration.
 */
type Form = ReturnType<typeof useProfileForm>;

interface SectionFieldsProps {
  form: Form;
  section: FormSection;
  /**
   * Whether to show the section's optional fields behind "Add more". By default, the section's other fields are shown.
   */
  isCollapsiblePart?: boolean;
}

/** Shows the fields of one section, or nothing if there are none. */
function SectionFields({ form, section, isCollapsiblePart = false }: SectionFieldsProps) {
  const { context, values, errors, change, password, passwordKind } = form;
  // A section is rendered twice, once in the main form and once behind "Add more". Comparing with
  // `isCollapsiblePart` splits its fields between the two, so that no field appears in both.
  const fields = form.fields.filter(
    (field) =>
      field.section === section &&
      form.collapsibleFieldNames.includes(field.name) === isCollapsiblePart &&
      !isShownAsText(context.settings, field),
  );
  // The password is not one of `form.fields`, so the filter above cannot place it. Without the
  // last condition it would appear a second time behind "Add more".
  const hasPasswordField = section === "password" && passwordKind !== "none" && !isCollapsiblePart;
  const { variant } = context.settings;
  // Short forms have titles only for sections whose fields do not explain themselves.
  const isShortForm = isRegistration(context) || variant === "relative" || SHORT_VARIANTS.includes(variant);
  // In a `relative` form, for example, "name" gets no title but "privacy" does. Behind "Add more"
  // each section asks for its title, because fields of different sections follow each other there.
  // The part "password" drops titles altogether, further down.
  const hasTitle = isCollapsiblePart || !isShortForm || SECTIONS_WITH_TITLE_IN_SHORT_FORMS.includes(section);
  const title = SECTION_TITLE_KEYS[section];
  // A password section may have no fields in the list and must still be rendered for its input.
  // Other sections without fields would leave a lone title.
  if (fields.length === 0 && !hasPasswordField) return null;
  return (
    <FieldGroup
      fields={fields}
      title={hasTitle && title && context.settings.part !== "password" ? t(title) : undefined}
    >
      {fields.map((field) => (
        <FieldInput
          key={field.name}
          field={field.kind === "document" ? replaceLabelByDocumentType(context, field, values) : field}
          value={values[field.name] ?? ""}
          error={errors[field.name]}
          onChange={(value) => change({ [field.name]: value })}
        />
      ))}
      {section === "document" &&
        getTaxCodePolicyKeys(context).length > 0 &&
        !fields.some(({ isLocked }) => isLocked) && (
          <TaxCodeButton
            values={values}
            onResult={({ code, errors: taxCodeErrors }) =>
              taxCodeErrors ? form.showErrors(taxCodeErrors) : change({ idnumber: code ?? "" })
            }
          />
        )}
      {section === "address" && <AddressSuggestions fields={fields} onChoose={change} />}
      {hasPasswordField && (
        <PasswordField
          password={password}
          label={variant === "editing" ? t("New Password") : t("Kiv Registration Form Choose Password")}
          hint={passwordKind === "change" ? t("Kiv Patient Enter Password Placeholder") : undefined}
          isLocked={toInteger(context.user.cannot_edit) === 1}
          error={errors.password}
        />
      )}
    </FieldGroup>
  );
}

/**
 * Shows values that cannot be changed here, because only the clinic can, or because they are inherited from the account
 * holder.
 */
function ReadOnlyFields({ form: { context, fields, values }, isInherited }: { form: Form; isInherited: boolean }) {
  // Each field adds one entry or none. The form renders this list twice with opposite
  // `isInherited`, so a value appears under exactly one of the two titles.
  const readOnlyValues = fields.flatMap((field) => {
    const value = values[field.name];
    // Leaves out checkbox values, which are booleans, and empty texts, which would show a label
    // with nothing beside it.
    if (!isShownAsText(context.settings, field) || typeof value !== "string" || !value) return [];
    if ((getInheritedText(context, field.name) !== "") !== isInherited) return [];
    // The value of a choice is a code, so its label is shown instead. A value that matches no
    // option is shown as it is.
    const text = field.options?.find((option) => option.value === value)?.label ?? value;
    return [{ name: field.name, label: field.label, text }];
  });
  if (readOnlyValues.length === 0) return null;
  return (
    <FieldGroup title={t(isInherited ? "Kiv Profile Inherited Contacts" : "Kiv Profile Only Clinic Changes")}>
      <dl className="qv-profile__known">
        {readOnlyValues.map(({ name, label, text }) => (
          <div key={name}>
            <dt>{label}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    </FieldGroup>
  );
}

/** The optional fields behind "Add more". Opens automatically if one of them has a typed value or an error. */
function CollapsibleFields({ form }: { form: Form }) {
  // Holds what the user last did with the element. The form's own `isCollapsiblePartOpen` can open
  // it as well.
  const [isOpen, setOpen] = useState(false);
  const { settings } = form.context;
  // Uses the same conditions as `SectionFields`, across all sections, so that "Add more" never
  // opens onto nothing.
  if (!form.fields.some((field) => form.collapsibleFieldNames.includes(field.name) && !isShownAsText(settings, field)))
    return null;
  return (
    <details
      className="qv-profile__later"
      open={isOpen || form.isCollapsiblePartOpen}
      onToggle={({ currentTarget: { open } }) => {
        // Browsers also fire this event when the `open` attribute changes from code, so the local
        // state follows an opening that came from the form.
        setOpen(open);
        // The form is told of an opening only. Closing changes just the local state.
        if (open) form.showCollapsiblePart();
      }}
    >
      <summary data-e2eid="profile-add-more">{t("Kiv Profile Add More")}</summary>
      <div className="qv-profile__later-parts">
        {SECTION_ORDER.map((section) => (
          <SectionFields key={section} form={form} section={section} isCollapsiblePart />
        ))}
      </div>
    </details>
  );
}

export function SignOutButton() {
  const KIV = useKiv();
  // The button depends on the same check as a menu page named "logout", so a role without that
  // page does not get it here either.
  if (!KIV.TM.isMenuPageVisibileForUserRole("logout")) return null;
  return (
    <button type="button" className="qv-button qv-button--secondary" id="logout" onClick={() => KIV.LM.doLogout()}>
      {t("Log Out")}
    </button>
  );
}

function FormButtons({ form, props }: { form: Form; props: ProfileFormProps }) {
  const KIV = useKiv();
  const { settings, user, submitLabel, buttons, onCancel } = props;
  const isRegisterForm = isRegistration(props);
  // With `cannot_edit` 1, an `editing` form has no submit button, but a `completion` form keeps
  // it, because the user was sent there to fill in missing data.
  const canSave = isRegisterForm || SHORT_VARIANTS.includes(settings.variant) || toInteger(user.cannot_edit) !== 1;
  // While sending, the submit button is marked with `aria-disabled` instead of `disabled`. It
  // therefore keeps the keyboard focus, and a click still reaches `form.submit`.
  return (
    <div className="qv-profile__buttons">
      {canSave && (
        <button
          type="button"
          id="profile_submitButton"
          className="qv-button qv-button--primary submit"
          aria-disabled={form.isSending || undefined}
          aria-busy={form.isSending || undefined}
          onClick={() => form.submit()}
          data-e2eid={isRegisterForm ? "profile-register-button" : "profile-update-button"}
        >
          {submitLabel ?? getSubmitLabel(settings)}
          {form.isSending && <UiSpinner />}
        </button>
      )}
      {buttons}
      {(isStaffForm(props) || settings.variant === "relative") && (
        <button
          type="button"
          className="qv-button qv-button--secondary"
          onClick={() => {
            // Must come before the navigation, while the form is still on the screen. The notice
            // about unsaved changes uses the same function.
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

/**
 * The form for the data of a person, used by the registration, the profile, family members and staff. Its fields depend
 * on the clinic's policies and the screen's settings.
 */
export function ProfileForm(props: ProfileFormProps) {
  const { settings, user, slots = {} } = props;
  const KIV = useKiv();
  const form = useProfileForm(props);
  // The variant alone is not enough, because `relative` is used for new and existing family
  // members. A new one has no id and gets no notice. `newPatient` gets the notice too, but without
  // the list of changed fields.
  const isExistingRecord = EXISTING_RECORD_VARIANTS.includes(settings.variant) && !empty(user.id);
  return (
    <form
      id="profileForm"
      className="qv-card qv-profile"
      ref={form.form}
      noValidate
      // Prevents the browser from submitting the form with Enter, because on many phones Enter accepts a suggested
      // word.
      onSubmit={(event) => event.preventDefault()}
      onKeyDown={(event) => {
        // On desktop, staff can submit with Enter, because they type quickly while a patient waits.
        if (!isStaffForm(props) || KIV.config.isMobile() || !isSubmittingEnter(event)) return;
        // Clicks the button instead of calling `form.submit`, so that Enter can do no more than
        // the button. If the record cannot be saved, the button is not rendered and nothing
        // happens.
        event.currentTarget.querySelector<HTMLElement>("#profile_submitButton")?.click();
      }}
    >
      {slots.top}
      {form.unsavedFields.length > 0 && (isExistingRecord || settings.variant === "newPatient") && (
        <UnsavedChangesNotice
          labels={isExistingRecord ? form.unsavedFields.map(({ label }) => label) : []}
          onDiscard={form.discard}
        />
      )}
      {KIV.getLoggedUser()?.isResourceLoggedIn() && settings.variant === "editing" && <CalendarFeed />}
      {SECTION_ORDER.map((section) => {
        const slot = SLOTS_BY_SECTION[section];
        // "Add more" stands directly before the privacy section, so the optional fields come ahead
        // of the consents. A slot follows its section even if that section renders nothing.
        return (
          <Fragment key={section}>
            {section === "privacy" && <CollapsibleFields form={form} />}
            <SectionFields form={form} section={section} />
            {slot && slots[slot]}
          </Fragment>
        );
      })}
      {slots.beforeButtons}
      <FormButtons form={form} props={props} />
      <ReadOnlyFields form={form} isInherited={false} />
      <ReadOnlyFields form={form} isInherited />
      {slots.end}
    </form>
  );
}
