/*
 * Holds the components for the clinic's own booking fields and the table that finds one by its
 * type number. Each component turns its definition into props with a function from field-props.ts,
 * while the value, the error and the required mark come from the field in the store. The
 * components keep no state of their own: a new value goes to onChange, and comes back through the
 * field on a later render. The upload field is the exception, since its files live in a different
 * store.
 */
import type { ComponentType } from "react";
import { appConstants } from "../../../core/app-constants.ts";
import type { Id } from "../../../core/platform-data.ts";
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
import type { BookingField } from "../../../scheduling/store/index.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import type { CustomReservationField } from "../../../shell/booking-form-fields/field-settings.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { getErrorText } from "../summary/field-texts.tsx";
import {
  dateFieldProps,
  getSurveyUrl,
  inputFieldProps,
  policyFieldProps,
  selectFieldProps,
  surveyFieldProps,
  textareaFieldProps,
} from "./field-props.ts";
import { CustomUploadField } from "./upload-field.tsx";

/**
 * The upload field imports this type from here, while this module imports that component. The
 * circle is harmless at run time because a type import is erased.
 */
export interface CustomFieldComponentProps {
  definition: CustomReservationField;
  field: BookingField;
  onChange: (data: unknown) => void;
  /** The patient to whom the values belong. */
  userid: Id | null | undefined;
}

/** Lists with at least this number of choices have a filter. */
const FILTER_MIN_CHOICES = 10;

/**
 * Null and undefined become an empty text, so the inputs receive a string in every case. A 0 stays
 * "0".
 */
const getValueAsText = ({ data }: BookingField) => String(data ?? "");

/**
 * Type 1 asks for a numeric input, and other types fall back to text. The value is still passed on
 * as text.
 */
function CustomInputField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, placeholder, charsLimit, charsType, descriptionContent } = inputFieldProps(definition);
  return (
    <UiFormField title={title} description={descriptionContent} isRequired={field.required}>
      <UiTextInput
        placeholder={placeholder ?? ""}
        type={toInteger(charsType) === 1 ? "number" : "text"}
        charsLimit={charsLimit ?? undefined}
        value={getValueAsText(field)}
        onChange={onChange}
        error={getErrorText(field)}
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
      value={getValueAsText(field)}
      onChange={onChange}
      error={getErrorText(field)}
    />
  );
}

/**
 * The stored value is the label, not the number of the option. With the options Yes and No, a
 * stored "No" is found again as value 1. A label that is no longer in the settings matches
 * nothing, so no option is selected. If two options share a label, the first one is shown as
 * selected.
 */
function CustomSelectField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, options = [] } = selectFieldProps(definition);
  return (
    <UiFormField title={title} isRequired={field.required}>
      <UiSelectField
        title={title}
        options={options}
        value={options.find(({ label }) => label === field.data)?.value}
        showFilter={options.length >= FILTER_MIN_CHOICES}
        onSelect={({ label }) => onChange(label)}
        error={getErrorText(field)}
      />
    </UiFormField>
  );
}

/**
 * The placeholder and the pattern both come from the date type in the settings, so the hint
 * matches the expected format.
 */
function CustomDateField({ definition, field, onChange }: CustomFieldComponentProps) {
  const { title, descriptionContent, placeholder, pattern } = dateFieldProps(useKiv(), definition);
  return (
    <UiFormField title={title} description={descriptionContent} isRequired={field.required}>
      <UiDateInput
        size="big"
        placeholder={placeholder}
        pattern={pattern}
        value={getValueAsText(field)}
        onChange={onChange}
        error={getErrorText(field)}
      />
    </UiFormField>
  );
}

/**
 * Whatever the survey reports on completion is stored as the field's data, and data that is not
 * empty counts as completed.
 */
function CustomSurveyField({ definition, field, onChange, userid }: CustomFieldComponentProps) {
  const KIV = useKiv();
  const { title, description } = surveyFieldProps(definition);
  // The key is the patient, so choosing another one makes React build the survey anew instead of
  // keeping the answers begun for the previous patient.
  return (
    <UiSurveyField
      key={userid}
      title={title}
      description={description}
      isRequired={field.required}
      isCompleted={!empty(field.data)}
      error={getErrorText(field)}
      src={getSurveyUrl(KIV, field.options.surveyid, userid)}
      fullScreen={KIV.config.isMobile()}
      onCompleted={onChange}
      onError={() => KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Summary Survey Error") })}
    />
  );
}

/** `policy_type` of a policy whose text is in the clinic's settings. */
const CUSTOM_TEXT_POLICY_TYPE = 2;

/**
 * Type 2 shows the clinic's text in a dialog, and other types show a link. Both texts come from
 * the same definition.
 */
function CustomPolicyField({ definition, field, onChange }: CustomFieldComponentProps) {
  const KIV = useKiv();
  const policyProps = policyFieldProps(definition);
  // The address is set by the clinic, so it goes through the validator first. If that returns
  // nothing, the click opens no page.
  const openPolicyPage = () => {
    const url = externalLinkProtocolValidator(KIV, policyProps.policy_external_link);
    if (url) KIV.DM.openURLNewTab(url, isMobileApp());
  };
  // If a consent has no title, the mark for required fields is added to the text.
  const isRequiredMarkInText = empty(policyProps.title) && field.required;
  return (
    <UiFormField title={policyProps.title} isRequired={field.required && !isRequiredMarkInText}>
      <UiConsentCheckbox
        text={`${policyProps.description ?? ""}${isRequiredMarkInText ? " *" : ""}`}
        placeholder={policyProps.placeholder}
        type={policyProps.policy_type === CUSTOM_TEXT_POLICY_TYPE ? "dialog" : "link"}
        dialogContent={policyProps.policy_custom_text}
        onClick={openPolicyPage}
        checked={!empty(field.data)}
        onCheck={onChange}
        error={getErrorText(field)}
      />
    </UiFormField>
  );
}

/**
 * The value type includes undefined, which makes callers handle a number that has no component. A
 * new kind of field needs an entry here to be shown.
 */
export const fieldComponentsByType: Record<number, ComponentType<CustomFieldComponentProps> | undefined> = {
  [appConstants.CUSTOM_FIELD_INPUT]: CustomInputField,
  [appConstants.CUSTOM_FIELD_TEXTAREA]: CustomTextareaField,
  [appConstants.CUSTOM_FIELD_SELECT]: CustomSelectField,
  [appConstants.CUSTOM_FIELD_DATE]: CustomDateField,
  [appConstants.CUSTOM_FIELD_UPLOAD]: CustomUploadField,
  [appConstants.CUSTOM_FIELD_SURVEY]: CustomSurveyField,
  [appConstants.CUSTOM_FIELD_CONSENT]: CustomPolicyField,
};
