import type { Kiv } from "../kiv.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import type { RequestOptions } from "./request-types.ts";
import { NO_RESPONSE_EXCEPTION } from "./requests.ts";
import { HandledException } from "./response-check.ts";

/**
 * Returns the unchecked response, or undefined if none has arrived. The caller shows the error, for example when a
 * booking or payment fails.
 */
export async function fetchUncheckedResponse(KIV: Kiv, options: RequestOptions): Promise<ResponseEnvelope | undefined> {
  const loading = { enabled: false };
  const response = await KIV.ajaxRest({ ...options, loading, bypassCheckResponse: true, handlesNoResponse: true });
  return response.exception === NO_RESPONSE_EXCEPTION ? undefined : response;
}

/** Checks a response for exceptions. Returns undefined if there was one, because the user has already been notified. */
export function checkResponseOrUndefined<Response extends ResponseEnvelope>(
  KIV: Kiv,
  response: Response,
): Response | undefined {
  try {
    return KIV.checkAjaxResponse(response);
  } catch (error) {
    if (error instanceof HandledException) return undefined;
    throw error;
  }
}
