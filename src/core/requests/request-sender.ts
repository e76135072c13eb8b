import { waitForever } from "../../utilities/promises.ts";
import { assertApp } from "../assert-app.ts";
import { constants } from "../constants.ts";
import { createOfflineAlert, disconnectAlertInformation } from "../device/offline-dialog.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { createPageLeftCheck } from "../page/page-left-check.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import type { FailedRequest, RequestOptions } from "./request-types.ts";
import { createTransport } from "./transport.ts";
import { ApiV2Module, ApiV3Module } from "./transport-options.ts";

let hasLatestRequestFailed = false;

/** Whether a lost connection causes no alert, because the caller reports it or the request runs in the background. */
export const suppressesOfflineAlert = ({ background, handlesNoResponse }: RequestOptions): boolean =>
  Boolean(background || handlesNoResponse);

function handlePhoneOffline(KIV: Kiv, options: RequestOptions): void {
  const request = options.searchPath ?? options.fetch_fn;
  if (request === "logout") KIV.resetSession();
  else if (request !== "start_new_kiv" && !suppressesOfflineAlert(options)) disconnectAlertInformation(KIV);
}

/**
 * Shows an alert about a request. With a `requestContext`, only the user who has sent the request gets the alert, also
 * on another page.
 */
export function notifySender(
  KIV: Kiv,
  { requestContext }: Pick<RequestOptions, "requestContext">,
  alert: AlertOptions,
): void {
  if (requestContext) requestContext.notify(alert);
  else KIV.execute("KIV:alert", alert);
}

const notifyBrowserOffline = (KIV: Kiv, options: RequestOptions) =>
  notifySender(KIV, options, { ...createOfflineAlert(), showReloadPage: true });

/**
 * Sends a request and resolves with the unchecked response. A failed request rejects with its body, if there was one.
 * The promise of a change stays pending if the connection was lost while the request was running, unless the caller
 * handles that. `context` is the record or list that is being fetched.
 */
export function sendRequest(
  KIV: Kiv,
  request: RequestOptions,
  context?: { fetch_fn?: string } | null,
  insertBearer = true,
): Promise<ResponseEnvelope> {
  assertApp(KIV);
  const { loading, acceptsEmptyResponse, ...options } = { ...request, fetch_fn: context?.fetch_fn ?? request.fetch_fn };
  if (!options.searchPath && !options.fetch_fn) {
    throw new Error("You have to pass one parameter between searchPath and fetch_fn");
  }
  const transport = options.ajaxFunction ?? createTransport(KIV);
  if (typeof transport !== "function") throw new TypeError("The ajaxFunction parameter has to be a function.");

  const isPhoneApp = KIV.config.isMobileApp();
  if (isPhoneApp && !KIV.state.networkReachability) {
    handlePhoneOffline(KIV, options);
    return Promise.reject(constants.AJAX_OFFLINE_REJECT);
  }
  if (!isPhoneApp && !navigator.onLine) {
    if (!suppressesOfflineAlert(options)) notifyBrowserOffline(KIV, options);
    return Promise.reject();
  }

  const transportOptions = options.searchPath
    ? ApiV3Module.formatRestOptions(KIV, options, insertBearer)
    : ApiV2Module.formatRestOptions(KIV, options);
  if (loading?.enabled) KIV.TM.blockLoading(loading.options, loading.replace_main_region);
  const senderId = KIV.getLoggedUserId();
  const hasLeftPage = createPageLeftCheck();
  return new Promise<ResponseEnvelope>((resolve, reject) => {
    const { isOptional } = options;
    transport({ ...transportOptions, acceptsEmptyResponse, isOptional, success: resolve, error: reject });
  })
    .then((response) => {
      if (hasLatestRequestFailed) KIV.trigger("platform:back");
      hasLatestRequestFailed = false;
      return response;
    })
    .finally(() => {
      if (loading?.enabled) KIV.TM.unblockLoading(loading.replace_main_region);
      // Discards the response to a change if another user has signed in meanwhile. Responses to GET requests are kept,
      // because several users may share them.
      const { requestContext } = options;
      const isFromPreviousUser = () =>
        transportOptions.method !== "get" && senderId && ![senderId, undefined].includes(KIV.getLoggedUserId());
      if (requestContext ? requestContext.isSameUser() : !isFromPreviousUser()) return undefined;
      options.onResponseDiscarded?.();
      return waitForever();
    })
    .catch((failure: FailedRequest) => {
      hasLatestRequestFailed = true;
      log(KIV, failure);
      if (navigator.onLine) return Promise.reject(failure.responseJSON);
      const { onlyReadsData } = transportOptions;
      // Shows no alert about data of a previous page, because the second attempt fails several seconds after the first.
      const isStale = onlyReadsData && hasLeftPage();
      if (!isPhoneApp && !isStale && !suppressesOfflineAlert(options)) notifyBrowserOffline(KIV, options);
      // Lets pages offer to load their data again. Otherwise they would show their loading state forever.
      return onlyReadsData || options.preventThrowException || suppressesOfflineAlert(options)
        ? Promise.reject(failure.responseJSON)
        : waitForever();
    });
}
