import { healthRecords, paperResults } from "../demo/health-records.ts";
import { birthdayText, demoCode, type Person } from "../demo/people.ts";
import { ok, Refusal, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { flag, text } from "../kernel/fields.ts";
import { managedPerson } from "./contact-codes.ts";
import { userRecord } from "./user-record.ts";

const attempts = 5;

/** The datum by which the newer pages prove an identity. */
const provingField = (clinic: Clinic) => text(clinic.settings.fieldToUseForDossierActivation) || "idnumber";

const knownDatum = (clinic: Clinic, person: Person, field: string) =>
  ["birthdate", "birthday"].includes(field) ? birthdayText(clinic, person) : text(person[field]);

const wrongAttempt = (person: Person, msg: string): Refusal => {
  person.wrong_health_attempts = Number(person.wrong_health_attempts ?? 0) + 1;
  return refusal(msg);
};

const refuseBlocked = ({ wrong_health_attempts }: Person) => {
  if (Number(wrong_health_attempts ?? 0) < attempts) return;
  throw refusal("Too many wrong attempts. Please try again in an hour.", "VELQUIN_USER_TEMPORARY_BLOCKED");
};

/** A datum that the person knows, and the id of a result that the clinic has printed. */
const checkIdentity = ({ clinic, data }: SignedInCall, person: Person) => {
  refuseBlocked(person);
  const field = data.user_idnumber === undefined ? provingField(clinic) : "idnumber";
  const known = knownDatum(clinic, person, field).toLowerCase();
  const given = text(data.user_idnumber ?? data.user_identification_field)
    .trim()
    .toLowerCase();
  const result = text(data.episode_legacyid).trim();
  const results = healthRecords(clinic).filter(({ userid }) => userid === person.id);
  const isTheirs =
    paperResults[person.id] === result ||
    results.some(({ documents }) => documents.some(({ downloadid }) => downloadid === result));
  // Without the datum it is a search for new results of somebody who is known already.
  if (!given && !flag(person.dossier_strong_auth)) throw refusal("Please fill in every field.");
  if (given && !known) {
    throw new Refusal({
      result: "ERROR",
      specific_error: "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA",
      msg: "The clinic does not know this about you yet. Please call us.",
    });
  }
  if ((given && given !== known) || !isTheirs) {
    throw wrongAttempt(person, "This does not match what we know. Please check both fields.");
  }
};

const hiddenNumber = ({ phone, email }: Person) => (phone ? `the number ending in ${phone.slice(-2)}` : email);

/** Doors to somebody's health record: accepted terms, strong authentication, one-time code. */
export const healthAccess: Endpoint[] = [
  rest("GET", "init_kiv", "signedIn", { accepts: "module" }, ({ clinic }) =>
    ok({ fieldToUseForDossierActivation: provingField(clinic) }),
  ),

  rest("POST", "users/:id/_dossier_privacy", "signedIn", {}, (call) => {
    const person = managedPerson(call);
    const light = flag(call.clinic.settings.enableLightDossierActivation);
    Object.assign(person, { dossier_privacy: 1, results_privacy_denied: 0 }, light ? { dossier_strong_auth: 1 } : {});
    return ok(userRecord(call.clinic, person));
  }),

  rest(
    "POST",
    "users/:id/_dossier_strong_auth",
    "signedIn",
    { accepts: "user_identification_field user_idnumber episode_legacyid" },
    (call) => {
      const person = managedPerson(call);
      checkIdentity(call, person);
      if (person.clinicPhone && !flag(person.dossier_strong_auth)) {
        throw refusal(
          `We have sent a code to the number that the clinic knows, ${text(person.clinicPhone)}.`,
          "VELQUIN_DOSSIER_OTP_SENT_FOR_LEGACY_PHONE_VALIDATION",
        );
      }
      person.dossier_strong_auth = 1;
      return ok(userRecord(call.clinic, person));
    },
  ),

  rest(
    "POST",
    "users/:id/_dossier_legacy_fallback_otp_verification",
    "signedIn",
    { accepts: "user_identification_field episode_legacyid otp" },
    (call) => {
      const person = managedPerson(call);
      checkIdentity(call, person);
      if (text(call.data.otp) !== demoCode) {
        wrongAttempt(person, "");
        throw refusal("This code is not right.", "VELQUIN_DOSSIER_OTP_NOT_VERIFIED");
      }
      person.dossier_strong_auth = 1;
      call.session.hasHealthCode = true;
      return ok({ userid: person.id, dossier_strong_auth: 1 });
    },
  ),

  rest("GET", "users/:id/_dossier_otp", "signedIn", {}, (call) => {
    managedPerson(call);
    return ok({ receiver: hiddenNumber(call.person) });
  }),

  rest("POST", "users/:id/_dossier_otp_verification", "signedIn", { accepts: "dossier_otp" }, (call) => {
    managedPerson(call);
    if (text(call.data.dossier_otp).trim() !== demoCode) throw refusal("This code is not right.");
    call.session.hasHealthCode = true;
    return ok(undefined, { msg: "Your health record is open for 30 minutes." });
  }),

  rest("PUT", "users/:id/_dossierlastaccess", "signedIn", {}, (call) => {
    const person = managedPerson(call);
    person.dossier_last_access = call.clinic.unix();
    return ok(userRecord(call.clinic, person));
  }),
];
