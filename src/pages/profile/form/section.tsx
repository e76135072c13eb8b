/*
 * Maps the form's sections to their titles and renders a group of fields, with a heading only if a
 * title is given.
 */
import { type ReactNode, useId } from "react";
import { phraseKeys } from "../../../phrases/translator.ts";
import type { FormSection } from "./types.ts";

export const sectionTitles: Record<FormSection, string | undefined> = phraseKeys({
  name: "Name",
  contacts: "Contacts",
  channels: "KIV Channel Choice",
  personal: "Personal Informations",
  document: "Kiv Profile Documents Title",
  address: "KIV Address",
  payment: "KIV Prefs Payment",
  additional: "Kiv Profile Additional Info",
  invoice: "Invoice Info",
  password: "e_password",
  survey: "Kiv Registration Inquiry",
  privacy: "Privacy",
});

/** Fields that belong together, under their title. */
export function FormPart({ title, children }: { title?: string; children: ReactNode }) {
  // Ties the heading to the section as its accessible name. `useId` keeps it unique when several
  // parts share a page, and as a hook it must run even without a title.
  const id = useId();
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
      <div className="qv-profile__fields">{children}</div>
    </section>
  );
}
