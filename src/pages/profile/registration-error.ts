import type { RequestContext } from "../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { t } from "../../translations/translator.ts";
import type { FormHandle } from "./form/types.ts";

/** Shows why the registration has failed. If there was no response, the alert offers to send the form again. */
export function showRegistrationError(
  requestContext: RequestContext,
  { exception, msg }: ResponseEnvelope,
  form: FormHandle,
): void {
  const canRetry = exception === NO_RESPONSE_EXCEPTION && requestContext.isStillOnPage();
  requestContext.notify({
    type: "danger",
    msg: msg || t("Something Went Wrong"),
    ...(canRetry && { retry: () => form.sendAgain() }),
  });
}
