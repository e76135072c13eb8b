import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getFieldPolicy } from "../../../core/navigation/profile-check.ts";
import { type Flag, isFlagOn } from "../../../core/platform-data.ts";
import { areRequiredFieldsEnforced } from "../../../core/session/staff-rights.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { FormSettings, FormVariant } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivRelativeFollowsParentIdnumberCompulsoriness: Flag;
  }
}

/**
 * The data that decide which fields a form contains: the clinic's settings, the signed-in user, the form's variant and
 * the record.
 */
export interface FormContext {
  KIV: Kiv;
  settings: FormSettings;
  user: UserFields;
}

const REGISTRATION_VARIANTS: FormVariant[] = ["registration", "oneTime", "signOn"];
const STAFF_VARIANTS: FormVariant[] = ["newPatient", "patient"];

type ContextWithSettings = Pick<FormContext, "settings">;

export const isRegistration = ({ settings }: ContextWithSettings): boolean =>
  REGISTRATION_VARIANTS.includes(settings.variant);
export const isStaffForm = ({ settings }: ContextWithSettings): boolean => STAFF_VARIANTS.includes(settings.variant);
/** Whether the user fills in the form for a family member, including the form that completes missing data. */
export const isAboutFamilyMember = ({ settings }: ContextWithSettings): boolean =>
  settings.variant === "relative" || settings.isAboutFamilyMember === true;

/** Whether the person is not registered yet. */
export const isNewPerson = ({ user }: FormContext): boolean => empty(user.memberid || user.userid || user.id);

/**
 * Whether the form leaves out name, contacts, address and other standard fields, because the newer patients page has
 * them.
 */
export const shouldHideStandardFields = ({ KIV, settings }: FormContext): boolean =>
  settings.variant === "patient" && isFlagOn(KIV.config.getInstanceConfig("enableBetaKivPage")?.patients);

const STAFF_PROFILE_FIELDS = [
  "kivName",
  "kivLastName",
  "kivLastName2",
  "kivMobile",
  "kivEmail",
  "kivLandline",
  "kivOtherphone",
];

const HIDDEN_FOR_ONE_TIME_USERS = [
  "kivSocialName",
  "kivSocialGender",
  "kivPayment_method",
  "showRegistrationCommunicationOptions",
];

function getOneTimeFieldPolicy(KIV: Kiv, key: string): number {
  if (HIDDEN_FOR_ONE_TIME_USERS.includes(key)) return constants.FIELD_INVISIBLE;
  const policies: Record<string, unknown> = { ...KIV.config.getInstanceConfig("ot_userInfoPolicy") };
  const policy = toInteger(policies[key]);
  return Number.isNaN(policy) ? constants.FIELD_VISIBLE : policy;
}

function isUsedByVariant(context: FormContext, key: string): boolean {
  const { KIV, settings } = context;
  const { variant, fieldsToComplete = [] } = settings;
  if (variant === "invitation") return false;
  if (variant === "completion") return fieldsToComplete.includes(key);
  if (variant === "editing" && KIV.isAdminLoggedIn()) return STAFF_PROFILE_FIELDS.includes(key);
  const isChannelChoice = key === "showRegistrationCommunicationOptions";
  return isChannelChoice || !shouldHideStandardFields(context);
}

/** Whether staff must fill in the same required fields as patients. */
export function hasPatientRulesForStaff(context: FormContext): boolean {
  return isStaffForm(context) && areRequiredFieldsEnforced(context.KIV);
}

function isRequirementEnforced(context: FormContext, key: string): boolean {
  const { KIV, settings } = context;
  const followsParent = KIV.config.isSettingOn("kivRelativeFollowsParentIdnumberCompulsoriness");
  if (key === "kivIdnumber" && settings.variant === "relative" && !followsParent) return false;
  if (!KIV.isAdminLoggedIn()) return true;
  return hasPatientRulesForStaff(context) || (isStaffForm(context) && key === "kivName");
}

export interface FieldRule {
  isShown: boolean;
  isRequired: boolean;
}

/** Returns whether the form shows and requires a field, according to the clinic's policy. */
export function getFieldRule(context: FormContext, key: string): FieldRule {
  const { KIV, settings } = context;
  const policy =
    settings.variant === "oneTime"
      ? getOneTimeFieldPolicy(KIV, key)
      : (getFieldPolicy((name) => KIV.config.getInstanceConfig(name), key) ?? constants.FIELD_INVISIBLE);
  // Ignores hidden policies in the completion form, because it has to show all missing fields, whichever setting
  // requires them.
  const isPolicyVisible = settings.variant === "completion" || policy !== constants.FIELD_INVISIBLE;
  const isShown = isPolicyVisible && isUsedByVariant(context, key);
  return {
    isShown,
    isRequired: isShown && policy === constants.FIELD_COMPULSORY && isRequirementEnforced(context, key),
  };
}

/** Document types that only the clinic can change once they are saved, by the clinic's phone prefix. */
const LOCKED_DOCUMENT_TYPES: Record<string, number[] | undefined> = {
  "+39": [1],
  "+34": [1, 3],
  "+55": [1],
  "+52": [1, 2],
};
const PHONE_PREFIX_WITH_ALL_DOCUMENTS_LOCKED = "+56";

function hasLockedDocumentType(KIV: Kiv, { idtype }: UserFields): boolean {
  const prefix = KIV.config.getInstanceConfig("defaultPrefix") ?? "";
  if (prefix === PHONE_PREFIX_WITH_ALL_DOCUMENTS_LOCKED) return true;
  return LOCKED_DOCUMENT_TYPES[prefix]?.includes(toInteger(idtype)) ?? false;
}

/**
 * - `signOn`: the identity provider has confirmed the value
 * - `once`: after the first save, only the clinic can change the value
 */
export type LockReason = "signOn" | "once";

/** Returns "M", "F" or "". Other codes mean that the gender is unknown. */
export const normalizeGender = (gender: unknown): string => (gender === "M" || gender === "F" ? gender : "");

export function isFieldLocked(context: FormContext, name: keyof UserFields, locks: readonly LockReason[]): boolean {
  const { settings, user } = context;
  // The completion form must not lock the fields that the user has to fill in.
  if (settings.variant === "completion") return false;
  if (settings.lockedFields?.includes(name)) return true;
  const hasValue = !empty(name === "gender" ? normalizeGender(user.gender) : user[name]);
  // Locks all fields if the platform does not allow changes to this record.
  if (toInteger(user.cannot_edit) === 1) return true;
  const activeReasons: Record<LockReason, boolean> = {
    signOn: settings.variant === "signOn" && hasValue,
    once: !isNewPerson(context) && hasValue && !isStaffForm(context),
  };
  return locks.some((lockReason) => activeReasons[lockReason]);
}

export function isDocumentLocked(context: FormContext): boolean {
  const { KIV, settings, user } = context;
  if (settings.variant === "completion") return false;
  if (toInteger(user.cannot_edit) === 1) return true;
  if (empty(user.idnumber)) return false;
  if (settings.variant === "signOn") return !empty(user.idtype);
  const isOwnOrFamilyRecord =
    settings.variant === "editing" || (settings.variant === "relative" && !isNewPerson(context));
  return isOwnOrFamilyRecord && hasLockedDocumentType(KIV, user);
}
