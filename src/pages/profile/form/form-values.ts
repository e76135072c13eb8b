import { getCountryName } from "../../../core/formats/countries.ts";
import type { UserFields } from "../../../records/user.ts";
import { formatTwoDigits } from "../../../utilities/numbers.ts";
import { normalizeFieldValue } from "../../../utilities/person-data.ts";
import { getCommunicationChannels } from "../communication-channels.ts";
import { type FormContext, isNewPerson, normalizeGender } from "./field-policy.ts";
import { documentTypes } from "./person-fields.ts";
import type { FormField, FormValue, FormValues, FormVariant, Submission } from "./types.ts";

/** Whether a consent is given or a switch is on. The platform stores "1" and "0", while forms send booleans. */
const isConsentGiven = (value: unknown) => ["1", "true"].includes(String(value));

const toText = (value: unknown) => (value === undefined || value === null || value === "null" ? "" : String(value));

/**
 * Formats a date in one of the clinic's own fields, which older records store as Unix time in seconds. Returns other
 * texts unchanged.
 */
function formatStoredDate(value: string, parts: NonNullable<FormField["dateParts"]>): string {
  const isYear = parts.length === 1;
  if (!/^-?\d+$/.test(value) || (isYear && value.length === 4)) return value;
  const date = new Date(Number(value) * 1000);
  const dateTexts = {
    d: formatTwoDigits(date.getDate()),
    m: formatTwoDigits(date.getMonth() + 1),
    Y: String(date.getFullYear()),
  };
  return parts.map((datePart) => dateTexts[datePart]).join("/");
}

/** Returns the account holder's value of a field if the record itself has no value. Otherwise returns an empty text. */
export function getInheritedText({ settings, user }: Pick<FormContext, "settings" | "user">, name: string): string {
  const record: Record<string, unknown> = { ...user };
  const inherited: Record<string, unknown> = { ...settings.inheritedValues };
  return toText(record[name]) ? "" : toText(inherited[name]);
}

function getInitialText({ settings, user }: Pick<FormContext, "settings" | "user">, name: string): string {
  const record: Record<string, unknown> = { ...user };
  const proposed: Record<string, unknown> = { ...settings.proposedValues };
  return toText(record[name]) || getInheritedText({ settings, user }, name) || toText(proposed[name]);
}

function getInitialValue({ settings, user }: FormContext, field: FormField): FormValue {
  const record: Record<string, unknown> = { ...user };
  const channels: Record<string, boolean | undefined> = getCommunicationChannels(user);
  const isChannelEnabled = channels[field.name];
  if (isChannelEnabled !== undefined) return isChannelEnabled;
  // Ticks the privacy consent for a new patient, because staff confirm it while the patient is present. For existing
  // patients, the record contains the value.
  if (field.name === "privacy" && settings.variant === "newPatient") return true;
  if (field.kind === "consent" || field.kind === "switch") return isConsentGiven(record[field.name]);
  const text = getInitialText({ settings, user }, field.name);
  if (field.name === "country") return getCountryName(text);
  if (field.name === "gender") return normalizeGender(text);
  return field.kind === "date" ? formatStoredDate(text, field.dateParts ?? []) : text;
}

/** Returns the values of the form before the user types anything. */
export function getInitialValues(context: FormContext, fields: readonly FormField[]): FormValues {
  const values = Object.fromEntries(fields.map((field) => [field.name, getInitialValue(context, field)]));
  const [firstType] = documentTypes(context);
  return "idtype" in values && !values.idtype ? { ...values, idtype: firstType?.value ?? "" } : values;
}

const isBlank = (value: FormValue | undefined) => typeof value === "string" && !value.trim();

/** Returns type and number of a document together, because one is useless without the other. */
function getDocumentValues(context: FormContext, values: FormValues, idnumber: FormValue): FormValues {
  // Adds no document type in an invitation, because the user only types the number to confirm their identity.
  if (!("idnumber" in values) || context.settings.variant === "invitation") return {};
  if (!idnumber) return { idtype: "", idnumber: "" };
  return { idtype: values.idtype ?? documentTypes(context)[0]?.value ?? "", idnumber };
}

/** These forms have no field for the privacy consent, but the platform requires it. */
const VARIANTS_WITH_IMPLIED_CONSENT: FormVariant[] = ["completion", "relative"];
const VARIANTS_THAT_CLEAR_BY_NULL: FormVariant[] = ["editing", "completion", "relative"];

export function createSubmission(
  context: FormContext,
  fields: readonly FormField[],
  values: FormValues,
  initialValues: FormValues,
): Submission {
  const { variant } = context.settings;
  const clearsByNull = VARIANTS_THAT_CLEAR_BY_NULL.includes(variant);
  const prefix = context.KIV.config.getInstanceConfig("defaultPrefix");
  const normalizeText = (name: string, typedText: string) => {
    // Keeps the clinic's spelling of a value that the user has not changed.
    const isUnchangedText = typedText.trim() === String(initialValues[name] ?? "").trim() && !isNewPerson(context);
    return isUnchangedText ? typedText.trim() : normalizeFieldValue(name, typedText, prefix);
  };
  const getSubmittedValue = (field: FormField): FormValue => {
    const typedValue = values[field.name] ?? "";
    const value = typeof typedValue === "string" ? normalizeText(field.name, typedValue) : typedValue;
    if (field.name === "country" && value === getInitialValue(context, field))
      return getInitialText(context, "country");
    return clearsByNull && field.name.startsWith("custom_") && isBlank(value) ? "null" : value;
  };
  const documentValues = getDocumentValues(context, values, normalizeText("idnumber", String(values.idnumber ?? "")));
  const isChanged = (name: string) => String(values[name] ?? "").trim() !== String(initialValues[name] ?? "").trim();
  const getValues = (selectedFields: readonly FormField[]) =>
    Object.fromEntries(selectedFields.map((field) => [field.name, getSubmittedValue(field)]));

  const isEmptyChoice = ({ kind, name }: FormField) =>
    kind === "choice" && isBlank(values[name]) && isBlank(initialValues[name] ?? "");
  const isInheritedValue = ({ name }: FormField) => getInheritedText(context, name) !== "" && !isChanged(name);
  const changedFields = fields.filter(({ name }) => isChanged(name));
  const isDocumentChanged = isChanged("idnumber") || (isChanged("idtype") && !isBlank(values.idnumber));
  const { idtype: _type, idnumber: _number, ...otherChanges } = getValues(changedFields);
  return {
    values: {
      ...getValues(fields.filter((field) => !isEmptyChoice(field) && !isInheritedValue(field))),
      ...documentValues,
      ...(VARIANTS_WITH_IMPLIED_CONSENT.includes(variant) && { privacy: true }),
    },
    changes: { ...otherChanges, ...(isDocumentChanged && documentValues) },
  };
}

/**
 * Converts the form's values into the format of the user record: checkboxes become "1" or "0", and "null" becomes an
 * empty text.
 */
export const toUserRecord = (values: FormValues): UserFields =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === "boolean" ? (value ? "1" : "0") : toText(value),
    ]),
  );
