import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { handleAppWideError } from "../../shell/response-errors.ts";
import { t } from "../../translations/translator.ts";

export const toErrorResponse = (error: unknown): ResponseEnvelope => (error ?? {}) as ResponseEnvelope;

/** Shows the error above the page, or opens the sign-in if the session has ended. */
export function notifyError(
  KIV: Kiv,
  errorResponse: unknown,
  requestContext?: RequestContext,
  msg = getErrorText(errorResponse),
): void {
  if (handleAppWideError(KIV, toErrorResponse(errorResponse))) return;
  const alert = { type: "danger", msg } as const;
  if (requestContext) requestContext.notify(alert);
  else KIV.execute("KIV:alert", alert);
}

/** Returns the platform's error message in the user's language. */
export const getErrorText = (errorResponse: unknown): string =>
  t(toErrorResponse(errorResponse).msg || "There were errors");
