/*
 * Lays out form fields as a page section with an optional heading, and holds the translation keys
 * for the titles of the sections. `FieldGroup` does not look up these keys itself: it renders the
 * title that it receives.
 */
import { type ReactNode, useId } from "react";
import { joinClasses } from "../../../kit/element-props.ts";
import { declareTranslationKeys } from "../../../translations/translator.ts";
import type { FormField, FormSection } from "./types.ts";

/**
 * The type demands an entry for each `FormSection`, but allows undefined as its value.
 */
export const SECTION_TITLE_KEYS: Record<FormSection, string | undefined> = declareTranslationKeys({
  name: "Name",
  contacts: "Contacts",
  channels: "KIV Channel Choice",
  personal: "Personal Informations",
  document: "Kiv Profile Documents Title",
  address: "KIV Address",
  payment: "KIV Prefs Payment",
  additional: "Additional Info: of a person",
  invoice: "Invoice Info",
  password: "e_password",
  survey: "Kiv Registration Inquiry",
  privacy: "Privacy",
});

interface FieldGroupProps {
  title?: string;
  children: ReactNode;
  /**
   * Only used to detect an address. The inputs themselves come in as `children`.
   */
  fields?: readonly FormField[];
}

export function FieldGroup({ title, children, fields }: FieldGroupProps) {
  const id = useId();
  // A single address field is enough to give the whole group the address layout.
  const isAddress = fields?.some(({ section }) => section === "address");
  return (
    <section
      className={title ? "qv-profile__section" : "qv-profile__section qv-profile__section--untitled"}
      aria-labelledby={title && id}
    >
      {title && (
        <h2 id={id} className="qv-profile__heading">
          {title}
        </h2>
      )}
      <div className={joinClasses("qv-profile__fields", isAddress && "qv-profile__fields--address")}>{children}</div>
    </section>
  );
}
