import { dateType, getInstanceDateFormat } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { UiAsyncSelect, UiDateInput, UiFormField, UiTextArea, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

/** A question of the clinic's own about its patients, as the platform words it. */
interface Question {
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

const { CUSTOM_FIELD_INPUT, CUSTOM_FIELD_TEXTAREA, CUSTOM_FIELD_SELECT, CUSTOM_FIELD_DATE } = secondaryConstants;

function questionOf(KIV: Kiv, name: string): Question {
  if (name === "idnumber") return { type: CUSTOM_FIELD_INPUT, title: t("Idnumber"), placeholder: t("Idnumber") };
  if (name === "birthday") return { type: CUSTOM_FIELD_INPUT, title: t("Birthday"), placeholder: t("Birthday") };
  const own = KIV.config.getInstanceConfig("customsLoginConfigurations") as
    | Record<string, { properties?: Question } | undefined>
    | undefined;
  const properties = own?.[name]?.properties ?? {};
  return { title: properties.description_title || properties.placeholder, ...properties };
}

interface PatientDatumFieldProps {
  /** Of the user's record. */
  name: string;
  value: string;
  /** What the clinic knows is shown, and stays. */
  isLocked: boolean;
  onChange(value: string): void;
}

export function PatientDatumField({ name, value, isLocked, onChange }: PatientDatumFieldProps) {
  const KIV = useKiv();
  const question = questionOf(KIV, name);
  const { title, placeholder = "", options = "" } = question;
  const input = { placeholder, value, disabled: isLocked, onChange };
  const field = { title, isRequired: true };

  switch (wholeNumber(question.type)) {
    case CUSTOM_FIELD_INPUT:
      return (
        <UiFormField {...field} description={question.description}>
          <UiTextInput
            {...input}
            type={wholeNumber(question.charsType) === 1 ? "number" : "text"}
            charsLimit={wholeNumber(question.charsLimit) || undefined}
          />
        </UiFormField>
      );
    case CUSTOM_FIELD_TEXTAREA:
      return (
        <UiFormField {...field} description={question.description}>
          <UiTextArea {...input} />
        </UiFormField>
      );
    case CUSTOM_FIELD_SELECT:
      return (
        <UiFormField {...field} description={question.descriptionContent}>
          <UiAsyncSelect
            options={options.split(",").map((option) => ({ label: option.trim(), value: option.trim() }))}
            defaultValue={value ? { label: value, value } : null}
            isDisabled={isLocked}
            onChange={(option) => onChange(String(option.value))}
          />
        </UiFormField>
      );
    case CUSTOM_FIELD_DATE:
      return (
        <UiFormField {...field} description={question.descriptionContent}>
          <UiDateInput
            {...input}
            placeholder={getInstanceDateFormat(KIV)}
            pattern={dateType(KIV, question.date_type ?? 0).pattern}
          />
        </UiFormField>
      );
    default:
      return null;
  }
}
