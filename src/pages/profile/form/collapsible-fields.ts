import { empty } from "../../../utilities/emptiness.ts";
import { type FormContext, isRegistration } from "./field-policy.ts";
import { getTaxCodePolicyKeys } from "./tax-code.tsx";
import type { FormField, FormSettings } from "./types.ts";

/**
 * Returns the names of the optional, empty fields behind "Add more". Fields that belong together, such as an address,
 * are not separated. Consents are always visible.
 */
export function getCollapsibleFieldNames(context: FormContext, fields: readonly FormField[]): string[] {
  // Other forms show all fields: staff copy everything from paper, and short forms only contain missing fields.
  if (!isRegistration(context) && !["editing", "relative"].includes(context.settings.variant)) return [];
  const record: Record<string, unknown> = { ...context.user };
  const inputFields = fields.filter(({ kind }) => kind !== "consent" && kind !== "switch");
  const requiredOrFilledKeys = new Set(
    inputFields
      .filter(({ isRequired, isLocked, name }) => (isRequired && !isLocked) || !empty(record[name]))
      .map(({ key }) => key),
  );
  const taxCodeKeys = requiredOrFilledKeys.has("kivIdnumber") ? getTaxCodePolicyKeys(context) : [];
  return inputFields
    .filter(({ key }) => !requiredOrFilledKeys.has(key) && !taxCodeKeys.includes(key))
    .map(({ name }) => name);
}

/** Whether a field is shown as text instead of an input, because the user cannot change it here. */
export const isShownAsText = ({ part }: FormSettings, { isLocked }: FormField): boolean =>
  part === "details" && isLocked;
