import type { Id } from "../../../core/envelope.ts";
import { dateType } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { type CustomReservationField, choices } from "../../../shell/custom-fields/field-settings.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

/** What a question of the clinic is drawn from, by its kind. The texts called description are markup. */

const common = ({ policy, properties }: CustomReservationField) => ({
  title: properties?.description_title,
  required: wholeNumber(policy) === 2,
});

export function inputFieldProps(field: CustomReservationField) {
  const { placeholder, chars_limit, chars_type, description, description_link } = field.properties ?? {};
  return {
    ...common(field),
    placeholder,
    charsLimit: empty(chars_limit) ? null : chars_limit,
    charsType: chars_type,
    descriptionContent: description,
    descriptionLink: empty(description_link) || empty(description) ? null : description_link,
  };
}

export const textareaFieldProps = (field: CustomReservationField) => ({
  ...common(field),
  descriptionContent: field.properties?.description,
  placeholder: field.properties?.placeholder,
});

export const selectFieldProps = (field: CustomReservationField) => ({
  ...common(field),
  descriptionContent: field.properties?.description,
  ...(!empty(field.properties?.options) && {
    options: choices(field.properties ?? {}).map((label, value) => ({ label, value })),
  }),
});

export const dateFieldProps = (KIV: Kiv, field: CustomReservationField) => ({
  ...common(field),
  descriptionContent: field.properties?.description,
  ...dateType(KIV, field.properties?.date_type ?? ""),
});

export const uploadFieldProps = (field: CustomReservationField) => ({
  ...common(field),
  descriptionContent: field.properties?.description,
  label: field.properties?.label,
});

export const surveyFieldProps = (field: CustomReservationField) => ({
  ...common(field),
  description: field.properties?.description,
});

export function policyFieldProps(field: CustomReservationField) {
  const { description, placeholder, policy_type, policy_custom_text, policy_external_link } = field.properties ?? {};
  return {
    ...common(field),
    description,
    placeholder,
    policy_type: wholeNumber(policy_type),
    policy_custom_text: policy_custom_text as string | undefined,
    policy_external_link: policy_external_link as string | undefined,
  };
}

/** The page on which a person answers a questionnaire of the clinic. */
export function surveyAddress(KIV: Kiv, surveyid: Id | undefined, memberid: Id | null | undefined): string {
  const query = {
    dbName: KIV.getDbName(),
    id: surveyid,
    lang: KIV.config.get("lang"),
    memberid,
    embedded: secondaryConstants.SURVEY_EMBEDDED,
    forced_theme_color: KIV.config.getInstanceConfig("kiv_buttonBckgnd"),
  };
  const parameters = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(String(value ?? ""))}`);
  return `${new URL("/kiv/survey/index.html", KIV.config.getAjaxUrl())}?${parameters.join("&")}`;
}
