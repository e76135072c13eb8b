import { birthdayText, demoCode, type Person, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Call, type Endpoint, rest } from "../kernel/endpoint.ts";
import { type Fields, flag, isRecord, text } from "../kernel/fields.ts";
import { managedPerson } from "./contact-codes.ts";
import { accountsNamed, signInAnswer } from "./sessions.ts";
import { openSession } from "./sessions-store.ts";
import { storeProfile } from "./user-record.ts";

const secondsBetweenCodes = 30;
const codesInARow = 3;
const triesPerCode = 3;

const checks: Record<string, (password: string, wanted: number) => boolean> = {
  min_length: (password, wanted) => password.length >= wanted,
  upper: (password) => /\p{Lu}/u.test(password),
  numeric: (password) => /\d/.test(password),
  special: (password) => /[^\p{L}\d\s]/u.test(password),
};

/** Ends the call with the names of the clinic's rules that the password breaks. */
const refuseWeakPassword = (clinic: Clinic, password: string, role: string): void => {
  const all = clinic.settings.passwordComplexityRules;
  const rules = isRecord(all) && isRecord(all[role]) ? all[role] : {};
  const broken = Object.entries(rules).filter(([rule, wanted]) => checks[rule]?.(password, Number(wanted)) === false);
  if (broken.length) {
    throw refusal(
      "This password is too easy to guess.",
      "VELQUIN_PASSWORD_STRENGTH_CHECK_FAILED",
      Object.fromEntries(broken.map(([rule]) => [rule, true])),
    );
  }
};

const setPassword = (clinic: Clinic, person: Person, password: string): void => {
  refuseWeakPassword(clinic, password, person.is_admin ? "admin" : "patient");
  Object.assign(person, { password, pwd_expired: 0, mustRenewFirst: false, blocked: false, failures: 0 });
};

const secondData = ["lname", "email", "idnumber", "birthday"];

const datum = (clinic: Clinic, person: Person, name: string) =>
  (name === "birthday" ? birthdayText(clinic, person) : text(person[name])).trim().toLowerCase();

/** Whose password is being recovered; asks for a second datum when the name alone does not tell. */
const recoveredPerson = (clinic: Clinic, data: Fields): Person => {
  const given = secondData.filter((name) => text(data[name]) !== "");
  const accounts = accountsNamed(clinic, text(data.username || data.pwd_address)).filter((person) =>
    given.every((name) => datum(clinic, person, name) === text(data[name]).trim().toLowerCase()),
  );
  const [person] = accounts;
  if (!person) throw refusal("We found nobody with these data.", "VELQUIN_FORGOT_PASSWORD_USER_NOT_FOUND");
  if (accounts.length === 1) return person;
  throw given.length
    ? refusal("Several people match. Please call the front desk.", "VELQUIN_FORGOT_PASSWORD_DUPLICATED")
    : refusal("Please tell us one more thing about you.", "VELQUIN_FORGOT_PASSWORD_MISSING_DATA");
};

const sendRecoveryCode = ({ clinic, data }: Call) => {
  const person = recoveredPerson(clinic, data);
  if (person.blocked) throw refusal("This account is blocked.", "VELQUIN_USER_TEMPORARY_BLOCKED");
  const new_address = text(data.new_address);
  // Whoever has never signed in may have mistyped their contact. Anybody could name that of an account in use.
  if (new_address && !person.isUnused) throw refusal("Please sign in to change your contact, or call the front desk.");
  const isTaken = new_address && accountsNamed(clinic, new_address).some(({ id }) => id !== person.id);
  if (isTaken) return ok(undefined, { duplicates: 1 });
  const sendsCodes = isRecord(clinic.settings.externalUserForgotPasswordOTP);
  const sent = Number(person.recoveryCodes ?? 0);
  const isFresh = !new_address && clinic.unix() - Number(person.recoveryCodeSent ?? 0) < secondsBetweenCodes;
  if (sendsCodes && sent >= codesInARow) {
    throw refusal("We have sent several codes.", "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS");
  }
  if (sendsCodes && isFresh) {
    throw refusal("The code that we sent you is still good.", "VELQUIN_FORGOT_PASSWORD_WAITING");
  }
  // A password that is still on its way is no refusal: the sign-in page tells of it.
  const attemptNum = isFresh ? sent : Math.min(sent + 1, codesInARow);
  if (!isFresh) {
    Object.assign(person, {
      recoveryCodes: attemptNum,
      recoveryCodeSent: clinic.unix(),
      recoveryTries: triesPerCode,
    });
  }
  if (new_address) person[new_address.includes("@") ? "email" : "phone"] = new_address;
  // Where two text messages have not arrived, the third password comes by e-mail.
  const isLastResort = !sendsCodes && attemptNum === codesInARow && Boolean(person.email);
  const byEmail = (new_address || text(data.username)).includes("@") || !person.phone || isLastResort;
  return ok(undefined, {
    is_new_otp_flow: sendsCodes ? 1 : 0,
    email: byEmail ? 1 : 0,
    sms: byEmail ? 0 : 1,
    attemptNum: isFresh ? Math.min(attemptNum, 2) : attemptNum,
    waiting: isFresh ? 1 : 0,
    duplicates: 0,
    register: 0,
    translate1: sendsCodes ? "" : "We have sent you a new password by text message.",
    translate2: sendsCodes ? "" : "We have sent you another password by text message.",
    phone: byEmail ? person.email : person.phone,
  });
};

export const passwords: Endpoint[] = [
  rest(
    "PUT",
    "users/_forgot",
    "unchecked",
    { accepts: "username pwd_address new_address lname email idnumber birthday return_success return_error" },
    sendRecoveryCode,
  ),

  rest(
    "PUT",
    "users/_forgot_otp_validation",
    "unchecked",
    { accepts: "username otp lname email idnumber birthday" },
    (call) => {
      const person = recoveredPerson(call.clinic, call.data);
      const left = Number(person.recoveryTries ?? 0) - 1;
      if (left < 0) throw refusal("Please ask for a new code.", "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS");
      if (text(call.data.otp) !== demoCode) {
        person.recoveryTries = left;
        throw left
          ? refusal("This code is not right.", "VELQUIN_FORGOT_PASSWORD_FAILED", { left_attempts: left })
          : refusal("Please ask for a new code.", "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS");
      }
      // The new-password page opens only for somebody whose password is due.
      Object.assign(person, { pwd_expired: 1, recoveryCodes: 0, recoveryCodeSent: 0, recoveryTries: 0 });
      return signInAnswer(call, person, openSession(call.clinic, person));
    },
  ),

  rest(
    "PUT",
    "users/:id/_renewpassword",
    "unchecked",
    { accepts: "old_password password" },
    ({ clinic, path, data }) => {
      const person = people(clinic).get(path.id ?? "");
      if (!person?.password || text(data.old_password) !== person.password) {
        throw refusal("Your present password is not right.");
      }
      setPassword(clinic, person, text(data.password));
      return ok();
    },
  ),

  rest(
    "PUT",
    "users/:id/_password",
    "signedIn",
    { accepts: "password pwd_expired forgot_vcode privacy privacy_promotions privacy_review privacy_caregiver userid" },
    (call) => {
      const person = managedPerson(call);
      if (text(call.data.forgot_vcode) && text(call.data.forgot_vcode) !== demoCode) {
        throw refusal("This code is not right.");
      }
      setPassword(call.clinic, person, text(call.data.password));
      return ok();
    },
  ),

  rest(
    "PUT",
    "users/:id/_pwd_and_privacy",
    "signedIn",
    {
      accepts:
        "password privacy privacy_promotions privacy_review privacy_caregiver registration_src value_to_check field_to_check userid",
    },
    (call) => {
      const { clinic, data } = call;
      const person = managedPerson(call);
      const field =
        text(data.field_to_check) || secondData[Number(clinic.settings.kivInviteValidationField ?? 0)] || "lname";
      const allowed = secondData.includes(field);
      if (!allowed || datum(clinic, person, field) !== text(data.value_to_check).trim().toLowerCase()) {
        throw refusal("This does not match what we know about you.");
      }
      setPassword(clinic, person, text(data.password));
      const { privacy, privacy_promotions, privacy_review } = data;
      const consents = Object.entries({ privacy, privacy_promotions, privacy_review }).filter(([, value]) => value);
      storeProfile(clinic, person, Object.fromEntries(consents));
      if (flag(privacy)) person.privacy_modified = clinic.unix();
      // The invitation has reached its reader.
      person.validated = clinic.unix();
      return ok();
    },
  ),

  rest("POST", "password/_validatestrength", "unchecked", { accepts: "password role" }, ({ clinic, data }) => {
    refuseWeakPassword(clinic, text(data.password), text(data.role) || "patient");
    return ok();
  }),
];
