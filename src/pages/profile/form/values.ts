import { countryName } from "../../../core/formats/countries.ts";
import type { UserFields } from "../../../records/user.ts";
import { twoDigits } from "../../../utilities/numbers.ts";
import { writtenAnswer } from "../../../utilities/person-data.ts";
import { channelsOf } from "../communication.ts";
import { documentTypes } from "./person-fields.ts";
import { type FormContext, isNewPerson, knownGender } from "./policy.ts";
import type { FormField, FormValue, FormValues, FormVariant, Submission } from "./types.ts";

/** The platform stores consents as "1" and "0", and forms send them as ticked or not. */
const isTicked = (value: unknown) => ["1", "true"].includes(String(value));

const plainText = (value: unknown) => (value === undefined || value === null || value === "null" ? "" : String(value));

/** Older records hold the dates of the clinic's own questions in Unix seconds. */
function dateText(value: string, parts: NonNullable<FormField["dateParts"]>): string {
  const isYear = parts.length === 1;
  if (!/^-?\d+$/.test(value) || (isYear && value.length === 4)) return value;
  const date = new Date(Number(value) * 1000);
  const written = { d: twoDigits(date.getDate()), m: twoDigits(date.getMonth() + 1), Y: String(date.getFullYear()) };
  return parts.map((part) => written[part]).join("/");
}

/** What the form shows in place of an answer that the record does not hold. */
export function inheritedText({ settings, user }: Pick<FormContext, "settings" | "user">, name: string): string {
  const record: Record<string, unknown> = { ...user };
  const inherited: Record<string, unknown> = { ...settings.inherited };
  return plainText(record[name]) ? "" : plainText(inherited[name]);
}

function knownText({ settings, user }: Pick<FormContext, "settings" | "user">, name: string): string {
  const record: Record<string, unknown> = { ...user };
  const proposed: Record<string, unknown> = { ...settings.proposed };
  return plainText(record[name]) || inheritedText({ settings, user }, name) || plainText(proposed[name]);
}

function startValue({ settings, user }: FormContext, field: FormField): FormValue {
  const record: Record<string, unknown> = { ...user };
  const channels: Record<string, boolean | undefined> = channelsOf(user);
  const isWanted = channels[field.name];
  if (isWanted !== undefined) return isWanted;
  // The front desk has the patient there. What it has of a known one stands in the record.
  if (field.name === "privacy" && settings.variant === "newPatient") return true;
  if (field.kind === "consent" || field.kind === "switch") return isTicked(record[field.name]);
  const text = knownText({ settings, user }, field.name);
  if (field.name === "country") return countryName(text);
  if (field.name === "gender") return knownGender(text);
  return field.kind === "date" ? dateText(text, field.dateParts ?? []) : text;
}

/** What the form shows before anybody has typed. */
export function startValues(context: FormContext, fields: readonly FormField[]): FormValues {
  const values = Object.fromEntries(fields.map((field) => [field.name, startValue(context, field)]));
  const [first] = documentTypes(context);
  return "idtype" in values && !values.idtype ? { ...values, idtype: first?.value ?? "" } : values;
}

const isBlank = (value: FormValue | undefined) => typeof value === "string" && !value.trim();

/** Type and number are one answer: neither says anything without the other. */
function documentOf(context: FormContext, values: FormValues, idnumber: FormValue): FormValues {
  // An invited person types the number alone, to prove who they are.
  if (!("idnumber" in values) || context.settings.variant === "invitation") return {};
  if (!idnumber) return { idtype: "", idnumber: "" };
  return { idtype: values.idtype ?? documentTypes(context)[0]?.value ?? "", idnumber };
}

/** Screens that do not ask for the consent presuppose it. */
const WITH_SILENT_CONSENT: FormVariant[] = ["completion", "relative"];
const CHANGES_A_RECORD: FormVariant[] = ["editing", "completion", "relative"];

export function submission(
  context: FormContext,
  fields: readonly FormField[],
  values: FormValues,
  before: FormValues,
): Submission {
  const { variant } = context.settings;
  const clearsByNull = CHANGES_A_RECORD.includes(variant);
  const prefix = context.KIV.config.getInstanceConfig("defaultPrefix");
  const writtenText = (name: string, typed: string) => {
    // A known person's answer that nobody has changed stays as the clinic has written it.
    const isKept = typed.trim() === String(before[name] ?? "").trim() && !isNewPerson(context);
    return isKept ? typed.trim() : writtenAnswer(name, typed, prefix);
  };
  const written = (field: FormField): FormValue => {
    const typed = values[field.name] ?? "";
    const value = typeof typed === "string" ? writtenText(field.name, typed) : typed;
    if (field.name === "country" && value === startValue(context, field)) return knownText(context, "country");
    return clearsByNull && field.name.startsWith("custom_") && isBlank(value) ? "null" : value;
  };
  const document = documentOf(context, values, writtenText("idnumber", String(values.idnumber ?? "")));
  const isChanged = (name: string) => String(values[name] ?? "").trim() !== String(before[name] ?? "").trim();
  const ofFields = (wanted: readonly FormField[]) =>
    Object.fromEntries(wanted.map((field) => [field.name, written(field)]));

  const isUnanswered = ({ kind, name }: FormField) =>
    kind === "choice" && isBlank(values[name]) && isBlank(before[name] ?? "");
  const isInherited = ({ name }: FormField) => inheritedText(context, name) !== "" && !isChanged(name);
  const changed = fields.filter(({ name }) => isChanged(name));
  const isDocumentChanged = isChanged("idnumber") || (isChanged("idtype") && !isBlank(values.idnumber));
  const { idtype: _type, idnumber: _number, ...others } = ofFields(changed);
  return {
    values: {
      ...ofFields(fields.filter((field) => !isUnanswered(field) && !isInherited(field))),
      ...document,
      ...(WITH_SILENT_CONSENT.includes(variant) && { privacy: true }),
    },
    changes: { ...others, ...(isDocumentChanged && document) },
  };
}

/** The form's answers as a person's record holds them, for the signed-in user after a save. */
export const asRecord = (values: FormValues): UserFields =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === "boolean" ? (value ? "1" : "0") : plainText(value),
    ]),
  );
