import { fieldError } from "../validation/index.ts";
import { channelFields, consentFields } from "./consent-fields.ts";
import { ownFields } from "./own-questions.ts";
import { personFields } from "./person-fields.ts";
import { type FormContext, isAboutOthers } from "./policy.ts";
import type { FormField, FormSection } from "./types.ts";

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

/** An identity provider may know an address that would be refused here, and nobody could go on with it. */
function isUnusable({ KIV, settings, user }: FormContext, field: FormField): boolean {
  if (settings.variant !== "signOn" || !["email", "postcode"].includes(field.kind)) return false;
  const value = String((user as Record<string, unknown>)[field.name] ?? "");
  return (
    fieldError(KIV, { ...field, isLocked: false }, value, { isRelative: false, country: user.country }) !== undefined
  );
}

/** Every question that the clinic's settings, the record and the screen leave in the form. */
export function formFields(context: FormContext): FormField[] {
  const { settings } = context;
  if (settings.part === "password") return [];
  const fields = [
    ...personFields(context),
    ...channelFields(context),
    ...(settings.extraFields ?? []),
    ...consentFields(context),
    ...ownFields(context),
  ];
  return fields
    .map((field) => (isAboutOthers(context) ? { ...field, autoComplete: undefined } : field))
    .map((field) => (field.isLocked && isUnusable(context, field) ? { ...field, isLocked: false } : field))
    .sort((one, other) => SECTIONS.indexOf(one.section) - SECTIONS.indexOf(other.section));
}
