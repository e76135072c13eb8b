import type { ComponentType } from "react";
import type { Id } from "../../../core/envelope.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import {
  UiConsentCheckbox,
  UiDateInput,
  UiFormField,
  UiNoteField,
  UiSelectField,
  UiSurveyField,
  UiTextInput,
  useKiv,
} from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import type { CustomReservationField } from "../../../shell/custom-fields/field-settings.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { BookingField } from "../../../visit/store/index.ts";
import { errorOf } from "../summary/field-texts.tsx";
import {
  dateFieldProps,
  inputFieldProps,
  policyFieldProps,
  selectFieldProps,
  surveyAddress,
  surveyFieldProps,
  textareaFieldProps,
} from "./field-props.ts";
import { CustomUploadField } from "./upload-field.tsx";

export interface CustomFieldComponentProps {
  definition: CustomReservationField;
  field: BookingField;
  onChange: (data: unknown) => void;
  /** Whom the answers are about. */
  userid: Id | null | undefined;
}

/** From this number of choices on, a list can be searched. */
const SEARCHED_FROM = 10;

const textOf = ({ data }: BookingField) => String(data ?? "");

function CustomInputField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, placeholder, charsLimit, charsType, descriptionContent } = inputFieldProps(definition);
  return (
    <UiFormField title={title} description={descriptionContent} isRequired={field.required}>
      <UiTextInput
        placeholder={placeholder ?? ""}
        type={wholeNumber(charsType) === 1 ? "number" : "text"}
        charsLimit={charsLimit ?? undefined}
        value={textOf(field)}
        onChange={onChange}
        error={errorOf(field)}
      />
    </UiFormField>
  );
}

function CustomTextareaField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, placeholder, descriptionContent } = textareaFieldProps(definition);
  return (
    <UiNoteField
      title={title}
      description={descriptionContent}
      placeholder={placeholder}
      isRequired={field.required}
      value={textOf(field)}
      onChange={onChange}
      error={errorOf(field)}
    />
  );
}

function CustomSelectField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, options = [] } = selectFieldProps(definition);
  return (
    <UiFormField title={title} isRequired={field.required}>
      <UiSelectField
        title={title}
        options={options}
        value={options.find(({ label }) => label === field.data)?.value}
        showFilter={options.length >= SEARCHED_FROM}
        onSelect={({ label }) => onChange(label)}
        error={errorOf(field)}
      />
    </UiFormField>
  );
}

function CustomDateField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, descriptionContent, placeholder, pattern } = dateFieldProps(useKiv(), definition);
  return (
    <UiFormField title={title} description={descriptionContent} isRequired={field.required}>
      <UiDateInput
        size="big"
        placeholder={placeholder}
        pattern={pattern}
        value={textOf(field)}
        onChange={onChange}
        error={errorOf(field)}
      />
    </UiFormField>
  );
}

function CustomSurveyField({ definition, field, onChange, userid }: CustomFieldComponentProps) {
  const KIV = useKiv();
  const { title, description } = surveyFieldProps(definition);
  return (
    <UiSurveyField
      key={userid}
      title={title}
      description={description}
      isRequired={field.required}
      isCompleted={!empty(field.data)}
      error={errorOf(field)}
      src={surveyAddress(KIV, field.options.surveyid, userid)}
      fullScreen={KIV.config.isMobile()}
      onCompleted={onChange}
      onError={() => KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Summary Survey Error") })}
    />
  );
}

/** `policy_type` of a text that the clinic has written into its settings. */
const OWN_TEXT = 2;

function CustomPolicyField({ definition, field, onChange }: CustomFieldComponentProps) {
  const KIV = useKiv();
  const policy = policyFieldProps(definition);
  const openPage = () => {
    const address = externalLinkProtocolValidator(KIV, policy.policy_external_link);
    if (address) KIV.DM.openURLNewTab(address, isMobileApp());
  };
  // Most consents have no title, and the text itself then says that it is needed.
  const isMarkedInText = empty(policy.title) && field.required;
  return (
    <UiFormField title={policy.title} isRequired={field.required && !isMarkedInText}>
      <UiConsentCheckbox
        text={`${policy.description ?? ""}${isMarkedInText ? " *" : ""}`}
        placeholder={policy.placeholder}
        type={policy.policy_type === OWN_TEXT ? "dialog" : "link"}
        dialogContent={policy.policy_custom_text}
        onClick={openPage}
        checked={!empty(field.data)}
        onCheck={onChange}
        error={errorOf(field)}
      />
    </UiFormField>
  );
}

export const componentsByKind: Record<number, ComponentType<CustomFieldComponentProps> | undefined> = {
  [secondaryConstants.CUSTOM_FIELD_INPUT]: CustomInputField,
  [secondaryConstants.CUSTOM_FIELD_TEXTAREA]: CustomTextareaField,
  [secondaryConstants.CUSTOM_FIELD_SELECT]: CustomSelectField,
  [secondaryConstants.CUSTOM_FIELD_DATE]: CustomDateField,
  [secondaryConstants.CUSTOM_FIELD_UPLOAD]: CustomUploadField,
  [secondaryConstants.CUSTOM_FIELD_SURVEY]: CustomSurveyField,
  [secondaryConstants.CUSTOM_FIELD_CONSENT]: CustomPolicyField,
};
