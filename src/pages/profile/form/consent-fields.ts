/*
 * Builds the field objects for consents and contact channels from the form's context: who fills in
 * the form, its variant and the clinic's field rules. `createConsentFields` puts the consents in
 * order, with the caregiver consent first, then privacy, then promotions and surveys. The channel
 * switches are created separately and are not part of that list. An empty array stands for fields
 * that do not belong in the form.
 */
import { type Flag, isFlagOn } from "../../../core/platform-data.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { type FormContext, getFieldRule, isRegistration, isStaffForm } from "./field-policy.ts";
import type { FormField, FormSettings } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivPrivacyPromotion: Flag;
    kivPrivacySurvey: Flag;
    showRegistrationCommunicationOptions: Flag;
  }
}

/**
 * Creates a switch for each way in which the clinic may contact the user. Leaves out channels whose contact field is
 * not in the form.
 */
export function createChannelFields(context: FormContext): FormField[] {
  // Staff forms qualify regardless of the variant, registrations only if they are not for one-time
  // users.
  const isRelevant = isStaffForm(context) || (isRegistration(context) && context.settings.variant !== "oneTime");
  if (!isRelevant || !getFieldRule(context, "showRegistrationCommunicationOptions").isShown) return [];
  // `key` is the contact field that a channel depends on, and `name` belongs to the switch itself.
  // If the rules show `kivMobile` and `kivEmail` but hide `kivLandline`, the result holds
  // `wants_sms` and `wants_email`.
  const channels = [
    { name: "wants_sms", key: "kivMobile", label: t("Mobile: text messages") },
    { name: "wants_email", key: "kivEmail", label: t("Email: messages") },
    { name: "wants_voice", key: "kivLandline", label: t("Phone") },
  ];
  return channels
    .filter(({ key }) => getFieldRule(context, key).isShown)
    .map((channel) => ({
      ...channel,
      section: "channels",
      kind: "switch",
      error: "",
      isRequired: false,
      isLocked: toInteger(context.user.cannot_edit) === 1,
    }));
}

/**
 * Creates the consent to the privacy policy of the clinic or portal. Staff cannot agree for a patient, so they confirm
 * that the patient was informed.
 */
export function createPrivacyConsentField(context: FormContext): FormField {
  const { KIV, user, settings } = context;
  const isConfirmedByStaff = isStaffForm(context);
  // Set only for a portal. A title changes the label that patients see and adds a text with the
  // portal's name after the link.
  const portalName = KIV.config.isPortalInstance() ? KIV.config.getInstanceConfig("title") : undefined;
  return {
    name: "privacy",
    key: "privacy",
    section: "privacy",
    kind: "consent",
    label: isConfirmedByStaff
      ? t("Kiv Privacy Told")
      : t(portalName ? "KIV Privacy Portal New Pre" : "KIV Privacy Member New"),
    link: {
      label: t("Kiv Open Privacy Dialog"),
      target: settings.variant === "oneTime" ? "one-time privacy" : "privacy",
      textAfterLink: portalName ? t("Kiv Privacy Portal New Post: by name", [portalName]) : undefined,
    },
    error: t(isConfirmedByStaff ? "Kiv Privacy Not Told" : "Privacy NO"),
    // Not required if staff edit a patient who has not consented yet, so that they can still correct a phone number.
    isRequired: settings.variant !== "patient" || toInteger(user.privacy) === 1,
    isLocked: toInteger(user.cannot_edit) === 1,
    e2eid: "privacy-checkbox",
  };
}

/**
 * Spread first into the promotion, survey and caregiver consents, so that properties listed after
 * it win, such as `isRequired: true` of the caregiver consent.
 */
const CONSENT_FIELD_DEFAULTS = {
  section: "privacy",
  kind: "consent",
  error: "",
  isRequired: false,
  isLocked: false,
} as const;

/**
 * Optional as created here. `createPromotionAndSurveyConsentFields` replaces `isRequired` with the
 * clinic's rule, but a direct caller gets the default.
 */
export const createPromotionConsentField = (): FormField => ({
  ...CONSENT_FIELD_DEFAULTS,
  name: "privacy_promotions",
  key: "kivPrivacyPromotion",
  label: t("KIV Privacy2 Checkbox"),
  error: t("Privacy NO"),
  e2eid: "privacy-promotions-checkbox",
});

/**
 * `key` is used to look up the field rule and the instance setting, so it must match the name of
 * the setting, whereas `name` is independent of both.
 */
export const createSurveyConsentField = (): FormField => ({
  ...CONSENT_FIELD_DEFAULTS,
  name: "privacy_review",
  key: "kivPrivacySurvey",
  label: t("Kiv Privacy Survey Checkbox"),
  error: t("Privacy NO"),
  e2eid: "privacy-review-checkbox",
});

function createPromotionAndSurveyConsentFields(context: FormContext): FormField[] {
  const { KIV, settings } = context;
  if (!isRegistration(context) && settings.variant !== "completion") return [];
  return [createPromotionConsentField(), createSurveyConsentField()].flatMap((field) => {
    const { isShown, isRequired } = getFieldRule(context, field.key);
    // A completion form skips the instance setting, so the field rule alone decides there. In a
    // registration both must agree: a field that the rule shows is still left out if its flag is
    // off.
    const isEnabled = settings.variant === "completion" || isFlagOn(KIV.config.getInstanceConfig(field.key));
    return isShown && isEnabled ? [{ ...field, isRequired }] : [];
  });
}

/**
 * Either the form's own flag or an entry in the list of fields to complete is enough. Without
 * both, the result may be undefined, which the caller treats as false.
 */
const hasCaregiverConsentField = ({ asksCaregiverConsent, fieldsToComplete }: FormSettings) =>
  asksCaregiverConsent || fieldsToComplete?.includes("kivPrivacyCaregiver");

/**
 * Required regardless of the clinic's field rules, which are not consulted for this consent.
 */
const createCaregiverConsentField = (): FormField => ({
  ...CONSENT_FIELD_DEFAULTS,
  name: "privacy_caregiver",
  key: "kivPrivacyCaregiver",
  label: t("KIV Caregiver Privacy Accept"),
  link: { label: t("Kiv Caregiver Privacy Accept Link"), target: "caregiver" },
  error: t("Privacy NO"),
  isRequired: true,
  e2eid: "privacy-caregiver-checkbox",
});

export const createConsentFields = (context: FormContext): FormField[] => [
  ...(hasCaregiverConsentField(context.settings) ? [createCaregiverConsentField()] : []),
  ...(isRegistration(context) || isStaffForm(context) ? [createPrivacyConsentField(context)] : []),
  ...createPromotionAndSurveyConsentFields(context),
];
