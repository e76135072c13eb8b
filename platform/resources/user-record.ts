import { formatBirthday, getFullName, type Person, relativesOf } from "../demo/people.ts";
import { staffRightNames } from "../demo/rights.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, isFlagOn, toText } from "../kernel/fields.ts";
import { defineRecordVariation } from "../kernel/response-variants.ts";
import { formatDate } from "../kernel/time.ts";
import { cardStorageFields } from "../providers/payment-methods.ts";

/** Text fields of the profile. Add the names of new text fields here. */
const profileTextFields =
  "social_name gender social_gender birthplace idtype hometel otherphone email2 skypeid address street_number cp neighborhood city province region country custom_0 custom_1 custom_2 custom_3 custom_4 language payment_method subscription device_uuid vat_number invoice_number";
const consentFields = "privacy privacy_promotions privacy_review privacy_caregiver";
/**
 * Names of the fields that a profile form can change. Changes to all other fields, such as roles and rights, are
 * ignored.
 */
export const profileFields = `${profileTextFields} ${consentFields} fname lname lname_2 lname2 birthday idnumber phone email communication wants_sms wants_email wants_voice`;

const personTextFields =
  `${profileTextFields} insuranceid preSelectLastBookedInsurance legacyid worktel email_cc insurance_plan`.split(" ");
const personFlagFields =
  `${consentFields} onetime_user is_sso_user is_saml_user is_spid_user is_orvessa_user certified cannot_edit checkin_disabled dossier_privacy dossier_strong_auth results_privacy_denied hide_history`.split(
    " ",
  );

/** Names of the request fields that the registration, the duplicate check and changes of a profile accept. */
export const registrationFields = `${profileFields} userid parentid registration_src regSurvey_1_resp regSurvey_1_req regSurvey_1_ord regSurvey_1_text bypass_all_duplicates __utmz`;

export const deviceFieldNames = "device_model device_platform device_uuid device_version device_token";

const SYNC_DURATION_SECONDS = 15;

/**
 * Returns the time of the latest synchronisation with the clinic's own system. Returns the current time if none was
 * recorded.
 */
const getLastSyncTime = (clinic: Clinic, person: Person): unknown => {
  const syncRequestedAt = Number(person.dossier_sync_asked ?? Number.NaN);
  if (syncRequestedAt + SYNC_DURATION_SECONDS <= clinic.unixSeconds()) return syncRequestedAt + SYNC_DURATION_SECONDS;
  return "dossier_syncd" in person ? person.dossier_syncd : clinic.unixSeconds();
};

const varyPersonFieldForms = defineRecordVariation({
  flags: `${personFlagFields.filter((name) => !name.startsWith("dossier_")).join(" ")} pwd_expired wants_sms wants_email wants_voice ${staffRightNames.join(" ")}`,
  optional:
    "birthday_formatted device_uuid insuranceid preSelectLastBookedInsurance preSelectLastBookedArea dossier_syncd last_sent_vcode validated auth_mode insurance_plan vat_number invoice_number worktel email_cc legacyid user_payment",
});

/**
 * Returns the birthday in the clinic's format. People with an odd id get an ISO date instead, and the clinic's format
 * in `birthday_formatted`, so that the app meets both forms.
 */
const createBirthdayFields = (clinic: Clinic, person: Person): Fields => {
  const birthday = formatBirthday(clinic, person);
  return Number(person.id) % 2 ? { birthday: person.birthday, birthday_formatted: birthday } : { birthday };
};

/** Creates the fields that a user's own record and the records of the user's relatives both contain. */
const createPersonFields = (clinic: Clinic, person: Person): Fields => {
  const lname_2 = toText(person.lname_2);
  const readFields = (names: string[], value: (field: unknown) => unknown) =>
    Object.fromEntries(names.map((name) => [name, value(person[name])]));
  return varyPersonFieldForms(person.id, {
    ...readFields(personTextFields, toText),
    ...readFields(personFlagFields, (field) => Number(field ?? 0)),
    id: person.id,
    userid: person.id,
    memberid: person.id,
    fname: person.fname,
    lname: person.lname,
    lname_2,
    lname2: lname_2,
    ...createBirthdayFields(clinic, person),
    insurance_plan: toText(person.insurance_plan),
    idnumber: person.idnumber,
    phone: person.phone,
    email: person.email,
    bad_phone: toText(person.bad_phone) || "0",
    bad_email: toText(person.bad_email) || "0",
    bad_hometel: "0",
    communication: toText(person.communication) || "all",
    wants_sms: Number(person.wants_sms ?? 1),
    wants_email: Number(person.wants_email ?? 1),
    wants_voice: Number(person.wants_voice ?? 1),
    dossier_syncd: getLastSyncTime(clinic, person),
    reservations_syncd: clinic.unixSeconds(),
  });
};

/** Creates a user's record, which also contains the records of the user's relatives. */
export const createUserRecord = (clinic: Clinic, person: Person, auth_mode = ""): Fields => {
  const relatives = relativesOf(clinic, person.id);
  return varyPersonFieldForms(person.id, {
    ...createPersonFields(clinic, person),
    is_admin: person.is_admin,
    position: person.position,
    auth_mode,
    trustability: Number(person.trustability),
    validated: person.validated,
    last_sent_vcode: person.last_sent_vcode ?? "",
    created: person.created,
    pwd_expired: person.pwd_expired,
    privacy_history: JSON.stringify({ privacy: { modified: person.privacy_modified } }),
    parents: Object.fromEntries(relatives.map((relative) => [relative.id, getFullName(relative)])),
    parents_info: Object.fromEntries(relatives.map((relative) => [relative.id, createPersonFields(clinic, relative)])),
    favorite_resources: person.favorite_resources,
    preSelectLastBookedArea: person.preSelectLastBookedArea ?? null,
    user_payment: person.user_payment ?? [],
    user_payment_info: person.user_payment_info ?? cardStorageFields,
    issues: person.segments_info ?? [],
    segments_info: person.segments_info ?? [],
  });
};

/** Creates the rights of staff, which only the response to a sign-in contains. */
export const createRightsFields = (person: Person): Fields =>
  varyPersonFieldForms(person.id, Object.fromEntries(staffRightNames.map((name) => [name, Number(person[name] ?? 0)])));

const fieldsStoredAsText = new Set(
  personTextFields.concat("fname lname idnumber phone email communication".split(" ")),
);

/** Combines the check boxes for text messages, calls and emails into one value: "all", "email", "sms" or "none". */
const combineChannels = (data: Fields): string => {
  const isByPhone = isFlagOn(data.wants_sms) || isFlagOn(data.wants_voice);
  if (isFlagOn(data.wants_email)) return isByPhone ? "all" : "email";
  return isByPhone ? "sms" : "none";
};

/** Saves the fields of a profile form. The text "null" empties a field, and check boxes arrive as "true" or "false". */
export const updateProfile = (clinic: Clinic, person: Person, data: Fields): void => {
  for (const name of profileFields.split(" ")) {
    if (!(name in data)) continue;
    const value = toText(data[name]) === "null" ? "" : toText(data[name]).trim();
    if (name === "birthday") {
      const day = clinic.parseDate(value);
      person.birthday = day === undefined ? "" : formatDate(day, "jp").replaceAll("/", "-");
    } else if (name === "lname2" || name === "lname_2") {
      person.lname_2 = value;
    } else {
      const storedValue = value === "true" ? "1" : value === "false" ? "0" : value;
      person[name] = fieldsStoredAsText.has(name) ? storedValue : Number(storedValue) || 0;
    }
  }
  if ("wants_sms" in data && !("communication" in data)) person.communication = combineChannels(data);
};
