/*
 * Turns the clinic's own field settings into `FormField` objects. `createCustomFields` reads the
 * settings that match the form's variant, and each one has to pass checks of its kind, support and
 * visibility before it becomes a field. Properties that depend on the kind are computed separately
 * and merged last, so they replace the general defaults. A setting that fails a check gives an
 * empty array, which `flatMap` drops.
 */
import { appConstants } from "../../../core/app-constants.ts";
import { isConsentField, isSupportedCustomField } from "../../../core/config/profile-fields.ts";
import { constants } from "../../../core/constants.ts";
import { dateType } from "../../../core/formats/human-dates.ts";
import type { NumericValue } from "../../../core/platform-data.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger, toIntegerOrZero } from "../../../utilities/numbers.ts";
import { type FormContext, hasPatientRulesForStaff, isStaffForm, shouldHideStandardFields } from "./field-policy.ts";
import type { ConsentLink, FieldKind, FormField } from "./types.ts";

/** A field that the clinic has added to the data of its patients. */
export interface CustomField {
  /**
   * A value that converts to 0 leaves the field out of each form, whatever its policy.
   */
  enabled?: NumericValue;
  /** 0 for hidden, 1 for optional, 2 for required. */
  policy?: NumericValue;
  /** Translation key of the field's name. */
  specific?: string;
  properties?: {
    /**
     * Selects the kind of input through `FIELD_KINDS`. A number without an entry there creates no
     * field.
     */
    type?: NumericValue;
    /**
     * For a consent, this is the text of the policy link, and without it there is no link. It also
     * becomes the label of a field that has no title.
     */
    placeholder?: string;
    /**
     * 1 restricts a text field to digits.
     */
    chars_type?: NumericValue;
    chars_limit?: NumericValue;
    /**
     * 0 locks the field, unless the clinic requires it.
     */
    editable?: NumericValue;
    /**
     * The choices, separated by commas.
     */
    options?: string;
    date_type?: NumericValue;
    /**
     * Used as the label in preference to the translation of `specific`.
     */
    description_title?: string;
    /** Contains HTML. */
    description?: string;
    /**
     * 1 for a web page, 2 for a text. Other values give no link.
     */
    policy_type?: NumericValue;
    policy_external_link?: string;
    policy_custom_text?: string;
  };
}

export type CustomFieldName = "custom_0" | "custom_1" | "custom_2" | "custom_3" | "custom_4";
/**
 * The order of this list is the order of the fields in the result, whatever the order in the
 * configuration.
 */
const CUSTOM_FIELD_NAMES: CustomFieldName[] = ["custom_0", "custom_1", "custom_2", "custom_3", "custom_4"];

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    customsLoginConfigurations: Partial<Record<CustomFieldName, CustomField>>;
    /** The clinic's own fields in the registration of one-time users. */
    ot_customsLoginConfigurations: Partial<Record<CustomFieldName, CustomField>>;
  }
}

const { CUSTOM_FIELD_INPUT, CUSTOM_FIELD_TEXTAREA, CUSTOM_FIELD_SELECT, CUSTOM_FIELD_DATE, CUSTOM_FIELD_CONSENT } =
  appConstants;

const FIELD_KINDS: Record<number, FieldKind | undefined> = {
  [CUSTOM_FIELD_INPUT]: "text",
  [CUSTOM_FIELD_TEXTAREA]: "longText",
  [CUSTOM_FIELD_SELECT]: "choice",
  [CUSTOM_FIELD_DATE]: "date",
  [CUSTOM_FIELD_CONSENT]: "consent",
};

/** Returns the link to the policy of a consent: a web page or a text. Returns undefined if there is none. */
export function getConsentLink(KIV: FormContext["KIV"], { properties = {} }: CustomField): ConsentLink | undefined {
  const { placeholder: label, policy_type, policy_external_link, policy_custom_text = "" } = properties;
  if (!label) return undefined;
  if (String(policy_type) === "1") {
    // Without a result from the validator, `page` becomes an empty string, so the target keeps the
    // shape by which `PolicyLink` recognizes a web page.
    return { label, target: { page: externalLinkProtocolValidator(KIV, policy_external_link) ?? "" } };
  }
  return String(policy_type) === "2" ? { label, target: { text: policy_custom_text } } : undefined;
}

function isCustomFieldShown(context: FormContext, name: string, customField: CustomField): boolean {
  const { variant, fieldsToComplete = [] } = context.settings;
  if (toIntegerOrZero(customField.enabled) === 0) return false;
  const isHidden = toInteger(customField.policy) === constants.FIELD_INVISIBLE;
  // A hidden field is kept in forms that hide the standard fields, so the policy alone does not
  // decide.
  if (isHidden && !shouldHideStandardFields(context)) return false;
  if (variant === "invitation") return false;
  // With `fieldsToComplete` of ["custom_1"], `custom_1` is shown and `custom_0` is not. Without a
  // list, no custom field is shown.
  if (variant === "completion") return fieldsToComplete.includes(name);
  if (variant === "editing" && context.KIV.isAdminLoggedIn()) return false;
  // Leaves out consents in these forms, because patients change their own consents on the privacy page, and cannot
  // consent for a family member.
  return !(isConsentField(customField) && ["editing", "relative"].includes(variant));
}

/** Returns the properties that depend on the kind of field. */
function getKindProps(context: FormContext, customField: CustomField): Partial<FormField> {
  const { properties = {} } = customField;
  switch (FIELD_KINDS[toIntegerOrZero(properties.type)]) {
    case "text":
      // A character limit of 0 becomes undefined, which means no limit. As a `maxLength`, 0 would
      // let the user type nothing.
      return {
        placeholder: properties.placeholder,
        digitsOnly: toInteger(properties.chars_type) === 1,
        maxLength: toIntegerOrZero(properties.chars_limit) || undefined,
        error: t("Textfield Is Mandatory"),
      };
    case "longText":
      return { placeholder: properties.placeholder, error: t("Textarea Is Mandatory") };
    case "choice": {
      // Trims the parts and drops empty ones, because `flatMap` removes the empty array: "A, B,,C
      // " gives "A", "B" and "C".
      const options = (properties.options ?? "").split(",").flatMap((option) => option.trim() || []);
      return { options: options.map((value) => ({ value, label: value })), error: t("Select From Dropdown") };
    }
    case "date": {
      const { placeholder = "", pattern = [] } = dateType(context.KIV, properties.date_type ?? 0);
      // Puts the clinic's text before the date format. The filter avoids a stray space if one of
      // them is empty.
      const fullPlaceholder = [properties.placeholder, placeholder].filter(Boolean).join(" ");
      return {
        placeholder: fullPlaceholder,
        dateParts: pattern as FormField["dateParts"],
        error: t("Date Should Be Correct"),
      };
    }
    case "consent":
      // Moves the consent from the "additional" section, which `createCustomField` sets, to
      // "privacy".
      return { link: getConsentLink(context.KIV, customField), error: t("Privacy NO"), section: "privacy" };
    default:
      return {};
  }
}

const E2E_ID_PREFIXES: Partial<Record<FieldKind, string>> = {
  text: "custom-field-text",
  longText: "custom-field-textarea",
  choice: "custom-field-list",
  date: "custom-field-date",
  consent: "custom-field-privacy",
};

function createCustomField(context: FormContext, name: CustomFieldName, customField: CustomField): FormField[] {
  const { properties = {}, specific } = customField;
  const kind = FIELD_KINDS[toIntegerOrZero(properties.type)];
  if (!kind || !isSupportedCustomField(customField) || !isCustomFieldShown(context, name, customField)) return [];
  const isRequiredByClinic = toInteger(customField.policy) === constants.FIELD_COMPULSORY;
  // A required field ignores `editable`, because a user could not fill in a field that is both
  // required and locked.
  const isReadOnly = !isRequiredByClinic && toInteger(properties.editable) === 0;
  const title = properties.description_title || (specific ? t(specific) : "");
  // A completion form ignores both locks, `editable` and `cannot_edit`, so that the user can enter
  // what is asked for.
  const isCompletion = context.settings.variant === "completion";
  // A field that the clinic requires is optional for staff, unless the rules for patients apply to
  // them. `getKindProps` has to stay last, because it replaces the empty `error` and, for a
  // consent, the section.
  return [
    {
      name,
      key: name,
      section: "additional",
      kind,
      label: title || properties.placeholder || "",
      error: "",
      description: properties.description,
      isRequired: isRequiredByClinic && (!isStaffForm(context) || hasPatientRulesForStaff(context)),
      isLocked: !isCompletion && (isReadOnly || toInteger(context.user.cannot_edit) === 1),
      e2eid: `${E2E_ID_PREFIXES[kind]}-${name}`,
      ...getKindProps(context, customField),
    },
  ];
}

/**
 * Pairs each configured name with its settings, including disabled and hidden fields, which
 * `createCustomField` filters out later.
 */
export function getCustomFieldSettings({ KIV, settings }: FormContext): [CustomFieldName, CustomField][] {
  const isOneTime = settings.variant === "oneTime";
  const customFields = KIV.config.getInstanceConfig(
    isOneTime ? "ot_customsLoginConfigurations" : "customsLoginConfigurations",
  );
  // `flatMap` flattens one level, so the pair needs a second pair of brackets to stay together. A
  // missing configuration gives an empty list.
  return CUSTOM_FIELD_NAMES.flatMap((name) => (customFields?.[name] ? [[name, customFields[name]]] : []));
}

export const createCustomFields = (context: FormContext): FormField[] =>
  getCustomFieldSettings(context).flatMap(([name, customField]) => createCustomField(context, name, customField));
