import { createOfflineAlert, notifyIfOffline } from "../core/device/offline-dialog.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { notifySender } from "../core/requests/request-sender.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { NOT_OFFERED_EXCEPTION } from "../core/requests/response-check.ts";
import { checkResponseOrUndefined } from "../core/requests/unchecked-response.ts";
import { t } from "../translations/translator.ts";

/**
 * Sends form values to a function of the platform, and returns the unchecked response, or undefined if none has arrived.
 * Sends a POST request, so that the values appear in no URL or log. Platforms need to read the values only from the URL.
 * So after a refusal, sends an empty form. If the platform refuses it for the same reason, it has not read the values,
 * and they are sent once more as a GET request. After other errors, sends nothing more, because a faulty platform
 * responds to every form in the same way, and may have used the values.
 */
export async function sendFormUnchecked<Value>(
  KIV: Kiv,
  fetch_fn: string,
  data: RequestData,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope<Value> | undefined> {
  const send = async (method: "POST" | "GET", sentData: RequestData) => {
    let isStatusOk = true;
    const response = await KIV.ajax<Value>({
      fetch_fn,
      ajax: { options: { method }, data: sentData },
      background: true,
      requestContext,
    }).catch((body: ResponseEnvelope<Value> | undefined) => {
      isStatusOk = false;
      return body;
    });
    const { result, exception = "", msg = "" } = response ?? {};
    const isRefusal = exception === NOT_OFFERED_EXCEPTION || (isStatusOk && result === "ERROR" && !exception);
    return { response, refusalReason: isRefusal ? `${exception}: ${msg}` : undefined };
  };
  const { response, refusalReason } = await send("POST", data);
  if (!refusalReason || (await send("POST", {})).refusalReason !== refusalReason) return response;
  return (await send("GET", data)).response;
}

/**
 * Sends form values with `sendFormUnchecked`. Never rejects. Resolves with undefined after an error of which the user
 * has already been notified.
 */
export const postForm = <Value>(
  KIV: Kiv,
  fetch_fn: string,
  data: RequestData,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope<Value> | undefined> =>
  awaitCheckedResponse(KIV, sendFormUnchecked<Value>(KIV, fetch_fn, data, requestContext), requestContext);

/**
 * Like `postForm`, for requests that make the platform send an email. Without a response, warns the user that the email
 * may have been sent, because only the user can decide to send it again.
 */
export async function postFormThatSendsEmail(
  KIV: Kiv,
  fetch_fn: string,
  data: RequestData,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope | undefined> {
  if (notifyIfOffline(KIV)) return undefined;
  const response = await sendFormUnchecked(KIV, fetch_fn, data, requestContext);
  if (response) return checkResponseOrUndefined(KIV, response);
  notifySender(KIV, { requestContext }, { type: "warning", msg: t("Kiv Message Unknown") });
  return undefined;
}

/** Waits for the response to a request that has already been sent. Handles errors like `postForm`. */
export async function awaitCheckedResponse<Value>(
  KIV: Kiv,
  request: Promise<ResponseEnvelope<Value> | undefined>,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope<Value> | undefined> {
  const response = await request.catch((body: ResponseEnvelope<Value> | undefined) => body);
  if (response) return checkResponseOrUndefined(KIV, response);
  const alert = navigator.onLine ? { type: "danger" as const, msg: t("Service Not Reachable") } : createOfflineAlert();
  notifySender(KIV, { requestContext }, alert);
  return undefined;
}
