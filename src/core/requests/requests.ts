import { t } from "../../translations/translator.ts";
import { waitForever } from "../../utilities/promises.ts";
import { constants } from "../constants.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { createPageLeftCheck } from "../page/page-left-check.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { notifySender, sendRequest, suppressesOfflineAlert } from "./request-sender.ts";
import type { RequestOptions } from "./request-types.ts";
import { HandledException, NOT_OFFERED_EXCEPTION, registerRequestSender } from "./response-check.ts";
import { createSuggestionMembers, type SuggestionMembers } from "./suggestion-requests.ts";
import { ApiV2Module, ApiV3Module } from "./transport-options.ts";

export type { RequestOptions } from "./request-types.ts";

export interface RequestMembers extends SuggestionMembers {
  /**
   * Sends a request whose failure the caller handles. A failed request rejects with its body, if there was one. After a
   * handled exception the promise stays pending, unless `preventThrowException` asks for a rejection. During
   * maintenance it resolves to undefined.
   */
  ajax<Value = unknown>(options: RequestOptions): Promise<ResponseEnvelope<Value> | undefined>;
  /**
   * Sends a request and resolves with a response that the caller must check. After a failed request this is its body.
   * If there is none (no connection, no JSON), the user gets an alert, and the response has the `result` "ERROR", the
   * exception `NO_ANSWER` and a `msg`, so that pages can treat it like a refusal.
   *
   * The promise stays pending if the response check has handled an exception, unless `preventThrowException` asks for a
   * rejection.
   */
  ajaxRest<Value = unknown>(options: RequestOptions, insertBearer?: boolean): Promise<ResponseEnvelope<Value>>;
}

export interface RequestUtilities {
  ajax: typeof sendRequest;
  ApiV2Module: typeof ApiV2Module;
  ApiV3Module: typeof ApiV3Module;
}

/** The exception code of the response that replaces a missing one. */
export const NO_RESPONSE_EXCEPTION = "NO_ANSWER";

/**
 * Makes a request settle even after a handled exception or a lost connection. The caller must report the lost
 * connection itself.
 */
export const ALWAYS_SETTLE_OPTIONS = { preventThrowException: true, handlesNoResponse: true } as const;

/**
 * Checks the response for exceptions. After a handled exception the promise stays pending, or rejects with
 * `preventThrowException`.
 */
function runResponseCheck(
  KIV: Kiv,
  options: RequestOptions,
  response: ResponseEnvelope,
  senderSessionid: string | null,
  shouldRejectWithError = false,
): Promise<ResponseEnvelope | undefined> {
  if (options.background) return Promise.resolve(response);
  try {
    return Promise.resolve(KIV.checkAjaxResponse(response, senderSessionid));
  } catch (error) {
    if (!(error instanceof HandledException)) return Promise.reject(error);
    log(KIV, error);
    if (!options.preventThrowException) return waitForever();
    return Promise.reject(shouldRejectWithError ? error : undefined);
  }
}

/**
 * Whether the request only fetches data for the current page. Its failure is not reported after the user has left that
 * page.
 */
const isPageDataRequest = ({ searchPath, ajax, requestContext }: RequestOptions): boolean =>
  Boolean(searchPath) && !requestContext && ajax?.options?.method?.toUpperCase() === "GET";

function handleMissingResponse(KIV: Kiv, options: RequestOptions, isStale: boolean): ResponseEnvelope {
  const msg = t("Service Not Reachable");
  // Only notifies if the browser is online. Otherwise `request-sender.ts` has already shown an alert.
  if (navigator.onLine && !options.bypassCheckResponse && !suppressesOfflineAlert(options) && !isStale) {
    notifySender(KIV, options, { type: "danger", msg, showReloadPage: true });
  }
  return { result: "ERROR", exception: NO_RESPONSE_EXCEPTION, msg };
}

async function awaitAndCheckResponse(
  KIV: Kiv,
  options: RequestOptions,
  sentRequest: Promise<ResponseEnvelope>,
  isRecord = false,
): Promise<ResponseEnvelope> {
  const senderSessionid = KIV.getSessionid() ?? null;
  const hasLeftPage = createPageLeftCheck();
  const isStale = () => isPageDataRequest(options) && hasLeftPage();
  let response: ResponseEnvelope;
  let isStoredInRecord = isRecord;
  try {
    response = await sentRequest;
  } catch (failure) {
    const isPhoneOffline = failure === constants.AJAX_OFFLINE_REJECT;
    if (isPhoneOffline && !suppressesOfflineAlert(options)) {
      return options.preventThrowException ? Promise.reject() : waitForever();
    }
    if (!failure || isPhoneOffline) return handleMissingResponse(KIV, options, isStale());
    response = failure;
    isStoredInRecord = false;
  }
  if (options.isOptional && response.exception === NOT_OFFERED_EXCEPTION)
    response = { result: "ERROR", msg: t("Something Went Wrong") };
  registerRequestSender(response, { senderSessionid, isStale, requestContext: options.requestContext });
  // Always checks a response that a record has already stored. `bypassCheckResponse` only skips the check for failed
  // requests then.
  if (isStoredInRecord || !options.bypassCheckResponse)
    await runResponseCheck(KIV, options, response, senderSessionid, isStoredInRecord);
  return response;
}

/**
 * Sends the request of a record or list. Unlike `ajaxRest`, checks a successful response even with
 * `bypassCheckResponse`, because the record has already stored its data. If that check fails and
 * `preventThrowException` is set, rejects with the `HandledException`.
 */
export const sendRecordRequest = (
  KIV: Kiv,
  options: RequestOptions,
  source: { fetch_fn?: string },
): Promise<ResponseEnvelope> => awaitAndCheckResponse(KIV, options, sendRequest(KIV, options, source), true);

export function createRequestMembers(KIV: Kiv): RequestMembers {
  return {
    ...createSuggestionMembers(KIV),
    ajax<Value>(options: RequestOptions) {
      const request: RequestOptions = {
        ...options,
        ajax: { ...options.ajax, options: options.ajax?.options ?? {} },
        options: options.options ?? { type: "GET", dataType: "json" },
      };
      const senderSessionid = KIV.getSessionid() ?? null;
      return sendRequest(KIV, request).then(
        (response) => {
          registerRequestSender(response, { senderSessionid, requestContext: request.requestContext });
          return runResponseCheck(KIV, request, response, senderSessionid) as Promise<
            ResponseEnvelope<Value> | undefined
          >;
        },
        (failure) => {
          if (failure !== constants.AJAX_OFFLINE_REJECT) return Promise.reject(failure);
          return suppressesOfflineAlert(request) ? Promise.reject() : waitForever();
        },
      );
    },
    ajaxRest<Value>(options: RequestOptions, insertBearer = true) {
      return awaitAndCheckResponse(KIV, options, sendRequest(KIV, options, null, insertBearer)) as Promise<
        ResponseEnvelope<Value>
      >;
    },
  };
}

export const createRequestUtilities = (): RequestUtilities => ({ ajax: sendRequest, ApiV2Module, ApiV3Module });
