import { getFieldError } from "../validation/index.ts";
import { createChannelFields, createConsentFields } from "./consent-fields.ts";
import { createCustomFields } from "./custom-fields.ts";
import { type FormContext, isAboutFamilyMember, isStaffForm } from "./field-policy.ts";
import { createPersonFields } from "./person-fields.ts";
import type { FormField, FormSection } from "./types.ts";

export const SECTION_ORDER: FormSection[] = [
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

/**
 * Whether a locked email address or postal code from an identity provider is invalid here. The field is then unlocked,
 * because the user could not continue otherwise.
 */
function isInvalidFromProvider({ KIV, settings, user }: FormContext, field: FormField): boolean {
  if (settings.variant !== "signOn" || !["email", "postcode"].includes(field.kind)) return false;
  const value = String((user as Record<string, unknown>)[field.name] ?? "");
  return (
    getFieldError(KIV, { ...field, isLocked: false }, value, { isRelative: false, country: user.country }) !== undefined
  );
}

/**
 * Returns the fields of the form in the order of its sections. Leaves out the password, which has its own component.
 */
export function getFormFields(context: FormContext): FormField[] {
  const { settings } = context;
  if (settings.part === "password") return [];
  const fields = [
    ...createPersonFields(context),
    ...createChannelFields(context),
    ...(settings.extraFields ?? []),
    ...createConsentFields(context),
    ...createCustomFields(context),
  ];
  // Turns the autofill off in forms about other people, because the browser would fill in the user's own data.
  const hasAutofill = !isStaffForm(context) && !isAboutFamilyMember(context);
  return fields
    .map((field) => (hasAutofill ? field : { ...field, autoComplete: undefined }))
    .map((field) => (field.isLocked && isInvalidFromProvider(context, field) ? { ...field, isLocked: false } : field))
    .sort((field, otherField) => SECTION_ORDER.indexOf(field.section) - SECTION_ORDER.indexOf(otherField.section));
}
