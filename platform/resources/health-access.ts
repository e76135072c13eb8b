/*
 * Takes a patient through the steps that open a health record. Activation compares a personal
 * value and the id of a printed result with the stored data and then sets `dossier_strong_auth` on
 * the person, which lasts beyond the session. Unlocking compares a one-time code and sets
 * `isHealthRecordUnlocked` on the session, which the episode list can require. If the clinic knows
 * a phone number, activation stops halfway and is finished by the fallback route, which does both.
 */
import { healthEpisodes, printedResultIdsByUser } from "../demo/health-records.ts";
import { demoVerificationCode, formatBirthday, type Person } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { isFlagOn, toText } from "../kernel/fields.ts";
import { EndpointError, ok, refusal } from "../kernel/responses.ts";
import { createUserRecord } from "./user-record.ts";
import { requireManagedPerson } from "./verification-codes.ts";

/**
 * Wrong identity values and wrong codes of the fallback route share this limit. Once the counter
 * is 5, the next check is refused.
 */
const MAX_WRONG_ATTEMPTS = 5;

/**
 * Returns the name of the profile field with which patients prove their identity on the newer health record page. The
 * older page always asks for the ID number.
 */
const getIdentityFieldName = (clinic: Clinic) => toText(clinic.settings.fieldToUseForDossierActivation) || "idnumber";

/**
 * A birthday is compared in the form that `formatBirthday` gives it, not as it is stored.
 */
const getPersonField = (clinic: Clinic, person: Person, field: string) =>
  ["birthdate", "birthday"].includes(field) ? formatBirthday(clinic, person) : toText(person[field]);

/**
 * Only counts and builds the refusal, so the caller has to throw it. A missing counter starts at
 * 0.
 */
const countAttemptAndCreateRefusal = (person: Person, msg: string): EndpointError => {
  person.wrong_health_attempts = Number(person.wrong_health_attempts ?? 0) + 1;
  return refusal(msg);
};

const requireNotBlocked = ({ wrong_health_attempts }: Person) => {
  if (Number(wrong_health_attempts ?? 0) < MAX_WRONG_ATTEMPTS) return;
  throw refusal("Too many wrong attempts. Please try again in an hour.", "VELQUIN_USER_TEMPORARY_BLOCKED");
};

/**
 * Checks a personal value, such as the ID number, and the id of a printed result. Throws a refusal if one of them is
 * wrong, or after too many wrong attempts.
 */
const checkIdentity = ({ clinic, data }: SignedInCall, person: Person) => {
  // Must come before any comparison, so that a blocked person is refused even with the right
  // values.
  requireNotBlocked(person);
  // The older page is recognised by `user_idnumber`. Even an empty value counts, because only
  // undefined selects the clinic's own field.
  const field = data.user_idnumber === undefined ? getIdentityFieldName(clinic) : "idnumber";
  const expectedValue = getPersonField(clinic, person, field).toLowerCase();
  const enteredValue = toText(data.user_idnumber ?? data.user_identification_field)
    .trim()
    .toLowerCase();
  const resultId = toText(data.episode_legacyid).trim();
  const results = healthEpisodes(clinic).filter(({ userid }) => userid === person.id);
  // Accepts the id on the printed result or the id of any document in the person's own episodes.
  const isOwnResult =
    printedResultIdsByUser[person.id] === resultId ||
    results.some(({ documents }) => documents.some(({ downloadid }) => downloadid === resultId));
  // Patients who have already activated their health record can look for new results without entering the personal
  // value again.
  if (!enteredValue && !isFlagOn(person.dossier_strong_auth)) throw refusal("Please fill in every field.");
  // Does not count as a wrong attempt, because no entry could match a value that the clinic does
  // not have.
  if (enteredValue && !expectedValue) {
    throw new EndpointError({
      result: "ERROR",
      specific_error: "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA",
      msg: "The clinic does not know this about you yet. Please call us.",
    });
  }
  // An empty personal value gets this far only for activated patients, whose result id is still
  // checked. One message serves both mistakes, so it does not tell which field was wrong.
  if ((enteredValue && enteredValue !== expectedValue) || !isOwnResult) {
    throw countAttemptAndCreateRefusal(person, "This does not match what we know. Please check both fields.");
  }
};

/**
 * A phone number that ends in 42 gives `the number ending in 42`. Without a phone number, the
 * email address is returned in full.
 */
const formatCodeRecipient = ({ phone, email }: Person) => (phone ? `the number ending in ${phone.slice(-2)}` : email);

/** Endpoints that open a health record: privacy consent, proof of identity and one-time code. */
export const healthAccessEndpoints: Endpoint[] = [
  rest("GET", "init_kiv", "signedIn", { accepts: "module" }, ({ clinic }) =>
    ok({ fieldToUseForDossierActivation: getIdentityFieldName(clinic) }),
  ),

  rest("POST", "users/:id/_dossier_privacy", "signedIn", {}, (call) => {
    const person = requireManagedPerson(call);
    const isLightActivation = isFlagOn(call.clinic.settings.enableLightDossierActivation);
    // Consent also clears `results_privacy_denied`, which would otherwise block the episode list.
    // With light activation, it replaces the proof of identity too.
    Object.assign(
      person,
      { dossier_privacy: 1, results_privacy_denied: 0 },
      isLightActivation ? { dossier_strong_auth: 1 } : {},
    );
    return ok(createUserRecord(call.clinic, person));
  }),

  rest(
    "POST",
    "users/:id/_dossier_strong_auth",
    "signedIn",
    { accepts: "user_identification_field user_idnumber episode_legacyid" },
    (call) => {
      const person = requireManagedPerson(call);
      checkIdentity(call, person);
      // This refusal is a regular step: the person stays inactive, and the client continues with
      // the fallback route and the code.
      if (person.clinicPhone && !isFlagOn(person.dossier_strong_auth)) {
        throw refusal(
          `We have sent a code to the number that the clinic knows, ${toText(person.clinicPhone)}.`,
          "VELQUIN_DOSSIER_OTP_SENT_FOR_LEGACY_PHONE_VALIDATION",
        );
      }
      person.dossier_strong_auth = 1;
      return ok(createUserRecord(call.clinic, person));
    },
  ),

  rest(
    "POST",
    "users/:id/_dossier_legacy_fallback_otp_verification",
    "signedIn",
    { accepts: "user_identification_field episode_legacyid otp" },
    (call) => {
      const person = requireManagedPerson(call);
      // The values are checked again because the first call stores no sign that they were right.
      checkIdentity(call, person);
      if (toText(call.data.otp) !== demoVerificationCode) {
        // Called only to count the attempt. The refusal it returns is dropped, because the client
        // needs the error code below.
        countAttemptAndCreateRefusal(person, "");
        throw refusal("This code is not right.", "VELQUIN_DOSSIER_OTP_NOT_VERIFIED");
      }
      person.dossier_strong_auth = 1;
      call.session.isHealthRecordUnlocked = true;
      return ok({ userid: person.id, dossier_strong_auth: 1 });
    },
  ),

  rest("GET", "users/:id/_dossier_otp", "signedIn", {}, (call) => {
    requireManagedPerson(call);
    // The code goes to the signed-in user, even if the record belongs to a person they manage.
    return ok({ receiver: formatCodeRecipient(call.person) });
  }),

  rest("POST", "users/:id/_dossier_otp_verification", "signedIn", { accepts: "dossier_otp" }, (call) => {
    requireManagedPerson(call);
    if (toText(call.data.dossier_otp).trim() !== demoVerificationCode) throw refusal("This code is not right.");
    call.session.isHealthRecordUnlocked = true;
    return ok(undefined, { msg: "Your health record is open for 30 minutes." });
  }),

  rest("PUT", "users/:id/_dossierlastaccess", "signedIn", {}, (call) => {
    const person = requireManagedPerson(call);
    person.dossier_last_access = call.clinic.unixSeconds();
    return ok(createUserRecord(call.clinic, person));
  }),
];
