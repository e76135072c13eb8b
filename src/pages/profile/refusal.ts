import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import type { FormHandle } from "./form/types.ts";

/** Says why nobody was registered. What only failed on the way can be sent again at once. */
export function refuse(outcome: Outcome, { exception, msg }: ResponseEnvelope, form: FormHandle): void {
  const isLost = exception === NO_ANSWER && outcome.isHere();
  outcome.tell({
    type: "danger",
    msg: msg || t("Something Went Wrong"),
    ...(isLost && { tryAgain: () => form.sendAgain() }),
  });
}
