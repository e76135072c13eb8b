import { neverSettles } from "../../utilities/pending.ts";
import { requireApp } from "../app-argument.ts";
import { constants } from "../constants.ts";
import { disconnectAlertInformation, offlineAlert } from "../device/offline-dialog.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { ApiV2Module, ApiV3Module } from "./request-options.ts";
import type { FailedExchange, RequestOptions } from "./request-types.ts";
import { createTransport } from "./transport.ts";

/** Whether the latest call has failed. */
let isAway = false;

/** The caller wants no alert of a lost connection. */
export const isQuiet = ({ background, handlesNoAnswer }: RequestOptions): boolean =>
  Boolean(background || handlesNoAnswer);

function answerPhoneOffline(KIV: Kiv, options: RequestOptions): void {
  const request = options.searchPath ?? options.fetch_fn;
  if (request === "logout") KIV.resetSession();
  else if (request !== "start_new_kiv" && !isQuiet(options)) disconnectAlertInformation(KIV);
}

/** What has become of a change finds its person, wherever that is. */
export function tellSender(KIV: Kiv, { outcome }: Pick<RequestOptions, "outcome">, alert: AlertOptions): void {
  if (outcome) outcome.tell(alert);
  else KIV.execute("KIV:alert", alert);
}

const tellBrowserIsOffline = (KIV: Kiv, options: RequestOptions) =>
  tellSender(KIV, options, { ...offlineAlert(), showReloadPage: true });

/**
 * Sends one request and resolves with the answer, unexamined. A failed exchange rejects with its body, if it had one.
 * `context` is the record or list that fetches itself.
 */
export function sendRequest(
  KIV: Kiv,
  request: RequestOptions,
  context?: { fetch_fn?: string } | null,
  insertBearer = true,
): Promise<ResponseEnvelope> {
  requireApp(KIV);
  const { loading, acceptsEmptyAnswer, ...options } = { ...request, fetch_fn: context?.fetch_fn ?? request.fetch_fn };
  if (!options.searchPath && !options.fetch_fn) {
    throw new Error("You have to pass one parameter between searchPath and fetch_fn");
  }
  const transport = options.ajaxFunction ?? createTransport(KIV);
  if (typeof transport !== "function") throw new TypeError("The ajaxFunction parameter has to be a function.");

  const isPhoneApp = KIV.config.isMobileApp();
  if (isPhoneApp && !KIV.state.networkReachability) {
    answerPhoneOffline(KIV, options);
    return Promise.reject(constants.AJAX_OFFLINE_REJECT);
  }
  if (!isPhoneApp && !navigator.onLine) {
    if (!isQuiet(options)) tellBrowserIsOffline(KIV, options);
    return Promise.reject();
  }

  const transportOptions = options.searchPath
    ? ApiV3Module.formatRestOptions(KIV, options, insertBearer)
    : ApiV2Module.formatRestOptions(KIV, options);
  if (loading?.enabled) KIV.TM.blockLoading(loading.options, loading.replace_main_region);
  const sender = KIV.getLoggedUserId();
  return new Promise<ResponseEnvelope>((resolve, reject) => {
    transport({ ...transportOptions, acceptsEmptyAnswer, success: resolve, error: reject });
  })
    .then((answer) => {
      if (isAway) KIV.trigger("platform:back");
      isAway = false;
      return answer;
    })
    .finally(() => {
      if (loading?.enabled) KIV.TM.unblockLoading(loading.replace_main_region);
      // What one person has changed must not be told to the next one, nor noted as theirs. Lists may be shared.
      const { outcome } = options;
      const isOthers = () =>
        transportOptions.method !== "get" && sender && ![sender, undefined].includes(KIV.getLoggedUserId());
      if (outcome ? outcome.isOurs() : !isOthers()) return undefined;
      options.onWithheld?.();
      return neverSettles();
    })
    .catch((failure: FailedExchange) => {
      isAway = true;
      log(KIV, failure);
      if (navigator.onLine) return Promise.reject(failure.responseJSON);
      if (!isPhoneApp && !isQuiet(options)) tellBrowserIsOffline(KIV, options);
      return options.preventThrowException || isQuiet(options) ? Promise.reject(failure.responseJSON) : neverSettles();
    });
}
