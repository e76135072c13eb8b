/*
 * Signs people in and out and keeps their sessions alive. A sign-in starts from an existing
 * session id, a one-time token, a user name with password, or a link. Each way first settles on
 * one person, then opens a session or reuses the existing one, and ends in the same response
 * builder, which sets the cookie. Failed passwords and sent codes are counted on the person, so
 * these counts last across requests and sessions.
 */
import { demoVerificationCode, hasAccount, type Person, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, type EndpointCall, fn, rest, service } from "../kernel/endpoint.ts";
import { isFlagOn, isRecord, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { isSamePhoneNumber, isSameText } from "./person-matching.ts";
import {
  closeSession,
  createSessionRecord,
  extendSession,
  findSession,
  openSession,
  type Session,
} from "./sessions-store.ts";
import { deleteToken, findToken, tokenReasons } from "./tokens-store.ts";
import { createRightsFields, createUserRecord, deviceFieldNames } from "./user-record.ts";

const MAX_PASSWORD_ATTEMPTS = 5;
const MAX_SIGN_IN_CODES = 5;

/**
 * Finds accounts by email address, mobile number with or without country code, or ID number. If `code` is the sign-in
 * code of a one-time user, returns only that user.
 */
export const findAccountsByUserName = (clinic: Clinic, name: string, code = ""): Person[] => {
  // One name can match several people, for example two who share a phone number.
  const matchingPeople = [...people(clinic).values()].filter(
    (person) =>
      person.password !== "" &&
      (isSameText(name, person.email) || isSamePhoneNumber(name, person.phone) || isSameText(name, person.idnumber)),
  );
  const oneTimeUsers = matchingPeople.filter((person) => isFlagOn(person.onetime_user) && person.password === code);
  if (oneTimeUsers.length) return oneTimeUsers;
  // Ignores one-time users if there is a full account, because a one-time user may have entered another patient's
  // number.
  const accounts = matchingPeople.filter(hasAccount);
  // Without a full account, everyone who matched is returned. A wrong code for a single one-time
  // user therefore still reaches the password check and counts as a failure.
  return accounts.length ? accounts : matchingPeople;
};

/** Creates the response to a successful sign-in and sets the session cookie. */
export const createSignInResponse = (call: EndpointCall, person: Person, session: Session) => {
  call.setSessionCookie(session.sessionid);
  return ok(createUserRecord(call.clinic, person, session.auth_mode), {
    sessionid: session.sessionid,
    auth_mode: session.auth_mode,
    session: createSessionRecord(call.clinic, session),
    ...createRightsFields(person),
  });
};

const authenticateWithPassword = (clinic: Clinic, data: EndpointCall["data"]): Person => {
  // The password is also passed as the code, which picks out a one-time user among people with the
  // same contact details.
  const accounts = findAccountsByUserName(clinic, toText(data.user), toText(data.password));
  // This comes before the password check, so no one's failure count goes up when the name is
  // ambiguous.
  if (accounts.length > 1) {
    throw refusal(
      "Two people use these contact details. Please sign in with your tax code.",
      "VELQUIN_OPS_DEDUPLICATION_LOGIN_ERROR",
    );
  }
  const [person] = accounts;
  // Used for an unknown name and for a wrong password, so that both get the same answer.
  const wrongCredentials = refusal("User name or password are not right.");
  if (!person) throw wrongCredentials;
  // Checked before the password: once the account is blocked, even the right password is refused.
  if (person.blocked) {
    throw refusal(
      "We have blocked this account after several wrong passwords. Please call the front desk.",
      "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS",
    );
  }
  // The additional factor matters only if the setting is a record whose `enabled` converts to a
  // non-zero number. The ID number is compared without regard to case.
  const additionalFactor = clinic.settings.legacyAuthenticationFactor;
  const enteredFactor = toText(data.legacy_authentication_factor);
  const isFactorValid =
    !(isRecord(additionalFactor) && Number(additionalFactor.enabled)) ||
    enteredFactor === "autoLoginFromRegistrationForm" ||
    enteredFactor.toLowerCase() === person.idnumber.toLowerCase();
  if (toText(data.password) !== person.password || !isFactorValid) {
    // A missing count starts at 0. The fifth failure in a row sets `blocked` but still gets the
    // ordinary answer; the next attempt gets the message about the block.
    person.failures = Number(person.failures ?? 0) + 1;
    person.blocked = Number(person.failures) >= MAX_PASSWORD_ATTEMPTS;
    throw wrongCredentials;
  }
  // Four wrong passwords followed by the right one start the count again at 0.
  person.failures = 0;
  // Must stay after the password check, because this refusal carries the person's id.
  if (person.mustRenewFirst) {
    throw refusal("Your password has expired. Please choose a new one.", "VELQUIN_PASSWORD_EXPIRED", person.id);
  }
  return person;
};

const useridsByLinkToken: Record<string, string> = { "demo-kez111": "1001" };

/** Returns the person whom a link signs in. Such links come from the clinic's own booking page or lead to a payment. */
const findPersonByLink = (clinic: Clinic, token: string, auth_mode: string): Person | undefined => {
  if (auth_mode === "from_kez111") return people(clinic).get(useridsByLinkToken[token] ?? "");
  // Payment links may belong to a reservation or a document, so both token reasons are accepted.
  const storedToken = findToken(clinic, token, tokenReasons.payReservation, tokenReasons.payDocument);
  return auth_mode === "from_payment" && storedToken ? people(clinic).get(storedToken.userid) : undefined;
};

export const sessionEndpoints: Endpoint[] = [
  fn(
    "POST",
    "login",
    "unchecked",
    {
      accepts: `user password sessionid ots_token legacy_authentication_factor wait_for_requested login_custom_0 login_custom_1 login_custom_2 login_custom_3 ${deviceFieldNames}`,
    },
    (call) => {
      const { clinic, data } = call;
      // Uses the session id only if the request contains no user name or token, because the app adds the current
      // session id to every request.
      const isSessionSignIn = !data.user && !data.ots_token && Boolean(data.sessionid);
      const existingSession = isSessionSignIn ? findSession(clinic, toText(data.sessionid)) : undefined;
      const sessionUser = existingSession && people(clinic).get(existingSession.userid);
      // Returns the same session id and does not restart the idle time.
      if (existingSession && sessionUser) return createSignInResponse(call, sessionUser, existingSession);
      // Stops here, so that an expired session does not go on to the password check and get a
      // misleading answer about wrong credentials.
      if (isSessionSignIn) {
        throw refusal("This link can no longer be used. Please sign in, or ask for a new password.");
      }
      const signInToken = data.ots_token
        ? findToken(clinic, toText(data.ots_token), tokenReasons.oneTimeSignIn)
        : undefined;
      // Deleted before the person is looked up, so the token is used up even if its user no longer
      // exists.
      if (signInToken) deleteToken(clinic, signInToken);
      const person = signInToken ? people(clinic).get(signInToken.userid) : authenticateWithPassword(clinic, data);
      if (!person) throw refusal("This link can no longer be used.");
      // A request without a device id keeps the stored one.
      if (data.device_uuid) person.device_uuid = toText(data.device_uuid);
      return createSignInResponse(call, person, openSession(clinic, person));
    },
  ),

  fn("GET", "logout", "unchecked", {}, ({ clinic, session, setSessionCookie }) => {
    if (session) closeSession(clinic, session.sessionid);
    setSessionCookie("");
    return ok();
  }),

  rest("GET", "users/:id/sessions", "signedIn", {}, ({ clinic, session, path }) => {
    if (path.id !== session.userid) throw refusal("This is not your session.");
    // With an idle limit of 900 seconds, a request at time 5000 moves `idleEnd` to 5900.
    // `absoluteEnd` stays as it was.
    extendSession(clinic, session);
    return ok(createSessionRecord(clinic, session));
  }),

  rest("POST", "users/:id/_otp", "signedIn", {}, ({ person }) => {
    // Counts before checking, so refused requests count too: the fifth code is still sent, the
    // sixth request is refused.
    person.otpSent = Number(person.otpSent ?? 0) + 1;
    if (Number(person.otpSent) > MAX_SIGN_IN_CODES) {
      throw refusal("We have sent you several codes already.", "VELQUIN_USER_OTP_MAX_SENDING_ATTEMPTS");
    }
    return ok();
  }),

  rest("POST", "users/:id/_otp_verification", "signedIn", { accepts: "otp" }, ({ person, data }) => {
    if (toText(data.otp) !== demoVerificationCode) throw refusal("This code is not right.");
    // The right code makes all five sends available again.
    person.otpSent = 0;
    return ok();
  }),

  service(
    "GET",
    "token.php/user/loginUserWithAuthMode",
    "unchecked",
    { accepts: "token token_dbName auth_mode is_bundle pay_document pay_payment_request" },
    (call) => {
      // This value decides how the token is looked up and is also stored in the new session.
      const auth_mode = toText(call.data.auth_mode);
      const person = findPersonByLink(call.clinic, toText(call.data.token), auth_mode);
      if (!person) throw refusal("This link can no longer be used.");
      // Leaves out the session's time limits, because the app requests them separately after a sign-in with a link.
      const { session: _, ...response } = createSignInResponse(
        call,
        person,
        openSession(call.clinic, person, auth_mode),
      );
      return response;
    },
  ),
];
