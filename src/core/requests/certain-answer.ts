import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { HandledException } from "./answer-check.ts";
import type { RequestOptions } from "./request-types.ts";
import { NO_ANSWER } from "./requests.ts";
import { createTransport } from "./transport.ts";

/**
 * The request layer leaves its caller out when the connection breaks or an exception was told to the patient. Who books
 * or pays has to hear of that too, here as no answer. The answer is not checked yet.
 */
export function answerOrNothing(KIV: Kiv, options: RequestOptions): Promise<ResponseEnvelope | undefined> {
  return new Promise((resolve) => {
    // The phone app does not even send then, and says nothing to its caller.
    if (KIV.config.isMobileApp() && !KIV.state.networkReachability) return resolve(undefined);
    const transport = createTransport(KIV);
    KIV.ajaxRest({
      ...options,
      loading: { enabled: false },
      bypassCheckResponse: true,
      ajaxFunction: (request) =>
        transport({
          ...request,
          error: (failure) => {
            if (!failure.responseJSON || !navigator.onLine) resolve(undefined);
            request.error?.(failure);
          },
        }),
    }).then(
      (answer) => resolve(answer.exception === NO_ANSWER ? undefined : answer),
      () => resolve(undefined),
    );
  });
}

/** Lets the answer check act on an exception; nothing when it has, and the patient knows. */
export function checked<Answer extends ResponseEnvelope>(
  KIV: Kiv,
  answer: Answer,
  keepsPage = true,
): Answer | undefined {
  try {
    return KIV.checkAjaxResponse(answer, keepsPage);
  } catch (error) {
    if (error instanceof HandledException) return undefined;
    throw error;
  }
}
