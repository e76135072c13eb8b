/*
 * Translates the settings of a clinic's own fields into the props that the field components read.
 * There is one function for each kind of field, and they share the title and the required mark,
 * which is set only for policy 2. Missing properties are tolerated throughout, so a field without
 * them still gives an object. The address of the survey page is built here too, from the
 * configuration, the survey and the patient.
 */
import { appConstants } from "../../../core/app-constants.ts";
import { dateType } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { type CustomReservationField, parseOptions } from "../../../shell/booking-form-fields/field-settings.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";

/** Functions that turn the settings of the clinic's own fields into props. Descriptions contain HTML. */

const getCommonProps = ({ policy, properties }: CustomReservationField) => ({
  title: properties?.description_title,
  required: toInteger(policy) === 2,
});

/**
 * An empty limit becomes null, which the input component reads as no limit. The link is kept only
 * if there is also a description.
 */
export function inputFieldProps(field: CustomReservationField) {
  const { placeholder, chars_limit, chars_type, description, description_link } = field.properties ?? {};
  return {
    ...getCommonProps(field),
    placeholder,
    charsLimit: empty(chars_limit) ? null : chars_limit,
    charsType: chars_type,
    descriptionContent: description,
    descriptionLink: empty(description_link) || empty(description) ? null : description_link,
  };
}

export const textareaFieldProps = (field: CustomReservationField) => ({
  ...getCommonProps(field),
  descriptionContent: field.properties?.description,
  placeholder: field.properties?.placeholder,
});

/**
 * The value of an option is its position, so " Yes , No" gives Yes the value 0 and No the value 1.
 * Without options the key is absent, and the caller's default list applies.
 */
export const selectFieldProps = (field: CustomReservationField) => ({
  ...getCommonProps(field),
  descriptionContent: field.properties?.description,
  ...(!empty(field.properties?.options) && {
    options: parseOptions(field.properties ?? {}).map((label, value) => ({ label, value })),
  }),
});

/**
 * The result of dateType is spread last, so its keys win over those above.
 */
export const dateFieldProps = (KIV: Kiv, field: CustomReservationField) => ({
  ...getCommonProps(field),
  descriptionContent: field.properties?.description,
  ...dateType(KIV, field.properties?.date_type ?? ""),
});

export const uploadFieldProps = (field: CustomReservationField) => ({
  ...getCommonProps(field),
  descriptionContent: field.properties?.description,
  label: field.properties?.label,
});

export const surveyFieldProps = (field: CustomReservationField) => ({
  ...getCommonProps(field),
  description: field.properties?.description,
});

/**
 * The type is made a number because the policy component compares it strictly: "2" has to become
 * 2.
 */
export function policyFieldProps(field: CustomReservationField) {
  const { description, placeholder, policy_type, policy_custom_text, policy_external_link } = field.properties ?? {};
  return {
    ...getCommonProps(field),
    description,
    placeholder,
    policy_type: toInteger(policy_type),
    policy_custom_text: policy_custom_text as string | undefined,
    policy_external_link: policy_external_link as string | undefined,
  };
}

/** Returns the URL of the page on which a patient fills in a survey. */
export function getSurveyUrl(KIV: Kiv, surveyid: Id | undefined, memberid: Id | null | undefined): string {
  const queryFields = {
    dbName: KIV.getDbName(),
    id: surveyid,
    lang: KIV.config.get("lang"),
    memberid,
    embedded: appConstants.SURVEY_EMBEDDED,
    forced_theme_color: KIV.config.getInstanceConfig("kiv_buttonBckgnd"),
  };
  // A missing value gives an empty parameter, not the text "undefined" or "null".
  const parameters = Object.entries(queryFields).map(
    ([name, value]) => `${name}=${encodeURIComponent(String(value ?? ""))}`,
  );
  // The leading slash drops the path of the AJAX address and keeps its origin.
  return `${new URL("/kiv/survey/index.html", KIV.config.getAjaxUrl())}?${parameters.join("&")}`;
}
