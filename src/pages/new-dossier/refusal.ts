import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { t } from "../../phrases/translator.ts";
import { followAppWideRefusal } from "../../shell/refusals.ts";

export const asRefusal = (refusal: unknown): ResponseEnvelope => (refusal ?? {}) as ResponseEnvelope;

/** Says it above the page, or leads to the sign-in when the session is over. */
export function tellPatient(KIV: Kiv, refusal: unknown, outcome?: Outcome, msg = refusalText(refusal)): void {
  if (followAppWideRefusal(KIV, asRefusal(refusal))) return;
  const alert = { type: "danger", msg } as const;
  if (outcome) outcome.tell(alert);
  else KIV.execute("KIV:alert", alert);
}

/** Why the platform did not do what it was asked, in words for the patient. */
export const refusalText = (refusal: unknown): string => t(asRefusal(refusal).msg || "There were errors");
