import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { t } from "../../phrases/translator.ts";
import { followAppWideRefusal } from "../../shell/refusals.ts";

interface Refusal extends ResponseEnvelope {
  specific_error?: string;
}

export const asRefusal = (refusal: unknown): Refusal => (refusal ?? {}) as Refusal;

/** Says it above the page, or leads to the sign-in when the session is over. */
export function tellPatient(KIV: Kiv, refusal: unknown, outcome?: Outcome): void {
  if (followAppWideRefusal(KIV, asRefusal(refusal))) return;
  const alert = { type: "danger", msg: refusalText(refusal) } as const;
  if (outcome) outcome.tell(alert);
  else KIV.execute("KIV:alert", alert);
}

/** Why the platform did not do what it was asked, in words for the patient. */
export function refusalText(refusal: unknown): string {
  const { specific_error, msg } = asRefusal(refusal);
  if (specific_error === "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA") return t("Dossier Missing Patient Datum");
  return t(msg || "There were errors");
}
