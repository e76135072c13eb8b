import { type Flag, isOn } from "../../../core/envelope.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { type FormContext, fieldRule, isBackOfficeForm, isRegistration } from "./policy.ts";
import type { FormField, FormSettings } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivPrivacyPromotion: Flag;
    kivPrivacySurvey: Flag;
    showRegistrationCommunicationOptions: Flag;
  }
}

/** By which ways the clinic may write or call; each shows only with the contact that it needs. */
export function channelFields(context: FormContext): FormField[] {
  const isAsked = isBackOfficeForm(context) || (isRegistration(context) && context.settings.variant !== "oneTime");
  if (!isAsked || !fieldRule(context, "showRegistrationCommunicationOptions").isShown) return [];
  const channels = [
    { name: "wants_sms", key: "kivMobile", label: t("Mobile: text messages") },
    { name: "wants_email", key: "kivEmail", label: t("Email: messages") },
    { name: "wants_voice", key: "kivLandline", label: t("Phone") },
  ];
  return channels
    .filter(({ key }) => fieldRule(context, key).isShown)
    .map((channel) => ({
      ...channel,
      section: "channels",
      kind: "switch",
      error: "",
      isRequired: false,
      isLocked: wholeNumber(context.user.cannot_edit) === 1,
    }));
}

/**
 * The consent to the clinic's privacy policy, on a portal of several clinics to that of the portal, by its name. The front
 * desk agrees to nothing for a patient: it says that the patient has been told.
 */
export function privacyField(context: FormContext): FormField {
  const { KIV, user, settings } = context;
  const isTold = isBackOfficeForm(context);
  const portal = KIV.config.isPortalInstance() ? KIV.config.getInstanceConfig("title") : undefined;
  return {
    name: "privacy",
    key: "privacy",
    section: "privacy",
    kind: "consent",
    label: isTold ? t("Kiv Privacy Told") : t(portal ? "KIV Privacy Portal New Pre" : "KIV Privacy Member New"),
    link: {
      label: t("Kiv Open Privacy Dialog"),
      opens: settings.variant === "oneTime" ? "one-time privacy" : "privacy",
      after: portal ? t("Kiv Privacy Portal New Post: by name", [portal]) : undefined,
    },
    error: t(isTold ? "Kiv Privacy Not Told" : "Privacy NO"),
    // Whoever corrects a telephone number need not ask for what nobody has asked so far.
    isRequired: settings.variant !== "patient" || wholeNumber(user.privacy) === 1,
    isLocked: wholeNumber(user.cannot_edit) === 1,
    e2eid: "privacy-checkbox",
  };
}

const optional = { section: "privacy", kind: "consent", error: "", isRequired: false, isLocked: false } as const;

export const promotionField = (): FormField => ({
  ...optional,
  name: "privacy_promotions",
  key: "kivPrivacyPromotion",
  label: t("KIV Privacy2 Checkbox"),
  error: t("Privacy NO"),
  e2eid: "privacy-promotions-checkbox",
});

export const surveyConsentField = (): FormField => ({
  ...optional,
  name: "privacy_review",
  key: "kivPrivacySurvey",
  label: t("Kiv Privacy Survey Checkbox"),
  error: t("Privacy NO"),
  e2eid: "privacy-review-checkbox",
});

function voluntaryConsents(context: FormContext): FormField[] {
  const { KIV, settings } = context;
  if (!isRegistration(context) && settings.variant !== "completion") return [];
  return [promotionField(), surveyConsentField()].flatMap((field) => {
    const { isShown, isRequired } = fieldRule(context, field.key);
    const isOffered = settings.variant === "completion" || isOn(KIV.config.getInstanceConfig(field.key));
    return isShown && isOffered ? [{ ...field, isRequired }] : [];
  });
}

const asksCaregiver = ({ asksCaregiverConsent, fieldsToComplete }: FormSettings) =>
  asksCaregiverConsent || fieldsToComplete?.includes("kivPrivacyCaregiver");

const caregiverField = (): FormField => ({
  ...optional,
  name: "privacy_caregiver",
  key: "kivPrivacyCaregiver",
  label: t("KIV Caregiver Privacy Accept"),
  link: { label: t("Kiv Caregiver Privacy Accept Link"), opens: "caregiver" },
  error: t("Privacy NO"),
  isRequired: true,
  e2eid: "privacy-caregiver-checkbox",
});

export const consentFields = (context: FormContext): FormField[] => [
  ...(asksCaregiver(context.settings) ? [caregiverField()] : []),
  ...(isRegistration(context) || isBackOfficeForm(context) ? [privacyField(context)] : []),
  ...voluntaryConsents(context),
];
