/*
 * Draws the phone and email inputs for an appointment from values that its parent hands in.
 * ContactsSection decides which inputs exist, and ContactField draws each of them. Typed text goes
 * up through the callbacks and has to come back as new field data, because nothing is stored here.
 */
import { UiFlexBox, UiFormField, UiTextInput, UiTitledSection } from "../../../kit/index.ts";
import type { BookingField } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { getErrorText } from "../summary/field-texts.tsx";

interface ContactsSectionProps {
  /**
   * Undefined leaves the input out; a field without data still appears, as an empty input.
   */
  phone: BookingField | undefined;
  email: BookingField | undefined;
  /** Explains what else the email address is used for. */
  emailDescription?: string | undefined;
  onPhoneChange: (text: string) => void;
  onEmailChange: (text: string) => void;
}

/** Shows the contact fields that the clinic wants, or nothing. */
export function ContactsSection({
  phone,
  email,
  emailDescription,
  onPhoneChange,
  onEmailChange,
}: ContactsSectionProps) {
  // Without this check, the title would stand above an empty box.
  if (!phone && !email) return null;
  return (
    <UiTitledSection title={t("Kiv Resume Specitfy Contact")}>
      <UiFlexBox gap="small">
        {phone && (
          <ContactField field={phone} onChange={onPhoneChange} placeholder={t("Kiv Specify Phone Placeholder")} />
        )}
        {email && (
          <ContactField
            field={email}
            onChange={onEmailChange}
            placeholder={t("Kiv Specify Email Placeholder")}
            description={emailDescription}
          />
        )}
      </UiFlexBox>
    </UiTitledSection>
  );
}

interface ContactFieldProps {
  field: BookingField;
  onChange: (text: string) => void;
  placeholder: string;
  description?: string | undefined;
}

/**
 * Null or undefined data becomes an empty string, so the input does not show the word "null".
 * Phone and email pass the same text key to getErrorText.
 */
const ContactField = ({ field, onChange, placeholder, description }: ContactFieldProps) => (
  <div id={field.id}>
    {/* The title repeats the placeholder, which is hidden if the field is already filled in. */}
    <UiFormField title={placeholder} isRequired={field.required} description={description}>
      <UiTextInput
        placeholder={placeholder}
        value={String(field.data ?? "")}
        onChange={onChange}
        error={getErrorText(field, "Kiv Specify Contact Mandatory")}
      />
    </UiFormField>
  </div>
);
