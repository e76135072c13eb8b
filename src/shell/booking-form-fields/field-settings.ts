import type { Kiv } from "../../core/kiv.ts";
import type { NumericValue } from "../../core/platform-data.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger, toIntegerOrZero } from "../../utilities/numbers.ts";

export interface CustomFieldProperties {
  /** One of `FIELD_TYPES`. */
  type?: NumericValue;
  /** The question to the patient. */
  description_title?: string;
  /** HTML. */
  description?: string;
  /** Text of a link that shows and hides the description. */
  description_link?: string;
  placeholder?: string;
  chars_limit?: NumericValue | null;
  /** 1 allows only digits. */
  chars_type?: NumericValue;
  /** If this is 0, false or "", an optional field is read-only. */
  editable?: NumericValue | boolean;
  /** Options of a select field, separated by commas. */
  options?: string;
  date_type?: NumericValue;
  /** Name of the document to upload. */
  label?: string;
  [name: string]: unknown;
}

/** A custom field that the clinic adds to its booking form. */
export interface CustomReservationField {
  enabled?: NumericValue;
  /** 0: hidden, 1: optional, 2: required. */
  policy?: NumericValue;
  /** Translation key of the field's label. */
  specific?: string;
  properties?: CustomFieldProperties;
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    customsReservationConfigurations: Record<string, CustomReservationField | undefined>;
    addReservationAdditionalFields: { communicationPhone?: NumericValue; communicationEmail?: NumericValue };
  }
}

export const FIELD_TYPES = { input: 0, textarea: 1, select: 2, date: 3, upload: 4 } as const;

/** Keys of the custom fields that a service asks for, as a list or separated by commas. */
export type ServiceCustomFieldKeys = readonly string[] | string | null | undefined;

export const parseFieldKeys = (keys: ServiceCustomFieldKeys): readonly string[] =>
  typeof keys === "string" ? keys.split(",").map((key) => key.trim()) : (keys ?? []);

export interface RequestedField {
  key: string;
  isCompulsory: boolean;
  type: number;
  properties: CustomFieldProperties;
  specific: string;
}

/** Returns the enabled custom fields that a service asks for, in the clinic's order. */
export function getRequestedFields(KIV: Kiv, fieldKeys: ServiceCustomFieldKeys): RequestedField[] {
  const keys = parseFieldKeys(fieldKeys);
  const settings = KIV.config.getInstanceConfig("customsReservationConfigurations") ?? {};
  return Object.entries(settings).flatMap(([key, field]) => {
    const policy = toIntegerOrZero(field?.policy);
    if (!field || !keys.includes(key) || !toIntegerOrZero(field.enabled) || !policy) return [];
    const { properties = {}, specific = "" } = field;
    const type = toInteger(properties.type);
    return [{ key, isCompulsory: policy === KIV.constants.FIELD_COMPULSORY, type, properties, specific }];
  });
}

const DATE_FIELD_FORMATS = [
  { parts: ["d", "m", "Y"], hint: () => t("ddmmyyyy"), length: 10 },
  { parts: ["m", "Y"], hint: () => t("mmyyyy"), length: 7 },
  { parts: ["Y"], hint: () => t("yyyy"), length: 4 },
] as const;

export const getDateFieldFormat = ({ date_type }: CustomFieldProperties) => DATE_FIELD_FORMATS[toInteger(date_type)];

const isReadOnly = ({ isCompulsory, properties }: RequestedField) =>
  !isCompulsory && [0, "0", false, ""].includes(properties.editable as string);

export const parseOptions = ({ options = "" }: CustomFieldProperties): string[] =>
  options.split(",").map((choice) => choice.trim());

function getTemplateDataForType({ type, properties }: RequestedField): Record<string, unknown> {
  const { placeholder = "" } = properties;
  switch (type) {
    case FIELD_TYPES.input: {
      const hasLink = !empty(properties.description_link) && !empty(properties.description);
      return {
        inputFieldType: true,
        placeholder,
        ...(toInteger(properties.chars_type) === 1 && { chars_type: true }),
        ...(hasLink && { description_link: properties.description_link }),
      };
    }
    case FIELD_TYPES.textarea:
      return { textareaFieldType: true, placeholder };
    case FIELD_TYPES.select:
      return { selectFieldType: true, selectFieldOptions: parseOptions(properties).map((label) => ({ label })) };
    case FIELD_TYPES.date: {
      const format = getDateFieldFormat(properties);
      return {
        dataFieldType: true,
        placeholder: format ? `${placeholder} (${format.hint()})`.trim() : placeholder,
        ...(format && { date_validator: format.length }),
      };
    }
    default:
      return {};
  }
}

/** Returns a field's element id and name. `multipleId` distinguishes several appointments on one page. */
export const getFieldElementId = (id: string, multipleId?: string | null) => (multipleId ? `${multipleId}_${id}` : id);

export const getTemplateData = (field: RequestedField, multipleId?: string | null): Record<string, unknown> => ({
  customLabel: t(field.specific),
  custom_field: field.key,
  id: getFieldElementId(field.key, multipleId),
  ...(multipleId && { multiple_id: multipleId }),
  description_title: field.properties.description_title,
  description: field.properties.description,
  ...(!empty(field.properties.chars_limit) && { chars_limit: field.properties.chars_limit }),
  ...(isReadOnly(field) && { cannot_edit: true }),
  mandatory: field.isCompulsory,
  ...getTemplateDataForType(field),
});
