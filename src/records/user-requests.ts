import type { Flag, Id, ListReturn, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Outcome } from "../core/page/outcome.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../core/requests/request-types.ts";
import { certain, NO_ANSWER } from "../core/requests/requests.ts";
import { keepOwnCookie } from "../core/session/browser-session.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { accepted } from "./accepted-answer.ts";
import { asStored, type UserFields, withClinicsBirthday } from "./user-fields.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Operators look for patients in the clinic's own system. */
    forceKivPatientSearchOnLegacy: Flag;
  }
}

type Answer = Promise<ResponseEnvelope>;
type UserAnswer = Promise<ResponseEnvelope<UserFields>>;

/** Rejection of a request for one person's data. */
export interface UserRequestFailure {
  payload: Id;
  /** What the request was rejected with, or `NO_ANSWER`; null when the platform refused. */
  error: unknown;
}

const users = <Value>(
  KIV: Kiv,
  path: string,
  method: RequestMethod,
  data?: RequestData,
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest<Value>({ searchPath: `users${path}`, ajax: { options: { method }, data }, ...options });

const person = (userid: Id, path = "") => `/${pathSegment(userid)}${path}`;
const masked = { loading: { enabled: true } };
/** The forms behind these wait for an end, also when the connection breaks on the way. */
const unchecked = { bypassCheckResponse: true, handlesNoAnswer: true };

export const confirmDossierPrivacyRequest = (KIV: Kiv, userid: Id, outcome?: Outcome): UserAnswer =>
  users(KIV, person(userid, "/_dossier_privacy"), "POST", undefined, {
    ...masked,
    ...certain,
    outcome,
  });

export const confirmDossierStrongAuthRequest = (
  KIV: Kiv,
  userid: Id,
  user_identification_field: unknown,
  episode_legacyid: unknown,
  loading: boolean,
): UserAnswer =>
  users(
    KIV,
    person(userid, "/_dossier_strong_auth"),
    "POST",
    { user_identification_field, episode_legacyid },
    { ...unchecked, loading: { enabled: loading } },
  );

export const verifyDossierOtpRequest = (KIV: Kiv, userid: Id, dossier_otp: string): Answer =>
  users(KIV, person(userid, "/_dossier_otp_verification"), "POST", { dossier_otp }, { ...unchecked, ...masked });

export const sendDossierOtpRequest = (KIV: Kiv, userid: Id): Answer =>
  users(KIV, person(userid, "/_dossier_otp"), "GET", undefined, unchecked);

/** Sends the code that a patient's sign-in owes. Rejects with the platform's refusal. */
export const sendLoginOtp = (KIV: Kiv, userid: Id): Answer =>
  accepted(users(KIV, person(userid, "/_otp"), "POST", {}, unchecked));

/** Rejects with the platform's refusal, whose `msg` says why. */
export const verifyLoginOtp = (KIV: Kiv, userid: Id, otp: string, outcome?: Outcome): Answer =>
  accepted(users(KIV, person(userid, "/_otp_verification"), "POST", { otp }, { ...unchecked, outcome }));

/** Registers a person whom a public digital identity vouches for. Rejects without an answer after an exception. */
export const registerSpidUser = (KIV: Kiv, tokenid: string, fields: RequestData, outcome?: Outcome): UserAnswer =>
  accepted(
    KIV.ajaxRest<UserFields>({
      searchPath: "spid/users",
      ajax: { options: { method: "POST" }, data: { tokenid, ...fields } },
      preventThrowException: true,
      ...masked,
      outcome,
      onWithheld: () => keepOwnCookie(KIV),
    }),
  );

async function userOrFailure(userid: Id, request: UserAnswer): Promise<UserFields | undefined> {
  const answer = await request.catch((error): Promise<never> => Promise.reject({ payload: userid, error }));
  if (answer.result === "OK") return answer.return && withClinicsBirthday(answer.return);
  return Promise.reject({ payload: userid, error: answer.exception === NO_ANSWER ? NO_ANSWER : null });
}

/** What the platform holds now, to tell what became of a change without an answer; nothing when it cannot be asked. */
export async function lookUpUser(KIV: Kiv, userid: Id): Promise<UserFields | undefined> {
  const answer = await users<UserFields>(KIV, person(userid), "GET", undefined, { background: true });
  return answer.result === "OK" && answer.return ? withClinicsBirthday(answer.return) : undefined;
}

/** The same of whoever is signed in; nothing when that is somebody else by the time of the answer. */
export async function lookUpOwner(KIV: Kiv): Promise<UserFields | undefined> {
  const userid = KIV.getLoggedUserId();
  const own = await lookUpUser(KIV, userid ?? "");
  return KIV.getLoggedUserId() === userid ? own : undefined;
}

/**
 * Whether the record holds the data, whose confirmation was lost; nothing when it cannot tell. A flag that is off, and
 * what is empty, may be missing there.
 */
export function holdsData(stored: UserFields, data: Record<string, unknown>): boolean | undefined {
  const now: Record<string, unknown> = { ...stored };
  const known = Object.entries(asStored(data)).filter(([name, value]) => name in now || empty(value));
  if (known.length === 0) return undefined;
  return known.every(([name, value]) => (empty(value) ? empty(now[name]) : String(now[name]) === String(value)));
}

/** Rejects with a `UserRequestFailure`. */
export const getUserById = (KIV: Kiv, userid: Id, options?: Partial<RequestOptions>): Promise<UserFields | undefined> =>
  userOrFailure(userid, users(KIV, person(userid), "GET", undefined, options));

/** For a screen that has a way on without the person; why there is none has been told by then. */
export const findUser = (KIV: Kiv, userid: Id): Promise<UserFields | undefined> =>
  getUserById(KIV, userid, { preventThrowException: true }).catch(() => undefined);

/** Resolves with the updated user, and rejects with a `UserRequestFailure`. */
export const updateUserById = (KIV: Kiv, userid: Id, data: RequestData): Promise<UserFields | undefined> =>
  userOrFailure(userid, users(KIV, person(userid), "PUT", data));

/** Nobody waits for it, so nobody is told of a failure. */
export const updateDossierLastAccessRequest = (KIV: Kiv, userid: Id): UserAnswer =>
  users(KIV, person(userid, "/_dossierlastaccess"), "PUT", undefined, { background: true });

/** Finds patients in the clinic's own system and copies them to the platform. */
export const searchLegacyUsers = (
  KIV: Kiv,
  querystring: RequestData,
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<ListReturn<UserFields>>> =>
  users(KIV, "/_legacy_n_upsert", "GET", undefined, { preventThrowException: true, ...options, querystring });

export function searchPatients(
  KIV: Kiv,
  { query, optFutureRes }: { query: string; optFutureRes?: unknown },
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<ListReturn<UserFields>>> {
  if (KIV.config.isSettingOn("forceKivPatientSearchOnLegacy")) {
    return searchLegacyUsers(KIV, { textToSearch: query }, options);
  }
  const querystring = {
    textToSearch: query,
    profile: KIV.constants.EXTERNAL_USER,
    with_future_reservations: empty(optFutureRes) ? 0 : 1,
    with_reservations: 0,
  };
  return users(KIV, "", "GET", undefined, { preventThrowException: true, ...options, querystring });
}
