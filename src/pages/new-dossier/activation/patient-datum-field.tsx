/*
 * Shows one required form field for a piece of patient data, chosen by the field's name.
 * `getFieldConfig` supplies the settings, built in for "idnumber" and "birthday" and otherwise
 * taken from the clinic's configuration. The numeric type in them selects a text input, text area,
 * select or date input. The component keeps no state: the value comes from the parent and edits go
 * back through `onChange`.
 */
import { appConstants } from "../../../core/app-constants.ts";
import { dateType, getInstanceDateFormat } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiAsyncSelect, UiDateInput, UiFormField, UiTextArea, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";

/** Settings of one of the clinic's custom fields, as the platform sends them. */
interface FieldConfig {
  /**
   * Numeric settings may arrive as numbers or as strings, so they go through `toInteger` before
   * they are compared or used.
   */
  type?: number | string;
  title?: string;
  description_title?: string;
  placeholder?: string;
  description?: string;
  descriptionContent?: string;
  charsType?: number | string;
  charsLimit?: number | string;
  options?: string;
  date_type?: number | string;
}

const { CUSTOM_FIELD_INPUT, CUSTOM_FIELD_TEXTAREA, CUSTOM_FIELD_SELECT, CUSTOM_FIELD_DATE } = appConstants;

/**
 * The two built-in names are decided first, so a custom field with the same name is not consulted.
 * A name without settings gives an object with no type.
 */
function getFieldConfig(KIV: Kiv, name: string): FieldConfig {
  if (name === "idnumber") return { type: CUSTOM_FIELD_INPUT, title: t("Idnumber"), placeholder: t("Idnumber") };
  if (name === "birthday") return { type: CUSTOM_FIELD_INPUT, title: t("Birthday"), placeholder: t("Birthday") };
  const customFields = KIV.config.getInstanceConfig("customsLoginConfigurations") as
    | Record<string, { properties?: FieldConfig } | undefined>
    | undefined;
  const properties = customFields?.[name]?.properties ?? {};
  // The spread comes last, so a `title` among the properties replaces the fallback. With
  // `description_title` "A" and `title` "B" the result is "B"; without a `title` key it is "A".
  return { title: properties.description_title || properties.placeholder, ...properties };
}

interface PatientDatumFieldProps {
  /** Name of a field in the user's record, for example "idnumber". */
  name: string;
  value: string;
  /** A value that the clinic already knows is shown but cannot be changed. */
  isReadOnly: boolean;
  onChange(value: string): void;
}

export function PatientDatumField({ name, value, isReadOnly, onChange }: PatientDatumFieldProps) {
  const KIV = useKiv();
  const fieldConfig = getFieldConfig(KIV, name);
  const { title, placeholder = "", options = "" } = fieldConfig;
  const inputProps = { placeholder, value, disabled: isReadOnly, onChange };
  const fieldProps = { title, isRequired: true };

  switch (toInteger(fieldConfig.type)) {
    case CUSTOM_FIELD_INPUT:
      // A limit of 0 becomes undefined, so that it means no limit rather than zero characters.
      return (
        <UiFormField {...fieldProps} description={fieldConfig.description}>
          <UiTextInput
            {...inputProps}
            type={toInteger(fieldConfig.charsType) === 1 ? "number" : "text"}
            charsLimit={toInteger(fieldConfig.charsLimit) || undefined}
          />
        </UiFormField>
      );
    case CUSTOM_FIELD_TEXTAREA:
      return (
        <UiFormField {...fieldProps} description={fieldConfig.description}>
          <UiTextArea {...inputProps} />
        </UiFormField>
      );
    case CUSTOM_FIELD_SELECT:
      // The options are one comma-separated string, and each part serves as both label and value:
      // "A, B" gives "A" and "B" without the space. An empty value is passed as null, so nothing
      // is preselected.
      return (
        <UiFormField {...fieldProps} description={fieldConfig.descriptionContent}>
          <UiAsyncSelect
            options={options.split(",").map((option) => ({ label: option.trim(), value: option.trim() }))}
            defaultValue={value ? { label: value, value } : null}
            isDisabled={isReadOnly}
            onChange={(option) => onChange(String(option.value))}
          />
        </UiFormField>
      );
    case CUSTOM_FIELD_DATE:
      // The placeholder follows the spread on purpose: the date format of the instance has to
      // replace the one in `inputProps`. A missing `date_type` counts as 0.
      return (
        <UiFormField {...fieldProps} description={fieldConfig.descriptionContent}>
          <UiDateInput
            {...inputProps}
            placeholder={getInstanceDateFormat(KIV)}
            pattern={dateType(KIV, fieldConfig.date_type ?? 0).pattern}
          />
        </UiFormField>
      );
    default:
      // A type that matches none of the four constants shows nothing at all, not even the title.
      return null;
  }
}
