import type { Kiv } from "../core/kiv.ts";
import type { Flag, Id, SessionTimeLimits } from "../core/platform-data.ts";
import type { StaffRight } from "../core/session/staff-rights.ts";
import { empty } from "../utilities/emptiness.ts";

type TextField =
  | "fname"
  | "lname"
  | "social_name"
  | "gender"
  | "social_gender"
  | "birthday"
  | "birthday_formatted"
  | "birthplace"
  | "idtype"
  | "idnumber"
  | "phone"
  | "hometel"
  | "otherphone"
  | "worktel"
  | "email"
  | "email2"
  | "email_cc"
  | "skypeid"
  | "address"
  | "street_number"
  | "cp"
  | "neighborhood"
  | "city"
  | "province"
  | "region"
  | "country"
  | "custom_0"
  | "custom_1"
  | "custom_2"
  | "custom_3"
  | "custom_4"
  | "language"
  | "payment_method"
  | "subscription"
  | "insurance_plan";

export interface StoredPaymentMethod {
  user_paymentid: Id;
  /** "paypal" or a card type. */
  type?: string;
  card_type?: string;
  last_four?: string;
  holder?: string;
  expire_month?: string | number;
  expire_year?: string | number;
  account?: string;
}

/** Consent: given, refused, or 2 if the user has not answered. */
type Consent = Flag | 2 | "2";
type UnixSeconds = number | string | null;

/** All fields are optional, because each response contains only some of them. */
export interface UserFields extends Partial<Record<StaffRight, Flag>>, Partial<Record<TextField, string>> {
  /** `id`, `userid` and `memberid` all contain the user's id, because the platform uses different names for it. */
  id?: Id;
  userid?: Id;
  memberid?: Id | null;
  /** Only set for the signed-in user. */
  sessionid?: string;
  lname2?: string;
  lname_2?: string;
  bad_phone?: Flag;
  bad_hometel?: Flag;
  bad_email?: Flag;
  /** Profile code. 1 to 4: staff. */
  is_admin?: number | string;
  /** "resource" for a doctor. */
  position?: string;
  auth_mode?: string;
  onetime_user?: Flag;
  is_sso_user?: Flag;
  is_saml_user?: Flag;
  is_spid_user?: Flag;
  is_orvessa_user?: Flag;
  certified?: Flag;
  trustability?: number | string;
  /** When a contact was last verified. Empty if a contact still has to be verified. */
  validated?: UnixSeconds;
  /** Set if another record was merged into this one. */
  mergeeid?: Id | null;
  /** Unix time in seconds. */
  created?: number | string;
  last_sent_vcode?: UnixSeconds;
  pwd_expired?: Flag;
  cannot_edit?: Flag;
  privacy?: Consent;
  privacy_promotions?: Consent;
  privacy_review?: Consent;
  privacy_caregiver?: Consent;
  /** How the clinic may contact the user. "sms" includes text messages and calls. */
  communication?: "all" | "sms" | "email" | "none" | "";
  /**
   * Whether the clinic may use text messages, emails and calls. Only set if the platform distinguishes these channels.
   */
  wants_sms?: Flag;
  wants_email?: Flag;
  wants_voice?: Flag;
  /** State of a data removal: one of the constants `HIDE_HISTORY_…`. */
  hide_history?: number | string;
  /** JSON text, see `getPrivacyHistoryPrivacyModified`. */
  privacy_history?: string;
  /** Family members. Key: id, value: displayed name. */
  parents?: Record<string, string>;
  parents_info?: Record<string, UserFields>;
  user_payment?: StoredPaymentMethod | null;
  user_payment_info?: Record<string, unknown>;
  device_uuid?: string;
  checkin_disabled?: Flag;
  favorite_resources?: Id[];
  insuranceid?: Id;
  preSelectLastBookedInsurance?: Id;
  preSelectLastBookedArea?: { areaid?: Id; province?: string; region?: string };
  issues?: unknown;
  segments_info?: { title: string; label: string }[];
  dossier_privacy?: Flag;
  dossier_strong_auth?: Flag;
  results_privacy_denied?: Flag;
  legacy_otp_validated?: Flag;
  dossier_syncd?: UnixSeconds;
  reservations_syncd?: UnixSeconds;
  session?: SessionTimeLimits;
}

/** Returns the second surname, which the platform sends in one of two fields. */
export const getSecondSurname = (user: UserFields): string => (empty(user.lname2) ? user.lname_2 : user.lname2) || "";

/** Returns the full name. Uses the social name, if there is one. */
export function getFullName(user: UserFields): string {
  const firstName = empty(user.social_name) ? user.fname : user.social_name;
  const secondLastName = getSecondSurname(user);
  return `${firstName ?? ""} ${user.lname ?? ""}${secondLastName && ` ${secondLastName}`}`;
}

/** Example: "Ugo Sartori (14/02/1983)". Distinguishes patients with the same name. */
export const addBirthdayToName = (name: string, birthday: unknown): string =>
  name && !empty(birthday) ? `${name} (${birthday})` : name;

/** Adds the birthday only for staff, because families know their members. */
export const addBirthdayToNameForStaff = (KIV: Kiv, name: string, birthday: unknown): string =>
  KIV.isAdminLoggedIn() ? addBirthdayToName(name, birthday) : name;

/**
 * Converts sent values to the form in which the platform returns them: "null", which clears a field, becomes an empty
 * text, and booleans become "1" or "0".
 */
export const convertToResponseFields = (data: Record<string, unknown>): UserFields =>
  Object.fromEntries(
    Object.entries(data).map(([name, value]) => [
      name,
      value === "null" ? "" : typeof value === "boolean" ? String(Number(value)) : value,
    ]),
  );

/** Uses the birthday in the clinic's date format, if the platform has sent both forms. */
export function applyClinicBirthdayFormat(user: UserFields): UserFields {
  const { birthday, birthday_formatted } = user;
  return empty(birthday_formatted) || String(birthday ?? "").includes("/")
    ? user
    : { ...user, birthday: birthday_formatted };
}
