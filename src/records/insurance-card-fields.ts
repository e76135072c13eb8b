import type { Id } from "../core/platform-data.ts";

const FIELD_TYPE_INPUT = "FIELD_TYPE_INPUT";
const FIELD_TYPE_SELECT = "FIELD_TYPE_SELECT";
const FIELD_TYPE_PHOTO_SLIDER = "FIELD_TYPE_PHOTO_SLIDER";
const FIELD_TYPE_CALENDAR = "FIELD_TYPE_CALENDAR";
export type InsuranceCardFieldType =
  typeof FIELD_TYPE_INPUT | typeof FIELD_TYPE_SELECT | typeof FIELD_TYPE_PHOTO_SLIDER | typeof FIELD_TYPE_CALENDAR;

const VALIDATION_TYPE_NOT_EMPTY = "VALIDATION_TYPE_NOT_EMPTY";

export interface InsurerOption {
  value: Id;
  label: string;
}

interface TypeSpecificOptions {
  /** Only for the insurer field: the insurers that can be chosen. */
  options?: readonly InsurerOption[];
  /** Only for the date field. */
  isCalendarOpen?: boolean;
  /** Only for the photo field: the photos are stored on the platform and have to be loaded. */
  fetchRequired?: boolean;
}

export interface PolicyField<Value = unknown> {
  name: string;
  type: InsuranceCardFieldType;
  value: Value;
  /** Translation key of the field's name. */
  placeholder: string;
  required: boolean;
  disabled: boolean;
  onlyNumbers: boolean;
  /** Exact length of the text. */
  charsLimit: number | null;
  options: TypeSpecificOptions;
  validation: { type: typeof VALIDATION_TYPE_NOT_EMPTY; error: boolean };
}

const createPolicyField = <Value>(
  name: string,
  type: InsuranceCardFieldType,
  value: Value,
  placeholder: string,
  required = false,
  disabled = false,
  onlyNumbers = false,
  charsLimit: number | null = null,
  options: TypeSpecificOptions = {},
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

/** Creates the fields of a card's form, in their order. Number and photos are disabled until the insurer is chosen. */
export const addPolicyFields = () => ({
  name: createPolicyField<InsurerOption | null>("name", FIELD_TYPE_SELECT, null, "Kiv Policy Insurer", true),
  holder: createPolicyField<string>("holder", FIELD_TYPE_INPUT, "", "Kiv Policy Holder", true),
  number: createPolicyField<string>("number", FIELD_TYPE_INPUT, "", "Kiv Policy Number", true, true),
  expiration: createPolicyField<string>("expiration", FIELD_TYPE_CALENDAR, "", "Kiv Policy Expiration"),
  /** Data URLs: the front, then the back. */
  photo: createPolicyField<readonly string[]>("photo", FIELD_TYPE_PHOTO_SLIDER, [], "Kiv Policy Photos", false, true),
});

export type InsuranceCardFormState = ReturnType<typeof addPolicyFields>;
export type InsuranceCardFieldName = keyof InsuranceCardFormState;
