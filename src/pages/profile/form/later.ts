import { empty } from "../../../utilities/emptiness.ts";
import { type FormContext, isRegistration } from "./policy.ts";
import { taxCodeParts } from "./tax-code.tsx";
import type { FormField, FormSettings } from "./types.ts";

/**
 * The questions that wait behind "Add more": nobody has to answer them, and nobody has. Parts of one answer, such as an
 * address or what a tax code follows from, stay together, and nothing is agreed to out of sight.
 */
export function askedLater(context: FormContext, fields: readonly FormField[]): string[] {
  // The front desk fills in what it has on paper, and short lists hold only what is missing.
  if (!isRegistration(context) && !["editing", "relative"].includes(context.settings.variant)) return [];
  const record: Record<string, unknown> = { ...context.user };
  const questions = fields.filter(({ kind }) => kind !== "consent" && kind !== "switch");
  const first = new Set(
    questions
      .filter(({ isRequired, isLocked, name }) => (isRequired && !isLocked) || !empty(record[name]))
      .map(({ key }) => key),
  );
  const beside = first.has("kivIdnumber") ? taxCodeParts(context) : [];
  return questions.filter(({ key }) => !first.has(key) && !beside.includes(key)).map(({ name }) => name);
}

/** Where the details of somebody known are changed, what only the clinic can change is read and not shown as a field. */
export const isOnlyRead = ({ part }: FormSettings, { isLocked }: FormField): boolean => part === "details" && isLocked;
