import { demoCode, hasAccount, type Person, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Call, type Endpoint, fn, rest, service } from "../kernel/endpoint.ts";
import { flag, isRecord, text } from "../kernel/fields.ts";
import { isSameNumber, same } from "./likeness.ts";
import {
  closeSession,
  extendSession,
  findSession,
  openSession,
  type Session,
  sessionRecord,
} from "./sessions-store.ts";
import { findToken, spendToken, tokenReason } from "./tokens-store.ts";
import { deviceFields, rightsOf, userRecord } from "./user-record.ts";

const attemptsBeforeBlock = 5;
const codesBeforeRefusal = 5;

/**
 * Accounts that go by this name: e-mail address, mobile number with or without prefix, identity number. The code that
 * the clinic has sent for a single visit tells that one apart from all others.
 */
export const accountsNamed = (clinic: Clinic, name: string, code = ""): Person[] => {
  const named = [...people(clinic).values()].filter(
    (person) =>
      person.password !== "" &&
      (same(name, person.email) || isSameNumber(name, person.phone) || same(name, person.idnumber)),
  );
  const visitors = named.filter((person) => flag(person.onetime_user) && person.password === code);
  if (visitors.length) return visitors;
  // Who came for one visit with a patient's number must not stand in that patient's way.
  const accounts = named.filter(hasAccount);
  return accounts.length ? accounts : named;
};

/** What a successful sign-in sends, however it came about. */
export const signInAnswer = (call: Call, person: Person, session: Session) => {
  call.setSessionCookie(session.sessionid);
  return ok(userRecord(call.clinic, person, session.auth_mode), {
    sessionid: session.sessionid,
    auth_mode: session.auth_mode,
    session: sessionRecord(call.clinic, session),
    ...rightsOf(person),
  });
};

const signInWithPassword = (clinic: Clinic, data: Call["data"]): Person => {
  const accounts = accountsNamed(clinic, text(data.user), text(data.password));
  if (accounts.length > 1) {
    throw refusal(
      "Two people use these contact details. Please sign in with your tax code.",
      "VELQUIN_OPS_DEDUPLICATION_LOGIN_ERROR",
    );
  }
  const [person] = accounts;
  const wrong = refusal("User name or password are not right.");
  if (!person) throw wrong;
  if (person.blocked) {
    throw refusal(
      "We have blocked this account after several wrong passwords. Please call the front desk.",
      "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS",
    );
  }
  const third = clinic.settings.legacyAuthenticationFactor;
  const thirdGiven = text(data.legacy_authentication_factor);
  const thirdFits =
    !(isRecord(third) && Number(third.enabled)) ||
    thirdGiven === "autoLoginFromRegistrationForm" ||
    thirdGiven.toLowerCase() === person.idnumber.toLowerCase();
  if (text(data.password) !== person.password || !thirdFits) {
    person.failures = Number(person.failures ?? 0) + 1;
    person.blocked = Number(person.failures) >= attemptsBeforeBlock;
    throw wrong;
  }
  person.failures = 0;
  if (person.mustRenewFirst) {
    throw refusal("Your password has expired. Please choose a new one.", "VELQUIN_PASSWORD_EXPIRED", person.id);
  }
  return person;
};

const demoLinks: Record<string, string> = { "demo-kez111": "1001" };

/** A link signs in for one purpose: a booking page of the clinic's own system, or a payment. */
const linkedPerson = (clinic: Clinic, token: string, auth_mode: string): Person | undefined => {
  if (auth_mode === "from_kez111") return people(clinic).get(demoLinks[token] ?? "");
  const known = findToken(clinic, token, tokenReason.payReservation, tokenReason.payDocument);
  return auth_mode === "from_payment" && known ? people(clinic).get(known.userid) : undefined;
};

export const sessions: Endpoint[] = [
  fn(
    "POST",
    "login",
    "unchecked",
    {
      accepts: `user password sessionid ots_token legacy_authentication_factor wait_for_requested login_custom_0 login_custom_1 login_custom_2 login_custom_3 ${deviceFields}`,
    },
    (call) => {
      const { clinic, data } = call;
      // Whoever is signed in sends their session along with everything: a name or a token means somebody else.
      const isBySession = !data.user && !data.ots_token && Boolean(data.sessionid);
      const elsewhere = isBySession ? findSession(clinic, text(data.sessionid)) : undefined;
      const opener = elsewhere && people(clinic).get(elsewhere.userid);
      if (elsewhere && opener) return signInAnswer(call, opener, elsewhere);
      if (isBySession) {
        throw refusal("This link can no longer be used. Please sign in, or ask for a new password.");
      }
      const once = data.ots_token ? findToken(clinic, text(data.ots_token), tokenReason.oneTimeSignIn) : undefined;
      if (once) spendToken(clinic, once);
      const person = once ? people(clinic).get(once.userid) : signInWithPassword(clinic, data);
      if (!person) throw refusal("This link can no longer be used.");
      if (data.device_uuid) person.device_uuid = text(data.device_uuid);
      return signInAnswer(call, person, openSession(clinic, person));
    },
  ),

  fn("GET", "logout", "unchecked", {}, ({ clinic, session, setSessionCookie }) => {
    if (session) closeSession(clinic, session.sessionid);
    setSessionCookie("");
    return ok();
  }),

  rest("GET", "users/:id/sessions", "signedIn", {}, ({ clinic, session, path }) => {
    if (path.id !== session.userid) throw refusal("This is not your session.");
    extendSession(clinic, session);
    return ok(sessionRecord(clinic, session));
  }),

  rest("POST", "users/:id/_otp", "signedIn", {}, ({ person }) => {
    person.otpSent = Number(person.otpSent ?? 0) + 1;
    if (Number(person.otpSent) > codesBeforeRefusal) {
      throw refusal("We have sent you several codes already.", "VELQUIN_USER_OTP_MAX_SENDING_ATTEMPTS");
    }
    return ok();
  }),

  rest("POST", "users/:id/_otp_verification", "signedIn", { accepts: "otp" }, ({ person, data }) => {
    if (text(data.otp) !== demoCode) throw refusal("This code is not right.");
    person.otpSent = 0;
    return ok();
  }),

  service(
    "GET",
    "token.php/user/loginUserWithAuthMode",
    "unchecked",
    { accepts: "token token_dbName auth_mode is_bundle pay_document pay_payment_request" },
    (call) => {
      const auth_mode = text(call.data.auth_mode);
      const person = linkedPerson(call.clinic, text(call.data.token), auth_mode);
      if (!person) throw refusal("This link can no longer be used.");
      // Of this session's limits the app hears only when it asks.
      const { session: _, ...answer } = signInAnswer(call, person, openSession(call.clinic, person, auth_mode));
      return answer;
    },
  ),
];
