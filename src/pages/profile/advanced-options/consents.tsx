/*
 * Lists the privacy consents of a user and saves each one when its box is changed. The general
 * privacy consent comes first and is display only. Below it come the promotion and survey
 * consents, if their settings are on, and then the custom consent fields. These rows are built
 * from one shared list, which also answers whether any of them can be revoked. Every row has its
 * own save state, so a running save in one does not block the others.
 */
import { isConsentField } from "../../../core/config/profile-fields.ts";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import type { UserFields } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger, toIntegerOrZero } from "../../../utilities/numbers.ts";
import { ConsentField, PolicyLink } from "../form/consent-field.tsx";
import { createPromotionConsentField, createSurveyConsentField } from "../form/consent-fields.ts";
import { getConsentLink, getCustomFieldSettings } from "../form/custom-fields.ts";
import type { ConsentLink, FormField } from "../form/types.ts";
import { savePrivacyOption } from "./save-privacy-option.ts";
import { useAutoSavedValue } from "./use-auto-saved-value.ts";

/**
 * Only a value that converts to exactly 1 counts as consent. The cast is needed because custom
 * field names are not known to the UserFields type.
 */
const hasConsented = (user: UserFields, name: string) => toInteger((user as Record<string, unknown>)[name]) === 1;

/** Returns the clinic's own consents. Required ones can be given here, but not revoked. */
function createCustomConsentFields(KIV: Kiv, user: UserFields): FormField[] {
  return getCustomFieldSettings({ KIV, user, settings: { variant: "editing" } }).flatMap(([name, question]) => {
    const policy = toInteger(question.policy);
    const isHidden = toIntegerOrZero(question.enabled) === 0 || policy === constants.FIELD_INVISIBLE;
    // An empty array makes flatMap drop the field, so hidden fields and other kinds of questions
    // leave no gap in the list.
    if (isHidden || !isConsentField(question)) return [];
    const isRequired = policy === constants.FIELD_COMPULSORY;
    // This setting matters only for optional consents. A required one ignores it: it stays open
    // while its stored value is not 1 and is locked once it is.
    const isReadOnly = toInteger(question.properties?.editable) === 0;
    return [
      {
        name,
        key: name,
        section: "privacy",
        kind: "consent",
        label: question.specific ? t(question.specific) : "",
        description: question.properties?.description,
        link: getConsentLink(KIV, question),
        error: "",
        isRequired,
        isLocked: isRequired ? hasConsented(user, name) : isReadOnly,
        e2eid: `custom-field-privacy-${name}`,
      },
    ];
  });
}

function ConsentRow({ field, user }: { field: FormField; user: UserFields }) {
  const KIV = useKiv();
  const { value, change, isSaving } = useAutoSavedValue(hasConsented(user, field.name), (isTicked) =>
    savePrivacyOption(KIV, { [field.name]: isTicked ? "1" : "0" }),
  );
  // Locks a required consent right after its tick is saved, even if the user data passed in still
  // hold the old value. Waiting for the save to end matters: a refused tick is taken back first,
  // so the box stays open for another try.
  const isFinal = field.isRequired && value && !isSaving;
  return (
    <div className="qv-privacy-page__answer">
      <ConsentField field={{ ...field, isLocked: field.isLocked || isFinal }} value={value} onChange={change} />
      {isSaving && <UiSpinner />}
    </div>
  );
}

/**
 * Both the rows and hasRevocableConsent use this list, so the page's description of the consents
 * matches the rows shown.
 */
const createPrivacyPageConsentFields = (KIV: Kiv, user: UserFields): FormField[] => [
  ...(KIV.config.isSettingOn("kivPrivacyPromotionOnUpdate") ? [createPromotionConsentField()] : []),
  ...(KIV.config.isSettingOn("kivPrivacySurveyOnUpdate") ? [createSurveyConsentField()] : []),
  ...createCustomConsentFields(KIV, user),
];

/** Whether there is a consent that the user can give and revoke. */
export const hasRevocableConsent = (KIV: Kiv, user: UserFields): boolean =>
  createPrivacyPageConsentFields(KIV, user).some(({ isLocked, isRequired }) => !isLocked && !isRequired);

export function Consents({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const link: ConsentLink = { label: t("Kiv Open Privacy Dialog"), target: "privacy" };
  // This consent is locked and gets an empty change handler below, so it never reaches
  // savePrivacyOption.
  const generalConsent: FormField = {
    name: "privacy",
    key: "privacy",
    section: "privacy",
    kind: "consent",
    label: KIV.config.isPortalInstance()
      ? t("Kiv Privacy General Checkbox Portal New")
      : t("Kiv Privacy General Checkbox Member New"),
    link,
    error: "",
    isRequired: false,
    isLocked: true,
  };
  return (
    <>
      {hasConsented(user, generalConsent.name) ? (
        <ConsentField field={generalConsent} value onChange={() => {}} />
      ) : (
        // Shows only a link if the user has not accepted the policy yet. The checkbox is always ticked, so it would
        // claim that the user has accepted.
        <p>
          <PolicyLink link={{ ...link, label: t("Privacy Policy") }} />
        </p>
      )}
      {createPrivacyPageConsentFields(KIV, user).map((field) => (
        <ConsentRow key={field.name} field={field} user={user} />
      ))}
    </>
  );
}
