import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Flag, Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { restoreSessionCookie } from "../../core/session/browser-session.ts";
import { requireOkResponse } from "../../records/response-result.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { fetchUserInBackground } from "../../records/user-requests.ts";
import { type ForgotPasswordResponse, getForgotPasswordAjaxParams } from "../../services/forgot-password.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { waitAfterLostResponse } from "../../utilities/promises.ts";

const putUserRequest = <Value>(
  KIV: Kiv,
  userid: Id,
  path: string,
  data: Record<string, unknown>,
  requestContext: RequestContext,
) =>
  KIV.ajaxRest<Value>({
    searchPath: `users/${encodePathSegment(userid)}/${path}`,
    ajax: { options: { method: "PUT" }, data },
    loading: { enabled: true },
    handlesNoResponse: true,
    requestContext,
  });

type ContactVerificationResponse = ResponseEnvelope<{ validated?: UserFields["validated"] }>;

/**
 * Confirms a contact with its code. If the platform does not accept the code, checks the user's record, because the
 * contact may be confirmed already.
 */
export async function verifyContactByCode(
  KIV: Kiv,
  userid: Id,
  vcode: string,
  requestContext: RequestContext,
): Promise<ContactVerificationResponse> {
  const previouslyValidatedAt = Number(KIV.getLoggedUserDataField("validated") || 0);
  const response: ContactVerificationResponse = await putUserRequest(
    KIV,
    userid,
    "_validate",
    { vcode, userid },
    requestContext,
  );
  if (response.result === "OK") return response;
  const validated = (await fetchUserInBackground(KIV, userid))?.validated;
  const isNowValidated = Number(validated ?? 0) > previouslyValidatedAt;
  return isNowValidated ? { result: "OK", return: { validated } } : response;
}

/** Sends another code, to the corrected contact if `newPhone` is given. */
export const resendVerificationCode = (KIV: Kiv, userid: Id, requestContext: RequestContext, newPhone?: string) =>
  putUserRequest<{ receiver?: string }>(
    KIV,
    userid,
    "_vcode",
    { userid, ...(newPhone && { newPhone }) },
    requestContext,
  );

/** An additional field that the platform requires besides the username, for example the birthday. */
type AdditionalField = { key: string; value: string | null };
const getAdditionalFieldData = ({ key, value }: AdditionalField) => (key && value ? { [key]: value } : {});

export interface RecoveryResponse extends ForgotPasswordResponse {
  /** Empty if the clinic sends a new password instead of a code. */
  is_new_otp_flow?: Flag;
}

/**
 * Requests a recovery code, or a new password if the clinic sends no codes. Rejects with the platform's error response.
 */
export function requestForgotPassword(
  KIV: Kiv,
  username: string,
  additionalField: AdditionalField,
  requestContext: RequestContext,
) {
  const request = {
    ...getForgotPasswordAjaxParams(KIV, { username, ...getAdditionalFieldData(additionalField) }),
    requestContext,
  };
  return requireOkResponse(
    KIV.ajaxRest({ ...request, loading: undefined, bypassCheckResponse: true, handlesNoResponse: true }) as Promise<
      ResponseEnvelope & RecoveryResponse
    >,
  );
}

/** Requests a new password, for clinics that do not send codes. */
export const requestNewPassword = (KIV: Kiv, data: Record<string, unknown>) =>
  KIV.ajaxRest({ ...getForgotPasswordAjaxParams(KIV, data) }) as Promise<
    ResponseEnvelope & ForgotPasswordResponse & { phone?: string }
  >;

/**
 * Signs in with the recovery code. Rejects with the error response, whose `return` may contain the remaining attempts.
 */
export const validateForgotOtp = (
  KIV: Kiv,
  username: string,
  additionalField: AdditionalField,
  otp: string,
  requestContext: RequestContext,
) =>
  requireOkResponse(
    KIV.ajaxRest<UserFields>({
      searchPath: "users/_forgot_otp_validation",
      ajax: { options: { method: "PUT" }, data: { username, otp, ...getAdditionalFieldData(additionalField) } },
      bypassCheckResponse: true,
      handlesNoResponse: true,
      requestContext,
      onResponseDiscarded: () => restoreSessionCookie(KIV),
    }),
  );

/**
 * Confirms a second contact. Uses `fetch` directly, because no session is needed.
 *
 * Without a response, sends the same code once more. Returns undefined if the result is still unknown: the platform
 * also rejects a code that the first request has used.
 */
export async function validateSecondaryContact(
  KIV: Kiv,
  token: string,
  vcode: string,
): Promise<ResponseEnvelope | undefined> {
  const query = new URLSearchParams({
    service: "user",
    fn: "validateSecondaryContact",
    token,
    vcode,
    dbName: KIV.getDbName(),
  });
  const url = `${KIV.config.getProtocol()}//${KIV.config.get("hostname")}/token.php?${query}`;
  const send = (): Promise<ResponseEnvelope | undefined> =>
    fetch(url)
      .then((response) => response.json())
      .catch(() => undefined);
  const response = await send();
  if (response) return response;
  await waitAfterLostResponse();
  const retryResponse = await send();
  return retryResponse?.result === "OK" ? retryResponse : undefined;
}
