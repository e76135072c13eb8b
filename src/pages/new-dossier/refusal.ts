import type { ResponseEnvelope } from "../../core/envelope.ts";
import { t } from "../../phrases/translator.ts";

interface Refusal extends ResponseEnvelope {
  specific_error?: string;
}

export const asRefusal = (refusal: unknown): Refusal => (refusal ?? {}) as Refusal;

/** Why the platform did not do what it was asked, in words for the patient. */
export function refusalText(refusal: unknown): string {
  const { specific_error, msg } = asRefusal(refusal);
  if (specific_error === "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA") return t("Dossier Missing Patient Datum");
  return t(msg || "There were errors");
}
