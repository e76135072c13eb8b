import { empty } from "../../utilities/emptiness.ts";
import { wholeOrZero } from "../../utilities/numbers.ts";
import { isOn } from "../envelope.ts";

export type Setting = (name: string) => unknown;

const BRAZIL = "+55";
const CONSENT = "6";
/** Kinds of questions that a form can ask: a line, a text, a choice, a date and a consent. */
const ANSWERABLE = ["0", "1", "2", "3", CONSENT];

export const recordOf = (value: unknown) =>
  value && typeof value === "object" ? (value as Record<string, unknown>) : {};

/** Without types a document has no number either. */
function documentFields(setting: Setting): string[] {
  const types = Object.keys(recordOf(setting("idtypes"))).length;
  if (types === 0) return [];
  return types > 1 ? ["idtype", "idnumber"] : ["idnumber"];
}

function addressFields(setting: Setting): string[] {
  const isBrazil = String(setting("defaultPrefix") ?? "") === BRAZIL;
  return [
    "address",
    ...(isOn(setting("showStreetNumberInAddress")) ? ["street_number"] : []),
    "cp",
    "city",
    ...(isBrazil ? ["region", "neighborhood"] : ["province"]),
    "country",
  ];
}

/**
 * What the app can ask of a person, in the order of the profile: the fields of the record by the key of the clinic's
 * policy. The forms ask them, and the check for missing data looks at them, so that nobody owes what no form asks.
 */
const parts = {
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
  kivIdnumber: documentFields,
  kivAddress: addressFields,
  kivPayment_method: ["payment_method"],
  kivSubscription: ["subscription"],
  kivPrivacyPromotion: ["privacy_promotions"],
  kivPrivacySurvey: ["privacy_review"],
  kivPrivacyCaregiver: ["privacy_caregiver"],
} satisfies Record<string, string[] | ((setting: Setting) => string[])>;

export type ProfilePart = keyof typeof parts;
export const profileParts = Object.keys(parts) as ProfilePart[];

export function fieldsOf(setting: Setting, part: ProfilePart): readonly string[] {
  const fields: string[] | ((setting: Setting) => string[]) = parts[part];
  return typeof fields === "function" ? fields(setting) : fields;
}

/** Whether somebody can answer a question of the clinic's own in a form; a file for example cannot be left there. */
export function isAnswerable(question: unknown): boolean {
  const { type, options } = recordOf(recordOf(question).properties);
  const kind = String(wholeOrZero(type));
  return ANSWERABLE.includes(kind) && (kind !== "2" || !empty(options));
}

export const isConsentQuestion = (question: unknown): boolean =>
  String(recordOf(recordOf(question).properties).type) === CONSENT;
