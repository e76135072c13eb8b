import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { HandledException } from "./answer-check.ts";
import type { RequestOptions } from "./request-types.ts";
import { NO_ANSWER } from "./requests.ts";

/** Who books or pays has to hear of a lost connection too, here as no answer. The answer is not checked yet. */
export async function answerOrNothing(KIV: Kiv, options: RequestOptions): Promise<ResponseEnvelope | undefined> {
  const loading = { enabled: false };
  const answer = await KIV.ajaxRest({ ...options, loading, bypassCheckResponse: true, handlesNoAnswer: true });
  return answer.exception === NO_ANSWER ? undefined : answer;
}

/** Lets the answer check act on an exception; nothing when it has, and the patient knows. */
export function checked<Answer extends ResponseEnvelope>(KIV: Kiv, answer: Answer): Answer | undefined {
  try {
    return KIV.checkAjaxResponse(answer);
  } catch (error) {
    if (error instanceof HandledException) return undefined;
    throw error;
  }
}
