import type { Digits } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber, wholeOrZero } from "../../utilities/numbers.ts";

export interface CustomFieldProperties {
  /** One of `fieldTypes`. */
  type?: Digits;
  /** The question itself. */
  description_title?: string;
  /** Markup. */
  description?: string;
  /** Text of a link that shows and hides the description. */
  description_link?: string;
  placeholder?: string;
  chars_limit?: Digits | null;
  /** 1: digits only. */
  chars_type?: Digits;
  /** Empty: the patient only reads the field, unless it is compulsory. */
  editable?: Digits | boolean;
  /** The choices, separated by commas. */
  options?: string;
  date_type?: Digits;
  /** Name of the document that an upload asks for. */
  label?: string;
  [name: string]: unknown;
}

/** A question that the clinic adds to its bookings. */
export interface CustomReservationField {
  enabled?: Digits;
  /** 0 hidden, 1 optional, 2 compulsory. */
  policy?: Digits;
  /** A translation key. */
  specific?: string;
  properties?: CustomFieldProperties;
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    customsReservationConfigurations: Record<string, CustomReservationField | undefined>;
    addReservationAdditionalFields: { communicationPhone?: Digits; communicationEmail?: Digits };
  }
}

export const fieldTypes = { input: 0, textarea: 1, select: 2, date: 3, upload: 4 } as const;

/** Keys of the questions that a service asks: a list, or one text with commas. */
export type FieldKeys = readonly string[] | string | null | undefined;

export const keysOf = (keys: FieldKeys): readonly string[] =>
  typeof keys === "string" ? keys.split(",").map((key) => key.trim()) : (keys ?? []);

export interface AskedField {
  key: string;
  isCompulsory: boolean;
  type: number;
  properties: CustomFieldProperties;
  specific: string;
}

/** The questions that a booking asks, in the clinic's order. */
export function askedFields(KIV: Kiv, fieldKeys: FieldKeys): AskedField[] {
  const keys = keysOf(fieldKeys);
  const settings = KIV.config.getInstanceConfig("customsReservationConfigurations") ?? {};
  return Object.entries(settings).flatMap(([key, field]) => {
    const policy = wholeOrZero(field?.policy);
    if (!field || !keys.includes(key) || !wholeOrZero(field.enabled) || !policy) return [];
    const { properties = {}, specific = "" } = field;
    const type = wholeNumber(properties.type);
    return [{ key, isCompulsory: policy === KIV.constants.FIELD_COMPULSORY, type, properties, specific }];
  });
}

const datePatterns = [
  { parts: ["d", "m", "Y"], hint: () => t("ddmmyyyy"), length: 10 },
  { parts: ["m", "Y"], hint: () => t("mmyyyy"), length: 7 },
  { parts: ["Y"], hint: () => t("yyyy"), length: 4 },
] as const;

export const datePattern = ({ date_type }: CustomFieldProperties) => datePatterns[wholeNumber(date_type)];

const isReadOnly = ({ isCompulsory, properties }: AskedField) =>
  !isCompulsory && [0, "0", false, ""].includes(properties.editable as string);

export const choices = ({ options = "" }: CustomFieldProperties): string[] =>
  options.split(",").map((choice) => choice.trim());

function dataByType({ type, properties }: AskedField): Record<string, unknown> {
  const { placeholder = "" } = properties;
  switch (type) {
    case fieldTypes.input: {
      const hasLink = !empty(properties.description_link) && !empty(properties.description);
      return {
        inputFieldType: true,
        placeholder,
        ...(wholeNumber(properties.chars_type) === 1 && { chars_type: true }),
        ...(hasLink && { description_link: properties.description_link }),
      };
    }
    case fieldTypes.textarea:
      return { textareaFieldType: true, placeholder };
    case fieldTypes.select:
      return { selectFieldType: true, selectFieldOptions: choices(properties).map((label) => ({ label })) };
    case fieldTypes.date: {
      const pattern = datePattern(properties);
      return {
        dataFieldType: true,
        placeholder: pattern ? `${placeholder} (${pattern.hint()})`.trim() : placeholder,
        ...(pattern && { date_validator: pattern.length }),
      };
    }
    default:
      return {};
  }
}

/** Id and name of a field's element; several appointments on one page each have their own. */
export const withPrefix = (id: string, multipleId?: string | null) => (multipleId ? `${multipleId}_${id}` : id);

/** What the templates draw a field from. */
export const fieldData = (field: AskedField, multipleId?: string | null): Record<string, unknown> => ({
  customLabel: t(field.specific),
  custom_field: field.key,
  id: withPrefix(field.key, multipleId),
  ...(multipleId && { multiple_id: multipleId }),
  description_title: field.properties.description_title,
  description: field.properties.description,
  ...(!empty(field.properties.chars_limit) && { chars_limit: field.properties.chars_limit }),
  ...(isReadOnly(field) && { cannot_edit: true }),
  mandatory: field.isCompulsory,
  ...dataByType(field),
});
