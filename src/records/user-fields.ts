import type { Flag, Id, SessionRecord } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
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

export interface StoredPayment {
  user_paymentid: Id;
  /** "paypal", or a card. */
  type?: string;
  card_type?: string;
  last_four?: string;
  holder?: string;
  expire_month?: string | number;
  expire_year?: string | number;
  account?: string;
}

/** A consent: given, refused, or 2 while the person has not answered. */
type Consent = Flag | 2 | "2";
type UnixSeconds = number | string | null;

/** Each answer carries what it is about, so every field may be missing. */
export interface UserFields extends Partial<Record<StaffRight, Flag>>, Partial<Record<TextField, string>> {
  /** The person's id, under each name that the platform uses. */
  id?: Id;
  userid?: Id;
  memberid?: Id | null;
  /** Set on the signed-in user only. */
  sessionid?: string;
  lname2?: string;
  lname_2?: string;
  bad_phone?: Flag;
  bad_hometel?: Flag;
  bad_email?: Flag;
  /** Profile code; 1 to 4 are back-office users. */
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
  /** Last contact validation; empty when a contact still has to be validated. */
  validated?: UnixSeconds;
  /** Set on a record into which another was merged. */
  mergeeid?: Id | null;
  /** Unix seconds. */
  created?: number | string;
  last_sent_vcode?: UnixSeconds;
  pwd_expired?: Flag;
  cannot_edit?: Flag;
  privacy?: Consent;
  privacy_promotions?: Consent;
  privacy_review?: Consent;
  privacy_caregiver?: Consent;
  /** How the clinic may reach the person; "sms" stands for text messages and calls. */
  communication?: "all" | "sms" | "email" | "none" | "";
  /** The same by single channel, where the platform tells them apart. */
  wants_sms?: Flag;
  wants_email?: Flag;
  wants_voice?: Flag;
  /** The removal of data that is under way or done: one of the constants `HIDE_HISTORY_…`. */
  hide_history?: number | string;
  /** JSON text; see `getPrivacyHistoryPrivacyModified`. */
  privacy_history?: string;
  /** Relatives: id to shown name. */
  parents?: Record<string, string>;
  parents_info?: Record<string, UserFields>;
  user_payment?: StoredPayment | null;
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
  session?: SessionRecord;
}

/** The platform sends the second surname under two names. */
export const secondSurname = (user: UserFields): string => (empty(user.lname2) ? user.lname_2 : user.lname2) || "";

/** The name that the person wants to be called by. */
export function fullName(user: UserFields): string {
  const first = empty(user.social_name) ? user.fname : user.social_name;
  const second = secondSurname(user);
  return `${first ?? ""} ${user.lname ?? ""}${second && ` ${second}`}`;
}

/** "Ugo Sartori (14/02/1983)": there may be two of that name. */
export const withBirthday = (name: string, birthday: unknown): string =>
  name && !empty(birthday) ? `${name} (${birthday})` : name;

/** The name as the person who reads it needs it: families know who is who. */
export const toldApart = (KIV: Kiv, name: string, birthday: unknown): string =>
  KIV.isAdminLoggedIn() ? withBirthday(name, birthday) : name;

/** The wire's "null" clears a field, and a ticked box is a "1": pages read neither the word nor true and false. */
export const asStored = (data: Record<string, unknown>): UserFields =>
  Object.fromEntries(
    Object.entries(data).map(([name, value]) => [
      name,
      value === "null" ? "" : typeof value === "boolean" ? String(Number(value)) : value,
    ]),
  );

/** The date as people of this clinic write it; the platform may send it in another form besides. */
export function withClinicsBirthday(user: UserFields): UserFields {
  const { birthday, birthday_formatted } = user;
  return empty(birthday_formatted) || String(birthday ?? "").includes("/")
    ? user
    : { ...user, birthday: birthday_formatted };
}
