import { type Fields, isRecord } from "./fields.ts";
import type { Envelope } from "./responses.ts";

/**
 * The platform's contract allows several forms for flags and empty fields: a number, a text, null or no field at all.
 * The record's id selects the form, so that the app meets all of them and every run gives the same result.
 */
const fieldVariants = ["numbers", "texts", "missing", "null"] as const;

type FieldVariant = (typeof fieldVariants)[number];

const getFieldVariant = (id: string): FieldVariant =>
  fieldVariants[Number.parseInt(id, 10) % fieldVariants.length] ?? "numbers";

const splitNames = (names: string) => names.split(/\s+/).filter(Boolean);

interface VariedFieldNames {
  /** Names of fields with a number, separated by blanks. 0 means off. */
  flags: string;
  /** Names of fields that may be missing when they are empty. */
  optional: string;
}

export const defineRecordVariation = ({ flags, optional }: VariedFieldNames) => {
  const [flagNames, optionalNames] = [new Set(splitNames(flags)), new Set(splitNames(optional))];
  return (id: string, record: Fields): Fields => {
    const fieldVariant = getFieldVariant(id);
    const createFieldEntries = ([name, value]: [string, unknown]): [string, unknown][] => {
      const isOff = flagNames.has(name) && value === 0;
      const isBlank = value === "" || value === null || value === undefined;
      if (fieldVariant === "texts" && flagNames.has(name) && value !== null) return [[name, String(value)]];
      if (fieldVariant === "missing" && (isOff || (isBlank && optionalNames.has(name)))) return [];
      if (fieldVariant === "null" && (isOff || isBlank)) return [[name, null]];
      return [[name, value]];
    };
    return Object.fromEntries(Object.entries(record).flatMap(createFieldEntries));
  };
};

const trueForms = [1, "1", true, "true"];
const falseForms = [0, "0", "", null, false, undefined];

/** Matches the names of fields that are only true or false. A missing field means false. */
const flagNamePattern =
  /^(is_(cancellable|reschedulable|machine|expired|(on|sso|saml|spid).*|(operator_)?(kiv_)?allowed.*)|.*[hH]idden.*|isAuxiliary|isActivityWebTitle|show(Notices|Checkin.*(Page|App))|kivClients.*|(?!deferred_cancel).*_?(disabled|enabled)|reserved|resource_is_machine|resources_privacy_review|fallbacked|expired|onetime)$/;

/**
 * Returns a number that selects how a record's fields are written. It depends only on the record's id and its position
 * in the list, so every run gives the same result.
 */
const getVariantNumber = (record: Fields, position: number): number => {
  const [, id] = Object.entries(record).find(([name, value]) => name.endsWith("id") && Number(value) > 0) ?? [];
  return Math.floor(Number(id ?? 0)) + Math.floor(position / 2);
};

/**
 * Writes lists with an odd number of items as objects whose keys have a gap, {"0": a, "2": b, "3": c}, as PHP does
 * after an item was removed.
 */
const varyList = (list: unknown[]): unknown => {
  const items = list.map(varyRecordOrList);
  if (items.length % 2 === 0) return items;
  const isFirstPositionMissing = items.length === 1;
  return Object.fromEntries(
    items.map((item, position) => [position + Number(isFirstPositionMissing || position > 0), item]),
  );
};

const varyField = (name: string, value: unknown, form: number): unknown => {
  const isYesOrNo = ["0", "1"].includes(String(value)) && flagNamePattern.test(name);
  if (isYesOrNo) {
    const forms = Number(value) ? trueForms : falseForms;
    return forms[(form + name.length) % forms.length];
  }
  const isId = name.endsWith("id") && typeof value === "string" && /^[1-9]\d{0,8}$/.test(value);
  if (isId) return form % 2 ? value : Number(value);
  if (typeof value === "number") return form % 2 ? String(value) : value;
  return varyRecordOrList(value, 0);
};

const varyRecordOrList = (value: unknown, position: number): unknown => {
  if (Array.isArray(value)) return varyList(value);
  if (!isRecord(value)) return value;
  const form = getVariantNumber(value, position);
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, varyField(name, field, form)]));
};

/** Returns some lists without the `results` record around them, depending on their length. */
const varyResultsWrapper = (value: unknown): unknown => {
  if (!isRecord(value) || Object.keys(value).length !== 1 || !Array.isArray(value.results)) return value;
  return value.results.length % 4 > 1 ? value.results : value;
};

const emptyListForms = [{}, "", null];

/**
 * Writes lists in settings as records with numbered fields, empty records as empty lists, and empty lists as {}, "" or
 * null.
 */
const varySetting = (name: string, value: unknown): unknown => {
  if (typeof value !== "object" || value === null) return value;
  if (Object.keys(value).length === 0)
    return Array.isArray(value) ? emptyListForms[name.length % emptyListForms.length] : [];
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, varySetting(key, member)]));
};

const varySettings = ({ configs, ...instance }: Fields): Fields => ({
  ...(varySetting("instance", instance) as Fields),
  configs: Object.fromEntries(
    Object.entries(configs ?? {}).map(([name, value]) => [
      name,
      typeof value === "number" ? String(value) : varySetting(name, value),
    ]),
  ),
});

/**
 * Varies how numbers, flags, ids and lists are written in a response, because the real platform is not consistent
 * either.
 */
export const varyResponse = (envelope: Envelope): Envelope => {
  const { return: value, additional_return, ...otherMembers } = envelope;
  const { instance, ...otherFields } = isRecord(value) ? value : {};
  return {
    ...otherMembers,
    ...(value !== undefined && {
      return: isRecord(instance)
        ? { ...(varyRecordOrList(otherFields, 0) as Fields), instance: varySettings(instance) }
        : varyRecordOrList(varyResultsWrapper(value), 0),
    }),
    ...(additional_return !== undefined && { additional_return: varyRecordOrList(additional_return, 0) }),
  };
};
