import type { Id } from "../core/envelope.ts";

const FIELD_TYPE_INPUT = "FIELD_TYPE_INPUT";
const FIELD_TYPE_SELECT = "FIELD_TYPE_SELECT";
const FIELD_TYPE_PHOTO_SLIDER = "FIELD_TYPE_PHOTO_SLIDER";
const FIELD_TYPE_CALENDAR = "FIELD_TYPE_CALENDAR";
export type PolicyFieldType =
  typeof FIELD_TYPE_INPUT | typeof FIELD_TYPE_SELECT | typeof FIELD_TYPE_PHOTO_SLIDER | typeof FIELD_TYPE_CALENDAR;

const VALIDATION_TYPE_NOT_EMPTY = "VALIDATION_TYPE_NOT_EMPTY";

export interface InsurerOption {
  value: Id;
  label: string;
}

interface FieldOptions {
  /** Of the insurer: those to choose from. */
  options?: readonly InsurerOption[];
  /** Of the date. */
  isCalendarOpen?: boolean;
  /** Of the photos: the platform has them. */
  fetchRequired?: boolean;
}

export interface PolicyField<Value = unknown> {
  name: string;
  type: PolicyFieldType;
  value: Value;
  /** Key of the field's name. */
  placeholder: string;
  required: boolean;
  disabled: boolean;
  onlyNumbers: boolean;
  /** Exact length of the text. */
  charsLimit: number | null;
  options: FieldOptions;
  validation: { type: typeof VALIDATION_TYPE_NOT_EMPTY; error: boolean };
}

const createPolicyField = <Value>(
  name: string,
  type: PolicyFieldType,
  value: Value,
  placeholder: string,
  required = false,
  disabled = false,
  onlyNumbers = false,
  charsLimit: number | null = null,
  options: FieldOptions = {},
  validationType: typeof VALIDATION_TYPE_NOT_EMPTY = VALIDATION_TYPE_NOT_EMPTY,
  error = false,
): PolicyField<Value> => ({
  name,
  type,
  value,
  placeholder,
  required,
  disabled,
  onlyNumbers,
  charsLimit,
  options,
  validation: { type: validationType, error },
});

/** The form of a card, in the order in which it is filled in. Number and photos wait for the insurer's rules. */
export const addPolicyFields = () => ({
  name: createPolicyField<InsurerOption | null>("name", FIELD_TYPE_SELECT, null, "Kiv Policy Insurer", true),
  holder: createPolicyField<string>("holder", FIELD_TYPE_INPUT, "", "Kiv Policy Holder", true),
  number: createPolicyField<string>("number", FIELD_TYPE_INPUT, "", "Kiv Policy Number", true, true),
  expiration: createPolicyField<string>("expiration", FIELD_TYPE_CALENDAR, "", "Kiv Policy Expiration"),
  /** Data URLs: front, then rear. */
  photo: createPolicyField<readonly string[]>("photo", FIELD_TYPE_PHOTO_SLIDER, [], "Kiv Policy Photos", false, true),
});

export type PolicyFields = ReturnType<typeof addPolicyFields>;
export type PolicyFieldName = keyof PolicyFields;
