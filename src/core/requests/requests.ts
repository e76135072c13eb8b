import { t } from "../../phrases/translator.ts";
import { neverSettles } from "../../utilities/pending.ts";
import { constants } from "../constants.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { watchPage } from "../page/left-page.ts";
import { HandledException, rememberRequest } from "./answer-check.ts";
import { ApiV2Module, ApiV3Module } from "./request-options.ts";
import { isQuiet, sendRequest, tellSender } from "./request-sender.ts";
import type { RequestOptions } from "./request-types.ts";
import { type SuggestionMembers, suggestionMembers } from "./suggestion-requests.ts";

export type { RequestOptions } from "./request-types.ts";

export interface RequestMembers extends SuggestionMembers {
  /**
   * A request whose failure the caller handles by itself: a failed exchange rejects with its body, if it had one.
   * While the clinic's service is in maintenance it resolves without an answer.
   */
  ajax<Value = unknown>(options: RequestOptions): Promise<ResponseEnvelope<Value> | undefined>;
  /**
   * A request that always resolves with an answer to examine. The body of a failed exchange counts as the answer; where
   * there is none (no connection, no JSON) the person is alerted and the answer is one with `result` "ERROR", the
   * exception `NO_ANSWER` and a `msg`, so that pages take their usual way for a refusal and none keeps waiting.
   *
   * The caller never hears back when the answer check has dealt with an exception, unless it asked to be rejected by
   * `preventThrowException`.
   */
  ajaxRest<Value = unknown>(options: RequestOptions, insertBearer?: boolean): Promise<ResponseEnvelope<Value>>;
}

export interface RequestUtilities {
  ajax: typeof sendRequest;
  ApiV2Module: typeof ApiV2Module;
  ApiV3Module: typeof ApiV3Module;
}

/** Exception code of the answer that stands in for a missing one. */
export const NO_ANSWER = "NO_ANSWER";

/** For whoever waits for an answer: it comes in any case, and they speak of every failure themselves. */
export const certain = { preventThrowException: true, handlesNoAnswer: true } as const;

/** Runs the answer check. After an exception the caller is left out, or rejected when it asked for that. */
function checkAnswer(
  KIV: Kiv,
  options: RequestOptions,
  answer: ResponseEnvelope,
  sentBy: string | null,
  tellsWhy = false,
): Promise<ResponseEnvelope | undefined> {
  if (options.background) return Promise.resolve(answer);
  try {
    return Promise.resolve(KIV.checkAjaxResponse(answer, sentBy));
  } catch (error) {
    if (!(error instanceof HandledException)) return Promise.reject(error);
    log(KIV, error);
    if (!options.preventThrowException) return neverSettles();
    return Promise.reject(tellsWhy ? error : undefined);
  }
}

/** What became of a change matters wherever the person is by now. */
const isReading = ({ searchPath, ajax, outcome }: RequestOptions): boolean =>
  Boolean(searchPath) && !outcome && ajax?.options?.method?.toUpperCase() === "GET";

function missingAnswer(KIV: Kiv, options: RequestOptions, isStale: boolean): ResponseEnvelope {
  const msg = t("Service Not Reachable");
  // Without a connection the request layer has shown its own alert.
  if (navigator.onLine && !options.bypassCheckResponse && !isQuiet(options) && !isStale) {
    tellSender(KIV, options, { type: "danger", msg, showReloadPage: true });
  }
  return { result: "ERROR", exception: NO_ANSWER, msg };
}

async function settle(
  KIV: Kiv,
  options: RequestOptions,
  exchange: Promise<ResponseEnvelope>,
  isRecord = false,
): Promise<ResponseEnvelope> {
  const sentBy = KIV.getSessionid() ?? null;
  const isLeft = watchPage();
  const isStale = () => isReading(options) && isLeft();
  let answer: ResponseEnvelope;
  let isTakenIn = isRecord;
  try {
    answer = await exchange;
  } catch (failure) {
    const isPhoneOffline = failure === constants.AJAX_OFFLINE_REJECT;
    if (isPhoneOffline && !isQuiet(options)) {
      return options.preventThrowException ? Promise.reject() : neverSettles();
    }
    if (!failure || isPhoneOffline) return missingAnswer(KIV, options, isStale());
    answer = failure;
    isTakenIn = false;
  }
  rememberRequest(answer, { sentBy, isStale, outcome: options.outcome });
  // What a record has taken in is always checked; `bypassCheckResponse` spares it only the body of a failed exchange.
  if (isTakenIn || !options.bypassCheckResponse) await checkAnswer(KIV, options, answer, sentBy, isTakenIn);
  return answer;
}

/**
 * The settling of a record's fetch: that of `ajaxRest`, except that an answer which the record has taken in is checked
 * in any case, and that a rejection then carries the `HandledException`.
 */
export const answerForRecord = (
  KIV: Kiv,
  options: RequestOptions,
  source: { fetch_fn?: string },
): Promise<ResponseEnvelope> => settle(KIV, options, sendRequest(KIV, options, source), true);

export function requestMembers(KIV: Kiv): RequestMembers {
  return {
    ...suggestionMembers(KIV),
    ajax<Value>(options: RequestOptions) {
      const request: RequestOptions = {
        ...options,
        ajax: { ...options.ajax, options: options.ajax?.options ?? {} },
        options: options.options ?? { type: "GET", dataType: "json" },
      };
      const sentBy = KIV.getSessionid() ?? null;
      return sendRequest(KIV, request).then(
        (answer) => {
          rememberRequest(answer, { sentBy, outcome: request.outcome });
          return checkAnswer(KIV, request, answer, sentBy) as Promise<ResponseEnvelope<Value> | undefined>;
        },
        (failure) => {
          if (failure !== constants.AJAX_OFFLINE_REJECT) return Promise.reject(failure);
          return isQuiet(request) ? Promise.reject() : neverSettles();
        },
      );
    },
    ajaxRest<Value>(options: RequestOptions, insertBearer = true) {
      return settle(KIV, options, sendRequest(KIV, options, null, insertBearer)) as Promise<ResponseEnvelope<Value>>;
    },
  };
}

export const requestUtilities = (): RequestUtilities => ({ ajax: sendRequest, ApiV2Module, ApiV3Module });
