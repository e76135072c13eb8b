import { createOfflineAlert, notifyIfOffline } from "../core/device/offline-dialog.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { checkResponseOrUndefined } from "../core/requests/checked-response.ts";
import { notifySender } from "../core/requests/request-sender.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { t } from "../translations/translator.ts";

/**
 * Sends form values as a POST request, so that they appear in no URL or log. Never rejects. Resolves with undefined
 * after an error of which the user has already been notified.
 */
export async function postForm<Value>(
  KIV: Kiv,
  fetch_fn: string,
  data: RequestData,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope<Value> | undefined> {
  const ajax = { options: { method: "POST" as const }, data };
  return awaitCheckedResponse(
    KIV,
    KIV.ajax<Value>({ fetch_fn, ajax, background: true, requestContext }),
    requestContext,
  );
}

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
  const ajax = { options: { method: "POST" as const }, data };
  const response = await resolveWithErrorResponse(KIV.ajax({ fetch_fn, ajax, background: true, requestContext }));
  if (response) return checkResponseOrUndefined(KIV, response);
  notifySender(KIV, { requestContext }, { type: "warning", msg: t("Kiv Message Unknown") });
  return undefined;
}

const resolveWithErrorResponse = <Value>(request: Promise<ResponseEnvelope<Value> | undefined>) =>
  request.catch((body: ResponseEnvelope<Value> | undefined) => body);

/** Waits for the response to a request that has already been sent. Handles errors like `postForm`. */
export async function awaitCheckedResponse<Value>(
  KIV: Kiv,
  request: Promise<ResponseEnvelope<Value> | undefined>,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope<Value> | undefined> {
  const response = await resolveWithErrorResponse(request);
  if (response) return checkResponseOrUndefined(KIV, response);
  const alert = navigator.onLine ? { type: "danger" as const, msg: t("Service Not Reachable") } : createOfflineAlert();
  notifySender(KIV, { requestContext }, alert);
  return undefined;
}
