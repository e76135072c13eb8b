import { UiFlexBox, UiFormField, UiTextInput, UiTitledSection } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { BookingField } from "../../../visit/store/index.ts";
import { errorOf } from "../summary/field-texts.tsx";

interface ContactsSectionProps {
  phone: BookingField | undefined;
  email: BookingField | undefined;
  /** What else the address is for. */
  aboutEmail?: string | undefined;
  onPhone: (text: string) => void;
  onEmail: (text: string) => void;
}

/** Asks for the contacts that the clinic wants, and for nothing when it wants none. */
export function ContactsSection({ phone, email, aboutEmail, onPhone, onEmail }: ContactsSectionProps) {
  if (!phone && !email) return null;
  return (
    <UiTitledSection title={t("Kiv Resume Specitfy Contact")}>
      <UiFlexBox gap="small">
        {phone && <ContactField field={phone} onChange={onPhone} placeholder={t("Kiv Specify Phone Placeholder")} />}
        {email && (
          <ContactField
            field={email}
            onChange={onEmail}
            placeholder={t("Kiv Specify Email Placeholder")}
            about={aboutEmail}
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
  about?: string | undefined;
}

const ContactField = ({ field, onChange, placeholder, about }: ContactFieldProps) => (
  <div id={field.id}>
    {/* Mostly filled in already, when a placeholder no longer tells what it is. */}
    <UiFormField title={placeholder} isRequired={field.required} description={about}>
      <UiTextInput
        placeholder={placeholder}
        value={String(field.data ?? "")}
        onChange={onChange}
        error={errorOf(field, "Kiv Specify Contact Mandatory")}
      />
    </UiFormField>
  </div>
);
