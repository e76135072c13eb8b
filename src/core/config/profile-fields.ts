import { empty } from "../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../utilities/numbers.ts";
import { isFlagOn } from "../platform-data.ts";

export type SettingGetter = (name: string) => unknown;

const BRAZIL_PHONE_PREFIX = "+55";
const CONSENT_FIELD_TYPE = "6";
/** The types of custom fields that a form can show: line, text, choice, date and consent. */
const SUPPORTED_FIELD_TYPES = ["0", "1", "2", "3", CONSENT_FIELD_TYPE];

export const toObjectOrEmpty = (value: unknown) =>
  value && typeof value === "object" ? (value as Record<string, unknown>) : {};

/** Returns an empty list if the clinic has no document types, because it asks for no document number then. */
function getIdentityDocumentFields(getSetting: SettingGetter): string[] {
  const types = Object.keys(toObjectOrEmpty(getSetting("idtypes"))).length;
  if (types === 0) return [];
  return types > 1 ? ["idtype", "idnumber"] : ["idnumber"];
}

function getAddressFields(getSetting: SettingGetter): string[] {
  const isBrazil = String(getSetting("defaultPrefix") ?? "") === BRAZIL_PHONE_PREFIX;
  return [
    "address",
    ...(isFlagOn(getSetting("showStreetNumberInAddress")) ? ["street_number"] : []),
    "cp",
    "city",
    ...(isBrazil ? ["region", "neighborhood"] : ["province"]),
    "country",
  ];
}

/**
 * The fields of each part of the profile, in the order of the page. Each key is the name of the part in the clinic's
 * setting `userInfoPolicy`. The forms and the check for missing data both use this list, so that no required field is
 * missing in the forms.
 */
const FIELDS_BY_PART = {
  kivName: ["fname"],
  kivSocialName: ["social_name"],
  kivLastName: ["lname"],
  kivLastName2: ["lname2", "lname_2"],
  kivMobile: ["phone"],
  kivEmail: ["email"],
  kivLandline: ["hometel"],
  kivOtherphone: ["otherphone"],
  kivSkypeid: ["skypeid"],
  kivBirthday: ["birthday"],
  kivBirthplace: ["birthplace"],
  kivGender: ["gender"],
  kivSocialGender: ["social_gender"],
  kivIdnumber: getIdentityDocumentFields,
  kivAddress: getAddressFields,
  kivPayment_method: ["payment_method"],
  kivSubscription: ["subscription"],
  kivPrivacyPromotion: ["privacy_promotions"],
  kivPrivacySurvey: ["privacy_review"],
  kivPrivacyCaregiver: ["privacy_caregiver"],
} satisfies Record<string, string[] | ((setting: SettingGetter) => string[])>;

export type ProfilePart = keyof typeof FIELDS_BY_PART;
export const PROFILE_PARTS = Object.keys(FIELDS_BY_PART) as ProfilePart[];

export function getProfilePartFields(getSetting: SettingGetter, part: ProfilePart): readonly string[] {
  const fields: string[] | ((setting: SettingGetter) => string[]) = FIELDS_BY_PART[part];
  return typeof fields === "function" ? fields(getSetting) : fields;
}

/** Whether a form can show this custom field. Files, for example, cannot be uploaded there. */
export function isSupportedCustomField(customField: unknown): boolean {
  const { type, options } = toObjectOrEmpty(toObjectOrEmpty(customField).properties);
  const kind = String(toIntegerOrZero(type));
  return SUPPORTED_FIELD_TYPES.includes(kind) && (kind !== "2" || !empty(options));
}

export const isConsentField = (customField: unknown): boolean =>
  String(toObjectOrEmpty(toObjectOrEmpty(customField).properties).type) === CONSENT_FIELD_TYPE;
