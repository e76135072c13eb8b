import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { wholeNumber, wholeOrZero } from "../../../utilities/numbers.ts";
import { ConsentField, PolicyLink } from "../form/consent-field.tsx";
import { promotionField, surveyConsentField } from "../form/consent-fields.ts";
import { consentLink, isConsent, ownQuestions } from "../form/own-questions.ts";
import type { ConsentLink, FormField } from "../form/types.ts";
import { saveAnswer } from "./settings.ts";
import { useSaved } from "./use-saved.ts";

const isGiven = (user: UserFields, name: string) => wholeNumber((user as Record<string, unknown>)[name]) === 1;

/** The clinic's own consents. One that it demands can be given here, and not be taken back. */
function ownConsents(KIV: Kiv, user: UserFields): FormField[] {
  return ownQuestions({ KIV, user, settings: { variant: "editing" } }).flatMap(([name, question]) => {
    const policy = wholeNumber(question.policy);
    const isHidden = wholeOrZero(question.enabled) === 0 || policy === constants.FIELD_INVISIBLE;
    if (isHidden || !isConsent(question)) return [];
    const isRequired = policy === constants.FIELD_COMPULSORY;
    const isReadOnly = wholeNumber(question.properties?.editable) === 0;
    return [
      {
        name,
        key: name,
        section: "privacy",
        kind: "consent",
        label: question.specific ? t(question.specific) : "",
        description: question.properties?.description,
        link: consentLink(KIV, question),
        error: "",
        isRequired,
        isLocked: isRequired ? isGiven(user, name) : isReadOnly,
        e2eid: `custom-field-privacy-${name}`,
      },
    ];
  });
}

function Consent({ field, user }: { field: FormField; user: UserFields }) {
  const KIV = useKiv();
  const { value, change, isSaving } = useSaved(isGiven(user, field.name), (isTicked) =>
    saveAnswer(KIV, { [field.name]: isTicked ? "1" : "0" }),
  );
  const isFinal = field.isRequired && value && !isSaving;
  return (
    <div className="qv-privacy-page__answer">
      <ConsentField field={{ ...field, isLocked: field.isLocked || isFinal }} value={value} onChange={change} />
      {isSaving && <UiSpinner />}
    </div>
  );
}

const clinicConsents = (KIV: Kiv, user: UserFields): FormField[] => [
  ...(KIV.config.isSettingOn("kivPrivacyPromotionOnUpdate") ? [promotionField()] : []),
  ...(KIV.config.isSettingOn("kivPrivacySurveyOnUpdate") ? [surveyConsentField()] : []),
  ...ownConsents(KIV, user),
];

/** Whether there is a consent that can be given and taken back. */
export const hasChoice = (KIV: Kiv, user: UserFields): boolean =>
  clinicConsents(KIV, user).some(({ isLocked, isRequired }) => !isLocked && !isRequired);

export function Consents({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const link: ConsentLink = { label: t("Kiv Open Privacy Dialog"), opens: "privacy" };
  const general: FormField = {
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
      {isGiven(user, general.name) ? (
        <ConsentField field={general} value onChange={() => {}} />
      ) : (
        // Nobody is said to have read what they can only read here.
        <p>
          <PolicyLink link={{ ...link, label: t("Privacy Policy") }} />
        </p>
      )}
      {clinicConsents(KIV, user).map((field) => (
        <Consent key={field.name} field={field} user={user} />
      ))}
    </>
  );
}
