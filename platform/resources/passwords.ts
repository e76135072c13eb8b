/*
 * Handles forgotten, expired and newly chosen passwords. Recovery takes two requests: the first
 * finds the person, counts the request on the person's record and reports the channel, and the
 * second checks the code, marks the password as expired and opens a session. The counters
 * `recoveryCodes`, `recoveryCodeSent` and `recoveryTries` on the person link the two. The three
 * endpoints that store a password go through `setPasswordAndUnblock`, which applies the clinic's
 * rules before it changes anything.
 */
import { demoVerificationCode, formatBirthday, type Person, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, type EndpointCall, rest } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, isRecord, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { createSignInResponse, findAccountsByUserName } from "./sessions.ts";
import { openSession } from "./sessions-store.ts";
import { updateProfile } from "./user-record.ts";
import { requireManagedPerson } from "./verification-codes.ts";

/**
 * Within this time a repeated request is answered as waiting or refused, unless it brings a new
 * address.
 */
const MIN_SECONDS_BETWEEN_RECOVERY_CODES = 30;
const MAX_RECOVERY_CODES = 3;
const MAX_ATTEMPTS_PER_RECOVERY_CODE = 3;

/**
 * The keys are the rule names in the clinic's settings. Only `min_length` uses the required value;
 * for the others, being listed is enough. Letters of all scripts count, so "É" satisfies `upper`,
 * and "é" is not `special` but "_" is. Spaces are not special either.
 */
const passwordRules: Record<string, (password: string, requiredValue: number) => boolean> = {
  min_length: (password, requiredValue) => password.length >= requiredValue,
  upper: (password) => /\p{Lu}/u.test(password),
  numeric: (password) => /\d/.test(password),
  special: (password) => /[^\p{L}\d\s]/u.test(password),
};

/** Throws a refusal with the names of the clinic's password rules that the password breaks. */
const rejectWeakPassword = (clinic: Clinic, password: string, role: string): void => {
  const rulesByRole = clinic.settings.passwordComplexityRules;
  // A role without rules of its own gets an empty set, so it accepts every password.
  const rules = isRecord(rulesByRole) && isRecord(rulesByRole[role]) ? rulesByRole[role] : {};
  // The comparison with `false` matters: a rule name that is not in `passwordRules` gives
  // undefined and does not count as broken. With `{ min_length: 8, upper: 1 }`, the password "abc"
  // breaks both rules, and the refusal carries `{ min_length: true, upper: true }`.
  const brokenRules = Object.entries(rules).filter(
    ([rule, requiredValue]) => passwordRules[rule]?.(password, Number(requiredValue)) === false,
  );
  if (brokenRules.length) {
    throw refusal(
      "This password is too easy to guess.",
      "VELQUIN_PASSWORD_STRENGTH_CHECK_FAILED",
      Object.fromEntries(brokenRules.map(([rule]) => [rule, true])),
    );
  }
};

const setPasswordAndUnblock = (clinic: Clinic, person: Person, password: string): void => {
  // Has to run first, so that a refused password leaves the old one, the block and the failure
  // count as they were.
  rejectWeakPassword(clinic, password, person.is_admin ? "admin" : "patient");
  Object.assign(person, { password, pwd_expired: 0, mustRenewFirst: false, blocked: false, failures: 0 });
};

const identifyingFields = ["lname", "email", "idnumber", "birthday"];

/**
 * Birthdays are compared in the text form that `formatBirthday` gives, not as stored. Callers trim
 * and lowercase the entered value in the same way, so " Rossi " matches "rossi".
 */
const getNormalizedPersonField = (clinic: Clinic, person: Person, name: string) =>
  (name === "birthday" ? formatBirthday(clinic, person) : toText(person[name])).trim().toLowerCase();

/**
 * Finds the person who has forgotten the password. If several people match, throws a refusal that asks for another
 * personal value. If the request already contains one, the refusal asks the user to call the front desk.
 */
const findPersonToRecover = (clinic: Clinic, data: Fields): Person => {
  // Blank fields are left out, so they do not narrow the search. Each field that was filled in has
  // to match.
  const enteredFields = identifyingFields.filter((name) => toText(data[name]) !== "");
  const accounts = findAccountsByUserName(clinic, toText(data.username || data.pwd_address)).filter((person) =>
    enteredFields.every(
      (name) => getNormalizedPersonField(clinic, person, name) === toText(data[name]).trim().toLowerCase(),
    ),
  );
  const [person] = accounts;
  if (!person) throw refusal("We found nobody with these data.", "VELQUIN_FORGOT_PASSWORD_USER_NOT_FOUND");
  if (accounts.length === 1) return person;
  throw enteredFields.length
    ? refusal("Several people match. Please call the front desk.", "VELQUIN_FORGOT_PASSWORD_DUPLICATED")
    : refusal("Please tell us one more thing about you.", "VELQUIN_FORGOT_PASSWORD_MISSING_DATA");
};

const sendRecoveryCodeOrPassword = ({ clinic, data }: EndpointCall) => {
  const person = findPersonToRecover(clinic, data);
  if (person.blocked) throw refusal("This account is blocked.", "VELQUIN_USER_TEMPORARY_BLOCKED");
  const new_address = toText(data.new_address);
  // Only people who have never signed in can correct their contact here. Otherwise anybody could redirect the code of
  // another account.
  if (new_address && !person.isUnused) throw refusal("Please sign in to change your contact, or call the front desk.");
  // The person's own record is excluded, so entering one's present address again is no duplicate.
  // A taken address ends the request before the counters change, so it uses up none of the allowed
  // codes.
  const isTaken = new_address && findAccountsByUserName(clinic, new_address).some(({ id }) => id !== person.id);
  if (isTaken) return ok(undefined, { duplicates: 1 });
  const sendsCodes = isRecord(clinic.settings.externalUserForgotPasswordOTP);
  const sentCodes = Number(person.recoveryCodes ?? 0);
  // A new address skips the waiting time, because the earlier message went to the old contact.
  // Somebody without an earlier request has the time 0, which is long past.
  const isRecentCode =
    !new_address && clinic.unixSeconds() - Number(person.recoveryCodeSent ?? 0) < MIN_SECONDS_BETWEEN_RECOVERY_CODES;
  // Only clinics that send codes stop here. Those that send passwords go on, with the count held
  // at 3.
  if (sendsCodes && sentCodes >= MAX_RECOVERY_CODES) {
    throw refusal("We have sent several codes.", "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS");
  }
  if (sendsCodes && isRecentCode) {
    throw refusal("The code that we sent you is still good.", "VELQUIN_FORGOT_PASSWORD_WAITING");
  }
  // Some clinics send a new password instead of a code. If the user repeats the request within 30 seconds, these
  // clinics send no second password, and the response says that the first one is on its way.
  const attemptNum = isRecentCode ? sentCodes : Math.min(sentCodes + 1, MAX_RECOVERY_CODES);
  // A repeat within the waiting time must leave the record alone. Otherwise it would restart the
  // 30 seconds and refill the tries.
  if (!isRecentCode) {
    Object.assign(person, {
      recoveryCodes: attemptNum,
      recoveryCodeSent: clinic.unixSeconds(),
      recoveryTries: MAX_ATTEMPTS_PER_RECOVERY_CODE,
    });
  }
  // Has to come before the channel is chosen, because the lines below read `person.email` and
  // `person.phone` and return one of them.
  if (new_address) person[new_address.includes("@") ? "email" : "phone"] = new_address;
  // Sends the third and all further passwords by email, because the patient has apparently not received the text
  // messages.
  const isLastResort = !sendsCodes && attemptNum === MAX_RECOVERY_CODES && Boolean(person.email);
  // Email is used if the new address, or else the user name, contains "@", if there is no phone
  // number, or as the last resort. Everything else goes by text message.
  const isSentByEmail = (new_address || toText(data.username)).includes("@") || !person.phone || isLastResort;
  return ok(undefined, {
    is_new_otp_flow: sendsCodes ? 1 : 0,
    email: isSentByEmail ? 1 : 0,
    sms: isSentByEmail ? 0 : 1,
    attemptNum: isRecentCode ? Math.min(attemptNum, 2) : attemptNum,
    waiting: isRecentCode ? 1 : 0,
    duplicates: 0,
    register: 0,
    translate1: sendsCodes ? "" : "We have sent you a new password by text message.",
    translate2: sendsCodes ? "" : "We have sent you another password by text message.",
    phone: isSentByEmail ? person.email : person.phone,
  });
};

export const passwordEndpoints: Endpoint[] = [
  rest(
    "PUT",
    "users/_forgot",
    "unchecked",
    { accepts: "username pwd_address new_address lname email idnumber birthday return_success return_error" },
    sendRecoveryCodeOrPassword,
  ),

  rest(
    "PUT",
    "users/_forgot_otp_validation",
    "unchecked",
    { accepts: "username otp lname email idnumber birthday" },
    (call) => {
      const person = findPersonToRecover(call.clinic, call.data);
      // Three tries are stored with each request, so wrong codes leave 2, 1 and 0. The next
      // attempt computes -1 and is refused before its code is compared, even if the code is right.
      // A person who has not asked for a code has no tries and is refused in the same way.
      const remainingAttempts = Number(person.recoveryTries ?? 0) - 1;
      if (remainingAttempts < 0) throw refusal("Please ask for a new code.", "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS");
      if (toText(call.data.otp) !== demoVerificationCode) {
        person.recoveryTries = remainingAttempts;
        throw remainingAttempts
          ? refusal("This code is not right.", "VELQUIN_FORGOT_PASSWORD_FAILED", { left_attempts: remainingAttempts })
          : refusal("Please ask for a new code.", "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS");
      }
      // Marks the password as expired, because the app opens the page for a new password only then.
      Object.assign(person, { pwd_expired: 1, recoveryCodes: 0, recoveryCodeSent: 0, recoveryTries: 0 });
      // With `recoveryTries` at 0, the same code does not work a second time. The count of sent
      // codes starts again too, so a later recovery has its full three.
      return createSignInResponse(call, person, openSession(call.clinic, person));
    },
  ),

  rest(
    "PUT",
    "users/:id/_renewpassword",
    "unchecked",
    { accepts: "old_password password" },
    ({ clinic, path, data }) => {
      const person = people(clinic).get(path.id ?? "");
      // An unknown id and an account without a password get the same refusal as a wrong old
      // password.
      if (!person?.password || toText(data.old_password) !== person.password) {
        throw refusal("Your present password is not right.");
      }
      setPasswordAndUnblock(clinic, person, toText(data.password));
      return ok();
    },
  ),

  rest(
    "PUT",
    "users/:id/_password",
    "signedIn",
    { accepts: "password pwd_expired forgot_vcode privacy privacy_promotions privacy_review privacy_caregiver userid" },
    (call) => {
      const person = requireManagedPerson(call);
      if (toText(call.data.forgot_vcode) && toText(call.data.forgot_vcode) !== demoVerificationCode) {
        throw refusal("This code is not right.");
      }
      setPasswordAndUnblock(call.clinic, person, toText(call.data.password));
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
      const person = requireManagedPerson(call);
      // The request's own choice comes first, then the clinic's setting as an index into
      // `identifyingFields`. Setting 3 gives "birthday", a missing setting gives "lname", and so
      // does an index outside the list.
      const field =
        toText(data.field_to_check) ||
        identifyingFields[Number(clinic.settings.kivInviteValidationField ?? 0)] ||
        "lname";
      // The field name may come from the request, so it is held to the four identifying fields.
      // Without this, a caller could have any property of the person compared.
      const isKnownField = identifyingFields.includes(field);
      if (
        !isKnownField ||
        getNormalizedPersonField(clinic, person, field) !== toText(data.value_to_check).trim().toLowerCase()
      ) {
        throw refusal("This does not match what we know about you.");
      }
      // Comes before the consents, so that a password that breaks the rules leaves them unchanged.
      setPasswordAndUnblock(clinic, person, toText(data.password));
      const { privacy, privacy_promotions, privacy_review } = data;
      // Consents that are missing or empty are not handed to `updateProfile`.
      const consents = Object.entries({ privacy, privacy_promotions, privacy_review }).filter(([, value]) => value);
      updateProfile(clinic, person, Object.fromEntries(consents));
      if (isFlagOn(privacy)) person.privacy_modified = clinic.unixSeconds();
      // The contact is valid, because the patient has received the invitation there.
      person.validated = clinic.unixSeconds();
      return ok();
    },
  ),

  rest("POST", "password/_validatestrength", "unchecked", { accepts: "password role" }, ({ clinic, data }) => {
    // Applies the same rules as saving does but stores nothing, so a form can check a password in
    // advance.
    rejectWeakPassword(clinic, toText(data.password), toText(data.role) || "patient");
    return ok();
  }),
];
