import { demoCode } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { flag, text } from "../kernel/fields.ts";
import { managedPerson } from "./contact-codes.ts";
import { userRecord } from "./user-record.ts";

/** Doors to somebody's health record: accepted terms, strong authentication, one-time code. */
export const healthAccess: Endpoint[] = [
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
    { accepts: "user_identification_field episode_legacyid" },
    (call) => {
      const person = managedPerson(call);
      const given = text(call.data.user_identification_field).trim().toLowerCase();
      if (given && given !== person.idnumber.toLowerCase()) {
        throw refusal("This does not match what we know about this person.");
      }
      person.dossier_strong_auth = 1;
      return ok(userRecord(call.clinic, person));
    },
  ),

  rest("GET", "users/:id/_dossier_otp", "signedIn", {}, (call) => {
    managedPerson(call);
    return ok();
  }),

  rest("POST", "users/:id/_dossier_otp_verification", "signedIn", { accepts: "dossier_otp" }, (call) => {
    managedPerson(call);
    if (text(call.data.dossier_otp) !== demoCode) throw refusal("This code is not right.");
    return ok();
  }),

  rest("PUT", "users/:id/_dossierlastaccess", "signedIn", {}, (call) => {
    const person = managedPerson(call);
    person.dossier_last_access = call.clinic.unix();
    return ok(userRecord(call.clinic, person));
  }),
];
