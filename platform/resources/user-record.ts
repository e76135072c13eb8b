import { birthdayText, fullName, mayUseBackOffice, type Person, relativesOf } from "../demo/people.ts";
import { rightNames } from "../demo/rights.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, flag, text } from "../kernel/fields.ts";
import { inItsManner } from "../kernel/manner.ts";
import { dateText } from "../kernel/time.ts";
import { cardStorage } from "../providers/methods.ts";

/** A new field of the profile gets its name here. */
const askedTexts =
  "social_name gender social_gender birthplace idtype hometel otherphone email2 skypeid address street_number cp neighborhood city province region country custom_0 custom_1 custom_2 custom_3 custom_4 language payment_method subscription device_uuid vat_number invoice_number";
const consents = "privacy privacy_promotions privacy_review privacy_caregiver";
/** What a profile form may send; ids, roles and rights are never taken from a form. */
export const profileFields = `${askedTexts} ${consents} fname lname lname_2 lname2 birthday idnumber phone email communication wants_sms wants_email wants_voice`;

const textFields =
  `${askedTexts} insuranceid preSelectLastBookedInsurance legacyid worktel email_cc insurance_plan`.split(" ");
const flagFields =
  `${consents} onetime_user is_sso_user is_saml_user is_spid_user is_orvessa_user certified cannot_edit checkin_disabled dossier_privacy dossier_strong_auth results_privacy_denied hide_history`.split(
    " ",
  );

/** What comes with the profile when somebody is registered. */
export const formFields = `${profileFields} userid parentid registration_src regSurvey_1_resp regSurvey_1_req regSurvey_1_ord regSurvey_1_text bypass_all_duplicates __utmz`;

export const deviceFields = "device_model device_platform device_uuid device_version device_token";

const syncDuration = 15;

/** When the clinic's own system last sent this person's documents; without a say in it, that is now. */
const syncTime = (clinic: Clinic, person: Person): unknown => {
  const asked = Number(person.dossier_sync_asked ?? Number.NaN);
  if (asked + syncDuration <= clinic.unix()) return asked + syncDuration;
  return "dossier_syncd" in person ? person.dossier_syncd : clinic.unix();
};

const inPeoplesManner = inItsManner({
  flags: `${flagFields.filter((name) => !name.startsWith("dossier_")).join(" ")} pwd_expired wants_sms wants_email wants_voice ${rightNames.join(" ")}`,
  optional:
    "birthday_formatted device_uuid insuranceid preSelectLastBookedInsurance preSelectLastBookedArea dossier_syncd last_sent_vcode validated auth_mode insurance_plan vat_number invoice_number worktel email_cc legacyid user_payment",
});

/** A date of another form comes with a second one in the clinic's. */
const birthdayFields = (clinic: Clinic, person: Person): Fields => {
  const birthday = birthdayText(clinic, person);
  return Number(person.id) % 2 ? { birthday: person.birthday, birthday_formatted: birthday } : { birthday };
};

/** The fields of a person that relatives' lists show as well. */
const ownFields = (clinic: Clinic, person: Person): Fields => {
  const lname_2 = text(person.lname_2);
  const read = (names: string[], value: (field: unknown) => unknown) =>
    Object.fromEntries(names.map((name) => [name, value(person[name])]));
  return inPeoplesManner(person.id, {
    ...read(textFields, text),
    ...read(flagFields, (field) => Number(field ?? 0)),
    id: person.id,
    userid: person.id,
    memberid: person.id,
    fname: person.fname,
    lname: person.lname,
    lname_2,
    lname2: lname_2,
    ...birthdayFields(clinic, person),
    insurance_plan: text(person.insurance_plan),
    idnumber: person.idnumber,
    phone: person.phone,
    email: person.email,
    bad_phone: text(person.bad_phone) || "0",
    bad_email: text(person.bad_email) || "0",
    bad_hometel: "0",
    communication: text(person.communication) || "all",
    wants_sms: Number(person.wants_sms ?? 1),
    wants_email: Number(person.wants_email ?? 1),
    wants_voice: Number(person.wants_voice ?? 1),
    dossier_syncd: syncTime(clinic, person),
    reservations_syncd: clinic.unix(),
  });
};

/** A person as the platform sends it. */
export const userRecord = (clinic: Clinic, person: Person, auth_mode = ""): Fields => {
  const relatives = relativesOf(clinic, person.id);
  return inPeoplesManner(person.id, {
    ...ownFields(clinic, person),
    is_admin: person.is_admin,
    position: person.position,
    auth_mode,
    trustability: Number(person.trustability),
    validated: person.validated,
    last_sent_vcode: person.last_sent_vcode ?? "",
    created: person.created,
    pwd_expired: person.pwd_expired,
    privacy_history: JSON.stringify({ privacy: { modified: person.privacy_modified } }),
    parents: Object.fromEntries(relatives.map((relative) => [relative.id, fullName(relative)])),
    parents_info: Object.fromEntries(relatives.map((relative) => [relative.id, ownFields(clinic, relative)])),
    favorite_resources: person.favorite_resources,
    preSelectLastBookedArea: person.preSelectLastBookedArea ?? null,
    user_payment: person.user_payment ?? [],
    user_payment_info: person.user_payment_info ?? cardStorage,
    issues: person.segments_info ?? [],
    segments_info: person.segments_info ?? [],
    ...(mayUseBackOffice(person) ? rightsOf(person) : {}),
  });
};

export const rightsOf = (person: Person): Fields =>
  inPeoplesManner(person.id, Object.fromEntries(rightNames.map((name) => [name, Number(person[name] ?? 0)])));

const texts = new Set(textFields.concat("fname lname idnumber phone email communication".split(" ")));

/** The single switches of a form, joined as pages read them back. */
const channels = (data: Fields): string => {
  const byPhone = flag(data.wants_sms) || flag(data.wants_voice);
  if (flag(data.wants_email)) return byPhone ? "all" : "email";
  return byPhone ? "sms" : "none";
};

/** Takes a form's fields over; the text "null" clears a field, a check box arrives as true or false. */
export const storeProfile = (clinic: Clinic, person: Person, data: Fields): void => {
  for (const name of profileFields.split(" ")) {
    if (!(name in data)) continue;
    const value = text(data[name]) === "null" ? "" : text(data[name]).trim();
    if (name === "birthday") {
      const day = clinic.parseDate(value);
      person.birthday = day === undefined ? "" : dateText(day, "jp").replaceAll("/", "-");
    } else if (name === "lname2" || name === "lname_2") {
      person.lname_2 = value;
    } else {
      const ticked = value === "true" ? "1" : value === "false" ? "0" : value;
      person[name] = texts.has(name) ? ticked : Number(ticked) || 0;
    }
  }
  if ("wants_sms" in data && !("communication" in data)) person.communication = channels(data);
};
