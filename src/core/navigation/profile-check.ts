/*
 * Compares a user's record with the clinic's settings and lists what the profile page still has to
 * ask for. `findProfileGaps` goes through the profile parts first and gives the address and the
 * identity document their own checks. It then adds custom fields and consents, which do not depend
 * on the policy of a part. The functions only read the record and the settings, and `isOwn`
 * loosens or changes several checks for a family member.
 */
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../utilities/numbers.ts";
import {
  getProfilePartFields,
  isConsentField,
  isSupportedCustomField,
  PROFILE_PARTS,
  type SettingGetter,
  toObjectOrEmpty,
} from "../config/profile-fields.ts";
import { constants } from "../constants.ts";
import { isValidPostalCode } from "../formats/postal-codes.ts";
import type { UserFields } from "../kiv.ts";
import { isFlagOn } from "../platform-data.ts";

type ProfileRecord = Partial<UserFields> & Record<string, unknown>;

export interface ProfileGaps {
  /** Policy keys and custom field names, in the order of the profile page. */
  fields: string[];
  /**
   * Set only if `fields` contains `kivAddress`. It stays undefined if another address field was
   * found empty first.
   */
  postalCode?: "missing" | "malformed";
}

const CUSTOM_FIELD_NAMES = ["custom_0", "custom_1", "custom_2", "custom_3", "custom_4"];

const UNANSWERED_CONSENT = 2;

/** Returns the clinic's policy for a part of the profile, or undefined if there is none. */
export function getFieldPolicy(getSetting: SettingGetter, key: string): number | undefined {
  // For `kivAddress` these are the entry `kivAddress` in `userInfoPolicy`, then the settings
  // `userInfoPolicyKivAddress` and `kivAddress`. The first value other than 0 wins, so a 0 does
  // not switch off a policy that is set in a later place.
  const policies = [
    toObjectOrEmpty(getSetting("userInfoPolicy"))[key],
    getSetting(`userInfoPolicy${key.charAt(0).toUpperCase()}${key.slice(1)}`),
    getSetting(key),
  ];
  return policies.map(toIntegerOrZero).find((policy) => policy !== 0);
}

const isCompulsory = (getSetting: SettingGetter, key: string) =>
  getFieldPolicy(getSetting, key) === constants.FIELD_COMPULSORY;

function checkPostalCode(user: ProfileRecord, prefix: string): ProfileGaps["postalCode"] {
  if (realEmpty(user.cp)) return "missing";
  return isValidPostalCode(prefix, String(user.cp), user.country) ? undefined : "malformed";
}

/**
 * Checks the fields in their order and stops at the first gap, so the postal code is only checked if everything before
 * it is complete.
 */
function findAddressGap(user: ProfileRecord, getSetting: SettingGetter): Pick<ProfileGaps, "postalCode"> | undefined {
  const prefix = String(getSetting("defaultPrefix") ?? "");
  for (const field of getProfilePartFields(getSetting, "kivAddress")) {
    // Without this flag even an empty postal code is no gap.
    if (field === "cp" && !isFlagOn(getSetting("kivValidateZipCode"))) continue;
    const postalCode = field === "cp" ? checkPostalCode(user, prefix) : undefined;
    if (postalCode) return { postalCode };
    // An empty object still means that the address has a gap, but says nothing about the postal
    // code. The caller tests the object itself, so undefined must stay reserved for a complete
    // address.
    if (realEmpty(user[field])) return {};
  }
  return undefined;
}

function isIdentityDocumentMissing(user: ProfileRecord, getSetting: SettingGetter, isOwn: boolean): boolean {
  if (!isOwn && !isFlagOn(getSetting("kivRelativeFollowsParentIdnumberCompulsoriness"))) return false;
  // A number alone is not enough: its type must be one of the clinic's own keys in `idtypes`. If
  // that setting has no entries, every document counts as missing.
  return realEmpty(user.idnumber) || !Object.hasOwn(toObjectOrEmpty(getSetting("idtypes")), String(user.idtype));
}

function findMissingCustomFields(user: ProfileRecord, getSetting: SettingGetter, isOwn: boolean): string[] {
  const fieldSettings = toObjectOrEmpty(getSetting("customsLoginConfigurations"));
  return CUSTOM_FIELD_NAMES.filter((name) => {
    const field = fieldSettings[name];
    const { policy, enabled } = toObjectOrEmpty(field);
    const isRequired = toIntegerOrZero(policy) === constants.FIELD_COMPULSORY && toIntegerOrZero(enabled) === 1;
    // Custom fields that ask for consent are required only in the user's own record.
    const isForThisPerson = isOwn || !isConsentField(field);
    return isRequired && isSupportedCustomField(field) && isForThisPerson && realEmpty(user[name]);
  });
}

function findUnansweredConsents(user: ProfileRecord, getSetting: SettingGetter, isOwn: boolean): string[] {
  if (!isOwn) {
    return isFlagOn(getSetting("showCaregiverPrivacyPolicy")) && empty(user.privacy_caregiver)
      ? ["kivPrivacyCaregiver"]
      : [];
  }
  const consents: [key: string, field: string][] = [
    ["kivPrivacySurvey", "privacy_review"],
    ["kivPrivacyPromotion", "privacy_promotions"],
  ];
  // Only the value 2 counts as unanswered. A field that is absent becomes NaN and is not reported.
  return consents
    .filter(([key, field]) => isFlagOn(getSetting(key)) && Number(user[field]) === UNANSWERED_CONSENT)
    .map(([key]) => key);
}

/**
 * Returns the required fields that are missing in the user's record, the consents that the user has not answered, and
 * whether the postal code is wrong. `isOwn` is false for a family member's record.
 */
export function findProfileGaps(user: ProfileRecord, getSetting: SettingGetter, isOwn: boolean): ProfileGaps {
  const gaps: ProfileGaps = { fields: [] };
  for (const key of PROFILE_PARTS) {
    const fields = getProfilePartFields(getSetting, key);
    // A part without fields must be skipped here, because `every` below is true for an empty list
    // and would report it as missing.
    if (!isCompulsory(getSetting, key) || fields.length === 0) continue;
    if (key === "kivAddress") {
      const gap = findAddressGap(user, getSetting);
      if (gap) gaps.fields.push(key);
      gaps.postalCode = gap?.postalCode;
    } else if (key === "kivIdnumber") {
      if (isIdentityDocumentMissing(user, getSetting, isOwn)) gaps.fields.push(key);
    } else if (fields.every((field) => realEmpty(user[field]))) {
      // One filled field is enough for these parts. They are reported only if all their fields are
      // empty.
      gaps.fields.push(key);
    }
  }
  const otherFields = [
    ...findMissingCustomFields(user, getSetting, isOwn),
    ...findUnansweredConsents(user, getSetting, isOwn),
  ];
  // The set drops repeated names and keeps the first place of each, so the profile parts stay
  // ahead of the custom fields and consents.
  return { ...gaps, fields: [...new Set([...gaps.fields, ...otherFields])] };
}
