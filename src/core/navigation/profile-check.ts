import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { wholeOrZero } from "../../utilities/numbers.ts";
import {
  fieldsOf,
  isAnswerable,
  isConsentQuestion,
  profileParts,
  recordOf,
  type Setting,
} from "../config/profile-fields.ts";
import { constants } from "../constants.ts";
import { isOn } from "../envelope.ts";
import { isPostalCode } from "../formats/postal-codes.ts";
import type { UserFields } from "../kiv.ts";

type Fields = Partial<UserFields> & Record<string, unknown>;

export interface ProfileGaps {
  /** Policy keys and custom field names, in the order of the profile page. */
  fields: string[];
  postalCode?: "missing" | "malformed";
}

const customFields = ["custom_0", "custom_1", "custom_2", "custom_3", "custom_4"];

const NOT_ANSWERED = 2;

/** How the clinic treats a part of the profile; undefined where it says nothing of it. */
export function fieldPolicy(setting: Setting, key: string): number | undefined {
  const policies = [
    recordOf(setting("userInfoPolicy"))[key],
    setting(`userInfoPolicy${key.charAt(0).toUpperCase()}${key.slice(1)}`),
    setting(key),
  ];
  return policies.map(wholeOrZero).find((policy) => policy !== 0);
}

const isCompulsory = (setting: Setting, key: string) => fieldPolicy(setting, key) === constants.FIELD_COMPULSORY;

function postalCodeGap(user: Fields, prefix: string): ProfileGaps["postalCode"] {
  if (realEmpty(user.cp)) return "missing";
  return isPostalCode(prefix, String(user.cp), user.country) ? undefined : "malformed";
}

/** The first missing part stands for the whole address, so the postal code is looked at only when it is reached. */
function addressGap(user: Fields, setting: Setting): Pick<ProfileGaps, "postalCode"> | undefined {
  const prefix = String(setting("defaultPrefix") ?? "");
  for (const field of fieldsOf(setting, "kivAddress")) {
    if (field === "cp" && !isOn(setting("kivValidateZipCode"))) continue;
    const postalCode = field === "cp" ? postalCodeGap(user, prefix) : undefined;
    if (postalCode) return { postalCode };
    if (realEmpty(user[field])) return {};
  }
  return undefined;
}

function isIdentityMissing(user: Fields, setting: Setting, isOwn: boolean): boolean {
  if (!isOwn && !isOn(setting("kivRelativeFollowsParentIdnumberCompulsoriness"))) return false;
  return realEmpty(user.idnumber) || !Object.hasOwn(recordOf(setting("idtypes")), String(user.idtype));
}

function missingCustomFields(user: Fields, setting: Setting, isOwn: boolean): string[] {
  const configured = recordOf(setting("customsLoginConfigurations"));
  return customFields.filter((name) => {
    const question = configured[name];
    const { policy, enabled } = recordOf(question);
    const isAsked = wholeOrZero(policy) === constants.FIELD_COMPULSORY && wholeOrZero(enabled) === 1;
    const isForOthers = isOwn || !isConsentQuestion(question);
    return isAsked && isAnswerable(question) && isForOthers && realEmpty(user[name]);
  });
}

function openConsents(user: Fields, setting: Setting, isOwn: boolean): string[] {
  if (!isOwn) {
    return isOn(setting("showCaregiverPrivacyPolicy")) && empty(user.privacy_caregiver) ? ["kivPrivacyCaregiver"] : [];
  }
  const consents: [key: string, field: string][] = [
    ["kivPrivacySurvey", "privacy_review"],
    ["kivPrivacyPromotion", "privacy_promotions"],
  ];
  return consents
    .filter(([key, field]) => isOn(setting(key)) && Number(user[field]) === NOT_ANSWERED)
    .map(([key]) => key);
}

/** What the clinic demands of a profile and the record lacks. */
export function profileGaps(user: Fields, setting: Setting, isOwn: boolean): ProfileGaps {
  const gaps: ProfileGaps = { fields: [] };
  for (const key of profileParts) {
    const fields = fieldsOf(setting, key);
    if (!isCompulsory(setting, key) || fields.length === 0) continue;
    if (key === "kivAddress") {
      const gap = addressGap(user, setting);
      if (gap) gaps.fields.push(key);
      gaps.postalCode = gap?.postalCode;
    } else if (key === "kivIdnumber") {
      if (isIdentityMissing(user, setting, isOwn)) gaps.fields.push(key);
    } else if (fields.every((field) => realEmpty(user[field]))) {
      gaps.fields.push(key);
    }
  }
  const more = [...missingCustomFields(user, setting, isOwn), ...openConsents(user, setting, isOwn)];
  return { ...gaps, fields: [...new Set([...gaps.fields, ...more])] };
}
