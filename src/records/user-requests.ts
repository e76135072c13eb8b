import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { Flag, Id, ResponseEnvelope, ResponseList } from "../core/platform-data.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS, NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { restoreSessionCookie } from "../core/session/browser-session.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { requireOkResponse } from "./response-result.ts";
import { applyClinicBirthdayFormat, convertToResponseFields, type UserFields } from "./user-fields.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Staff search for patients in the clinic's own system. */
    forceKivPatientSearchOnLegacy: Flag;
  }
}

type EmptyResponsePromise = Promise<ResponseEnvelope>;
type UserResponsePromise = Promise<ResponseEnvelope<UserFields>>;

/** The rejection value of a request for a user. */
export interface UserRequestFailure {
  payload: Id;
  /** The error, or `NO_RESPONSE_EXCEPTION`. Null if the platform has refused the request. */
  error: unknown;
}

const sendUserRequest = <Value>(
  KIV: Kiv,
  path: string,
  method: RequestMethod,
  data?: RequestData,
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest<Value>({ searchPath: `users${path}`, ajax: { options: { method }, data }, ...options });

const getUserPath = (userid: Id, path = "") => `/${encodePathSegment(userid)}${path}`;
const LOADING_MASK_OPTIONS = { loading: { enabled: true } };
/** For requests whose callers handle all errors, also a lost connection, because their forms wait for a result. */
const UNCHECKED_RESPONSE_OPTIONS = { bypassCheckResponse: true, handlesNoResponse: true };

export const confirmDossierPrivacyRequest = (
  KIV: Kiv,
  userid: Id,
  requestContext?: RequestContext,
): UserResponsePromise =>
  sendUserRequest(KIV, getUserPath(userid, "/_dossier_privacy"), "POST", undefined, {
    ...LOADING_MASK_OPTIONS,
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });

export const confirmDossierStrongAuthRequest = (
  KIV: Kiv,
  userid: Id,
  user_identification_field: unknown,
  episode_legacyid: unknown,
  loading: boolean,
): UserResponsePromise =>
  sendUserRequest(
    KIV,
    getUserPath(userid, "/_dossier_strong_auth"),
    "POST",
    { user_identification_field, episode_legacyid },
    { ...UNCHECKED_RESPONSE_OPTIONS, loading: { enabled: loading } },
  );

export const verifyDossierOtpRequest = (KIV: Kiv, userid: Id, dossier_otp: string): EmptyResponsePromise =>
  sendUserRequest(
    KIV,
    getUserPath(userid, "/_dossier_otp_verification"),
    "POST",
    { dossier_otp },
    { ...UNCHECKED_RESPONSE_OPTIONS, ...LOADING_MASK_OPTIONS },
  );

export const sendDossierOtpRequest = (KIV: Kiv, userid: Id): EmptyResponsePromise =>
  sendUserRequest(KIV, getUserPath(userid, "/_dossier_otp"), "GET", undefined, UNCHECKED_RESPONSE_OPTIONS);

/**
 * Makes the platform send the code that a patient still has to type after the sign-in. Rejects with the platform's
 * response if it refuses.
 */
export const sendLoginOtp = (KIV: Kiv, userid: Id): EmptyResponsePromise =>
  requireOkResponse(sendUserRequest(KIV, getUserPath(userid, "/_otp"), "POST", {}, UNCHECKED_RESPONSE_OPTIONS));

/**
 * Checks the code that the patient has typed after the sign-in. Rejects with the platform's response, whose `msg`
 * contains the reason.
 */
export const verifyLoginOtp = (
  KIV: Kiv,
  userid: Id,
  otp: string,
  requestContext?: RequestContext,
): EmptyResponsePromise =>
  requireOkResponse(
    sendUserRequest(
      KIV,
      getUserPath(userid, "/_otp_verification"),
      "POST",
      { otp },
      { ...UNCHECKED_RESPONSE_OPTIONS, requestContext },
    ),
  );

/**
 * Registers a user who has signed in with a public digital identity. Rejects with the response if the platform refuses,
 * and without a value after an exception.
 */
export const registerSpidUser = (
  KIV: Kiv,
  tokenid: string,
  fields: RequestData,
  requestContext?: RequestContext,
): UserResponsePromise =>
  requireOkResponse(
    KIV.ajaxRest<UserFields>({
      searchPath: "spid/users",
      ajax: { options: { method: "POST" }, data: { tokenid, ...fields } },
      preventThrowException: true,
      ...LOADING_MASK_OPTIONS,
      requestContext,
      onResponseDiscarded: () => restoreSessionCookie(KIV),
    }),
  );

async function requireUserResponse(userid: Id, request: UserResponsePromise): Promise<UserFields | undefined> {
  const response = await request.catch((error): Promise<never> => Promise.reject({ payload: userid, error }));
  if (response.result === "OK") return response.return && applyClinicBirthdayFormat(response.return);
  return Promise.reject({
    payload: userid,
    error: response.exception === NO_RESPONSE_EXCEPTION ? NO_RESPONSE_EXCEPTION : null,
  });
}

/**
 * Fetches the user's current data, for example to check whether a change without a response was made. Returns undefined
 * if the request fails.
 */
export async function fetchUserInBackground(KIV: Kiv, userid: Id): Promise<UserFields | undefined> {
  const response = await sendUserRequest<UserFields>(KIV, getUserPath(userid), "GET", undefined, { background: true });
  return response.result === "OK" && response.return ? applyClinicBirthdayFormat(response.return) : undefined;
}

/**
 * Fetches the signed-in user's current data. Returns undefined if the request fails, or if another user has signed in
 * meanwhile.
 */
export async function fetchSignedInUser(KIV: Kiv): Promise<UserFields | undefined> {
  const userid = KIV.getLoggedUserId();
  const user = await fetchUserInBackground(KIV, userid ?? "");
  return KIV.getLoggedUserId() === userid ? user : undefined;
}

/**
 * Whether the platform has saved the sent data of a user. Use this if the response to a change was lost. An empty value
 * or a disabled flag also counts as saved if `storedFields` does not contain the field. Returns undefined if there is
 * nothing to compare.
 */
export function isUserDataSaved(storedFields: UserFields, data: Record<string, unknown>): boolean | undefined {
  const storedValues: Record<string, unknown> = { ...storedFields };
  const comparableValues = Object.entries(convertToResponseFields(data)).filter(
    ([name, value]) => name in storedValues || empty(value),
  );
  if (comparableValues.length === 0) return undefined;
  return comparableValues.every(([name, value]) =>
    empty(value) ? empty(storedValues[name]) : String(storedValues[name]) === String(value),
  );
}

/** Fetches a user. Rejects with a `UserRequestFailure`. */
export const getUserById = (KIV: Kiv, userid: Id, options?: Partial<RequestOptions>): Promise<UserFields | undefined> =>
  requireUserResponse(userid, sendUserRequest(KIV, getUserPath(userid), "GET", undefined, options));

/** Returns undefined if the request fails. Use this on pages that also work without the user's data. */
export const fetchUserWithAlerts = (KIV: Kiv, userid: Id): Promise<UserFields | undefined> =>
  getUserById(KIV, userid, { preventThrowException: true }).catch(() => undefined);

/** Resolves with the updated user. Rejects with a `UserRequestFailure`. */
export const updateUserById = (KIV: Kiv, userid: Id, data: RequestData): Promise<UserFields | undefined> =>
  requireUserResponse(userid, sendUserRequest(KIV, getUserPath(userid), "PUT", data));

/** Errors show no message, because no page waits for this request. */
export const updateDossierLastAccessRequest = (KIV: Kiv, userid: Id): UserResponsePromise =>
  sendUserRequest(KIV, getUserPath(userid, "/_dossierlastaccess"), "PUT", undefined, { background: true });

/** Finds patients in the clinic's own system and copies them to the platform. */
export const searchLegacyUsers = (
  KIV: Kiv,
  querystring: RequestData,
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<ResponseList<UserFields>>> =>
  sendUserRequest(KIV, "/_legacy_n_upsert", "GET", undefined, { preventThrowException: true, ...options, querystring });

export function searchPatients(
  KIV: Kiv,
  { query, optFutureRes }: { query: string; optFutureRes?: unknown },
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<ResponseList<UserFields>>> {
  if (KIV.config.isSettingOn("forceKivPatientSearchOnLegacy")) {
    return searchLegacyUsers(KIV, { textToSearch: query }, options);
  }
  const querystring = {
    textToSearch: query,
    profile: KIV.constants.EXTERNAL_USER,
    with_future_reservations: empty(optFutureRes) ? 0 : 1,
    with_reservations: 0,
  };
  return sendUserRequest(KIV, "", "GET", undefined, { preventThrowException: true, ...options, querystring });
}
