/*
 * Turns the clinic's own question slots into form fields. `ownFields` gets the configured slots
 * from `ownQuestions` and passes each to `ownField`, which returns one field or none. A slot is
 * left out if its type is unknown, if it is not answerable or if `isAsked` rejects it for the
 * current variant. What remains gets common properties first and then those that `detailsOf` adds
 * for its kind, which win where both set the same property.
 */
import { isAnswerable, isConsentQuestion } from "../../../core/config/profile-fields.ts";
import { constants } from "../../../core/constants.ts";
import type { Digits } from "../../../core/envelope.ts";
import { dateType } from "../../../core/formats/human-dates.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { t } from "../../../phrases/translator.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { wholeNumber, wholeOrZero } from "../../../utilities/numbers.ts";
import { asksOwnQuestionsOnly, bindsBackOffice, type FormContext, isBackOfficeForm } from "./policy.ts";
import type { ConsentLink, FieldKind, FormField } from "./types.ts";

/** A question of the clinic's own about its patients. */
export interface OwnQuestion {
  /**
   * A value that converts to zero removes the question from the form in any variant, before its
   * policy is looked at.
   */
  enabled?: Digits;
  /** 0 hidden, 1 shown, 2 compulsory. */
  policy?: Digits;
  /** Phrase key of the question's name. */
  specific?: string;
  properties?: {
    /**
     * Selects the field kind through `KINDS`. A number without an entry there produces no field at
     * all.
     */
    type?: Digits;
    /**
     * Serves three purposes: the hint inside an input, the label if the question has no title, and
     * the link text of a consent.
     */
    placeholder?: string;
    chars_type?: Digits;
    /**
     * Zero means that there is no limit.
     */
    chars_limit?: Digits;
    /**
     * Zero makes the question read-only, unless it is compulsory.
     */
    editable?: Digits;
    /**
     * Choices separated by commas, so a single choice cannot contain a comma.
     */
    options?: string;
    date_type?: Digits;
    description_title?: string;
    /** Markup. */
    description?: string;
    /**
     * 1 opens the external link and 2 opens the custom text. With other values the consent has no
     * link.
     */
    policy_type?: Digits;
    policy_external_link?: string;
    policy_custom_text?: string;
  };
}

/**
 * `createSubmission` relies on the "custom_" prefix: in some variants it sends "null" for a blank
 * field whose name starts with it.
 */
export type OwnQuestionName = "custom_0" | "custom_1" | "custom_2" | "custom_3" | "custom_4";
/**
 * The order here is the order in which the questions appear among the fields.
 */
const NAMES: OwnQuestionName[] = ["custom_0", "custom_1", "custom_2", "custom_3", "custom_4"];

/**
 * Merges both settings into the shared settings type, so that `getInstanceConfig` knows their
 * names and `ownQuestions` gets typed results.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    customsLoginConfigurations: Partial<Record<OwnQuestionName, OwnQuestion>>;
    /** For people who register for one visit. */
    ot_customsLoginConfigurations: Partial<Record<OwnQuestionName, OwnQuestion>>;
  }
}

const { CUSTOM_FIELD_INPUT, CUSTOM_FIELD_TEXTAREA, CUSTOM_FIELD_SELECT, CUSTOM_FIELD_DATE, CUSTOM_FIELD_CONSENT } =
  secondaryConstants;

/**
 * The value type includes undefined, which forces callers to handle a type number that has no
 * kind.
 */
const KINDS: Record<number, FieldKind | undefined> = {
  [CUSTOM_FIELD_INPUT]: "text",
  [CUSTOM_FIELD_TEXTAREA]: "longText",
  [CUSTOM_FIELD_SELECT]: "choice",
  [CUSTOM_FIELD_DATE]: "date",
  [CUSTOM_FIELD_CONSENT]: "consent",
};

export const isConsent = isConsentQuestion;

/** The document that a consent is about: a page of its own, or a text. */
export function consentLink(KIV: FormContext["KIV"], { properties = {} }: OwnQuestion): ConsentLink | undefined {
  const { placeholder: label, policy_type, policy_external_link, policy_custom_text = "" } = properties;
  // Without a label there would be nothing to click, so the consent gets no link even if a
  // document is configured.
  if (!label) return undefined;
  if (String(policy_type) === "1") {
    return { label, opens: { page: externalLinkProtocolValidator(KIV, policy_external_link) ?? "" } };
  }
  return String(policy_type) === "2" ? { label, opens: { text: policy_custom_text } } : undefined;
}

/**
 * The checks run from general to specific, and the first that matches decides. An enabled, visible
 * consent is therefore asked in a "oneTime" form, but not in "editing" or "relative".
 */
function isAsked(context: FormContext, name: string, question: OwnQuestion): boolean {
  const { variant, fieldsToComplete = [] } = context.settings;
  if (wholeOrZero(question.enabled) === 0) return false;
  const isHidden = wholeNumber(question.policy) === constants.FIELD_INVISIBLE;
  // Hidden questions still pass where the form asks only the clinic's own questions.
  if (isHidden && !asksOwnQuestionsOnly(context)) return false;
  if (variant === "invitation") return false;
  // Returns here, so the later rules for editing and consents do not apply. Without a list of
  // fields to complete, no question is asked.
  if (variant === "completion") return fieldsToComplete.includes(name);
  if (variant === "editing" && context.KIV.isAdminLoggedIn()) return false;
  // Patients change their consents on the privacy page; nobody gives them for a relative.
  return !(isConsent(question) && ["editing", "relative"].includes(variant));
}

/** What a kind of question needs besides its texts. */
function detailsOf(context: FormContext, question: OwnQuestion): Partial<FormField> {
  const { properties = {} } = question;
  switch (KINDS[wholeOrZero(properties.type)]) {
    case "text":
      // A limit of zero becomes undefined, because `parseInput` compares the number of digits with
      // `maxLength` and would reject any digit if it were 0.
      return {
        placeholder: properties.placeholder,
        digitsOnly: wholeNumber(properties.chars_type) === 1,
        maxLength: wholeOrZero(properties.chars_limit) || undefined,
        error: t("Textfield Is Mandatory"),
      };
    case "longText":
      return { placeholder: properties.placeholder, error: t("Textarea Is Mandatory") };
    case "choice": {
      // Returning an empty array from `flatMap` drops blank choices: "A, ,B," becomes "A" and "B".
      const options = (properties.options ?? "").split(",").flatMap((option) => option.trim() || []);
      return { options: options.map((value) => ({ value, label: value })), error: t("Select From Dropdown") };
    }
    case "date": {
      const { placeholder = "", pattern = [] } = dateType(context.KIV, properties.date_type ?? 0);
      // Joins the clinic's hint and the date pattern's hint with a space, and leaves out whichever
      // is empty.
      const hint = [properties.placeholder, placeholder].filter(Boolean).join(" ");
      return { placeholder: hint, dateParts: pattern as FormField["dateParts"], error: t("Date Should Be Correct") };
    }
    case "consent":
      // Replaces the section "additional" that `ownField` sets, so consents are grouped with the
      // privacy fields.
      return { link: consentLink(context.KIV, question), error: t("Privacy NO"), section: "privacy" };
    default:
      return {};
  }
}

const HOOKS: Partial<Record<FieldKind, string>> = {
  text: "custom-field-text",
  longText: "custom-field-textarea",
  choice: "custom-field-list",
  date: "custom-field-date",
  consent: "custom-field-privacy",
};

function ownField(context: FormContext, name: OwnQuestionName, question: OwnQuestion): FormField[] {
  const { properties = {}, specific } = question;
  const kind = KINDS[wholeOrZero(properties.type)];
  if (!kind || !isAnswerable(question) || !isAsked(context, name, question)) return [];
  const isCompulsory = wholeNumber(question.policy) === constants.FIELD_COMPULSORY;
  // A compulsory question ignores `editable`, because a required field that nobody can fill in
  // would block the form.
  const isReadOnly = !isCompulsory && wholeNumber(properties.editable) === 0;
  // Uses `||`, so an empty title also falls back to the translated phrase, and `label` below then
  // falls back to the placeholder.
  const title = properties.description_title || (specific ? t(specific) : "");
  // In this variant neither a read-only question nor the user's `cannot_edit` flag locks the
  // field. Otherwise a question listed for completion could not be answered.
  const isCompletion = context.settings.variant === "completion";
  // `detailsOf` has to stay last, because it replaces the empty `error` and, for consents, the
  // section. On back office forms a compulsory question is required only if `bindsBackOffice`
  // agrees.
  return [
    {
      name,
      key: name,
      section: "additional",
      kind,
      label: title || properties.placeholder || "",
      error: "",
      description: properties.description,
      isRequired: isCompulsory && (!isBackOfficeForm(context) || bindsBackOffice(context)),
      isLocked: !isCompletion && (isReadOnly || wholeNumber(context.user.cannot_edit) === 1),
      e2eid: `${HOOKS[kind]}-${name}`,
      ...detailsOf(context, question),
    },
  ];
}

export function ownQuestions({ KIV, settings }: FormContext): [OwnQuestionName, OwnQuestion][] {
  const isOneTime = settings.variant === "oneTime";
  const questions = KIV.config.getInstanceConfig(
    isOneTime ? "ot_customsLoginConfigurations" : "customsLoginConfigurations",
  );
  // Skips slots without a configuration and also copes with a missing setting, which gives an
  // empty list.
  return NAMES.flatMap((name) => (questions?.[name] ? [[name, questions[name]]] : []));
}

export const ownFields = (context: FormContext): FormField[] =>
  ownQuestions(context).flatMap(([name, question]) => ownField(context, name, question));
