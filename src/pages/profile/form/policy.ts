import { constants } from "../../../core/constants.ts";
import { type Flag, isOn } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { fieldPolicy } from "../../../core/navigation/profile-check.ts";
import { mustAnswer } from "../../../core/session/staff-rights.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { FormSettings, FormVariant } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivRelativeFollowsParentIdnumberCompulsoriness: Flag;
  }
}

/** What the rules look at: the clinic's settings, who is signed in, the screen and the record. */
export interface FormContext {
  KIV: Kiv;
  settings: FormSettings;
  user: UserFields;
}

const REGISTRATIONS: FormVariant[] = ["registration", "oneTime", "signOn"];
const BACK_OFFICE: FormVariant[] = ["newPatient", "patient"];

type OfScreen = Pick<FormContext, "settings">;

export const isRegistration = ({ settings }: OfScreen): boolean => REGISTRATIONS.includes(settings.variant);
export const isBackOfficeForm = ({ settings }: OfScreen): boolean => BACK_OFFICE.includes(settings.variant);
/** The browser knows its user's data, which would be wrong there. */
export const isAboutOthers = (context: OfScreen): boolean =>
  isBackOfficeForm(context) || context.settings.variant === "relative";

/** Somebody whom the platform does not know yet. */
export const isNewPerson = ({ user }: FormContext): boolean => empty(user.memberid || user.userid || user.id);

/** The newer patients' page changes a patient's data by itself, so the form keeps to the clinic's own questions. */
export const asksOwnQuestionsOnly = ({ KIV, settings }: FormContext): boolean =>
  settings.variant === "patient" && isOn(KIV.config.getInstanceConfig("enableBetaKivPage")?.patients);

/** A back-office user has no use for a patient's data of their own. */
const BACK_OFFICE_USERS_OWN = [
  "kivName",
  "kivLastName",
  "kivLastName2",
  "kivMobile",
  "kivEmail",
  "kivLandline",
  "kivOtherphone",
];

const NOT_FOR_ONE_VISIT = [
  "kivSocialName",
  "kivSocialGender",
  "kivPayment_method",
  "showRegistrationCommunicationOptions",
];

function oneTimePolicy(KIV: Kiv, key: string): number {
  if (NOT_FOR_ONE_VISIT.includes(key)) return constants.FIELD_INVISIBLE;
  const policies: Record<string, unknown> = { ...KIV.config.getInstanceConfig("ot_userInfoPolicy") };
  const policy = wholeNumber(policies[key]);
  return Number.isNaN(policy) ? constants.FIELD_VISIBLE : policy;
}

function isOfThisScreen(context: FormContext, key: string): boolean {
  const { KIV, settings } = context;
  const { variant, fieldsToComplete = [] } = settings;
  if (variant === "invitation") return false;
  if (variant === "completion") return fieldsToComplete.includes(key);
  if (variant === "editing" && KIV.isAdminLoggedIn()) return BACK_OFFICE_USERS_OWN.includes(key);
  const isOwnQuestion = key === "showRegistrationCommunicationOptions";
  return isOwnQuestion || !asksOwnQuestionsOnly(context);
}

/** Back-office users may lack a patient's data, unless the clinic binds them to the patients' rules. */
export function bindsBackOffice(context: FormContext): boolean {
  return isBackOfficeForm(context) && mustAnswer(context.KIV);
}

function isDemanded(context: FormContext, key: string): boolean {
  const { KIV, settings } = context;
  const followsParent = KIV.config.isSettingOn("kivRelativeFollowsParentIdnumberCompulsoriness");
  if (key === "kivIdnumber" && settings.variant === "relative" && !followsParent) return false;
  if (!KIV.isAdminLoggedIn()) return true;
  return bindsBackOffice(context) || (isBackOfficeForm(context) && key === "kivName");
}

export interface FieldRule {
  isShown: boolean;
  isRequired: boolean;
}

/** What the clinic's policy of a part of the profile means on this screen. */
export function fieldRule(context: FormContext, key: string): FieldRule {
  const { KIV, settings } = context;
  const policy =
    settings.variant === "oneTime"
      ? oneTimePolicy(KIV, key)
      : (fieldPolicy((name) => KIV.config.getInstanceConfig(name), key) ?? constants.FIELD_INVISIBLE);
  // What the check for missing data demands is asked, by whatever setting it is demanded.
  const isDue = settings.variant === "completion" || policy !== constants.FIELD_INVISIBLE;
  const isShown = isDue && isOfThisScreen(context, key);
  return { isShown, isRequired: isShown && policy === constants.FIELD_COMPULSORY && isDemanded(context, key) };
}

/** In some countries a national document, once stored, is changed by the clinic only. */
const BOUND_DOCUMENTS: Record<string, number[] | undefined> = {
  "+39": [1],
  "+34": [1, 3],
  "+55": [1],
  "+52": [1, 2],
};
const COUNTRY_WITH_BOUND_DOCUMENTS = "+56";

function isDocumentBound(KIV: Kiv, { idtype }: UserFields): boolean {
  const prefix = KIV.config.getInstanceConfig("defaultPrefix") ?? "";
  if (prefix === COUNTRY_WITH_BOUND_DOCUMENTS) return true;
  return BOUND_DOCUMENTS[prefix]?.includes(wholeNumber(idtype)) ?? false;
}

/**
 * - `signOn`: what the identity provider vouches for
 * - `once`: answered once, then changed by the clinic only
 */
export type Lock = "signOn" | "once";

/** Other codes stand for people who have not been asked. */
export const knownGender = (gender: unknown): string => (gender === "M" || gender === "F" ? gender : "");

export function isLocked(context: FormContext, name: keyof UserFields, locks: readonly Lock[]): boolean {
  const { settings, user } = context;
  // Whoever is sent here to answer must be able to.
  if (settings.variant === "completion") return false;
  if (settings.lockedFields?.includes(name)) return true;
  const isAnswered = !empty(name === "gender" ? knownGender(user.gender) : user[name]);
  // Such a record has no "Save" either, so that nobody types in vain.
  if (wholeNumber(user.cannot_edit) === 1) return true;
  const holds: Record<Lock, boolean> = {
    signOn: settings.variant === "signOn" && isAnswered,
    once: !isNewPerson(context) && isAnswered && !isBackOfficeForm(context),
  };
  return locks.some((lock) => holds[lock]);
}

export function isDocumentLocked(context: FormContext): boolean {
  const { KIV, settings, user } = context;
  if (settings.variant === "completion") return false;
  if (wholeNumber(user.cannot_edit) === 1) return true;
  if (empty(user.idnumber)) return false;
  if (settings.variant === "signOn") return !empty(user.idtype);
  const isBound = settings.variant === "editing" || (settings.variant === "relative" && !isNewPerson(context));
  return isBound && isDocumentBound(KIV, user);
}
