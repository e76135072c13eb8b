import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { notifySender } from "../core/requests/request-sender.ts";
import { getExceptionMessage, getSenderSessionid, isSessionLost } from "../core/requests/response-check.ts";
import { t } from "../translations/translator.ts";

/**
 * Errors that concern the whole app instead of the current request: a required sign-in, an expired session, or a clinic
 * in maintenance.
 */
const isAppWideError = (response: ResponseEnvelope) =>
  isSessionLost(response) || ["VELQUIN_LOGIN_FIRST", "VELQUIN_SERVICE_NOT_ALLOWED"].includes(response.exception ?? "");

/**
 * Opens the sign-in or maintenance page if the response requires it, and then returns true. Call this before showing
 * your own error text. Otherwise a correct verification code would be called wrong because the session has expired.
 */
export function handleAppWideError(KIV: Kiv, response: Partial<ResponseEnvelope> | undefined): boolean {
  if (!response || !isAppWideError(response as ResponseEnvelope)) return false;
  try {
    KIV.checkAjaxResponse({ ...response, result: "EXCEPTION" }, getSenderSessionid(KIV, response));
  } catch {
    // Ignores the error that `checkAjaxResponse` throws, because that function has already handled the response.
  }
  return true;
}

/**
 * Shows why the platform has rejected a request, or opens the sign-in or maintenance page if the response requires it.
 */
export function notifyResponseError(
  KIV: Kiv,
  response: Partial<ResponseEnvelope> | undefined,
  type: AlertOptions["type"],
  requestContext?: RequestContext,
): void {
  if (handleAppWideError(KIV, response)) return;
  const msg = response?.result === "EXCEPTION" ? getExceptionMessage(KIV, response as ResponseEnvelope) : response?.msg;
  notifySender(KIV, { requestContext }, { type, msg: msg ? t(msg) : t("Alert Title") });
}
