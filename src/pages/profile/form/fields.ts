import { channelFields, consentFields } from "./consent-fields.ts";
import { ownFields } from "./own-questions.ts";
import { personFields } from "./person-fields.ts";
import type { FormContext } from "./policy.ts";
import type { FormField, FormSection, FormVariant } from "./types.ts";

/** In the order of the form. */
export const SECTIONS: FormSection[] = [
  "name",
  "contacts",
  "channels",
  "personal",
  "document",
  "address",
  "payment",
  "additional",
  "invoice",
  "password",
  "survey",
  "privacy",
];

/** The browser knows its user's data, which would be wrong here. */
const ABOUT_OTHERS: FormVariant[] = ["relative", "newPatient", "patient"];

/** Every question that the clinic's settings, the record and the screen leave in the form. */
export function formFields(context: FormContext): FormField[] {
  const { settings } = context;
  const fields = [
    ...personFields(context),
    ...channelFields(context),
    ...(settings.extraFields ?? []),
    ...consentFields(context),
    ...ownFields(context),
  ];
  const isAboutOthers = ABOUT_OTHERS.includes(settings.variant);
  return fields
    .map((field) => (isAboutOthers ? { ...field, autoComplete: undefined } : field))
    .sort((one, other) => SECTIONS.indexOf(one.section) - SECTIONS.indexOf(other.section));
}
