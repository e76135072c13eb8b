import { itemsOf } from "../../../core/envelope.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodeFormData } from "../../../utilities/query.ts";
import type { PrescriptionFlow } from "../criteria/wizard.ts";
import { fetchPrescription, type PrescribedService } from "../requests.ts";
import type { Search } from "../store/search.ts";

/** Codes are printed in capitals, and in groups. */
export const plainCode = (text: string): string => text.replace(/\s+/g, "").toUpperCase();

/** A search for what the prescription allows, as a query and its fixed filters. */
export function prescriptionSearch(
  services: PrescribedService[],
  code: string,
  idnumber: string,
  { prescriptionInsuranceId: insuranceid, prescriptionInsuranceTags: tags }: PrescriptionFlow,
): { query: Record<string, unknown>; forced: Record<string, unknown> } {
  return {
    query: { prescription_code: code, user_idnumber: idnumber },
    forced: {
      nre_activityids: services.map(({ activityid }) => activityid),
      nre_typologyids: [...new Set(services.map(({ typologyid }) => typologyid))],
      ...(!empty(insuranceid) && { insuranceid }),
      ...(!empty(tags) && { insurance_tags: tags }),
    },
  };
}

/** Builds the page anew for what the prescription allows. */
export function startPrescriptionSearch(search: Search, ...args: Parameters<typeof prescriptionSearch>): void {
  const { query, forced } = prescriptionSearch(...args);
  // Whoever an operator books for stays chosen.
  const userid = search.searchObject.get("userid");
  search.KIV.trigger(
    "search:query",
    encodeFormData({ ...query, ...(!empty(userid) && { userid }) }),
    encodeFormData(forced),
  );
}

export interface Verification {
  services: PrescribedService[];
  /** What to tell the person when there are none; may hold markup of the clinic. */
  refusal: string;
}

/** Asks the platform what the prescription allows. */
export async function verifyPrescription({ KIV }: Search, code: string, idnumber: string): Promise<Verification> {
  const answer = await fetchPrescription(KIV, code, idnumber);
  if (!answer) return { services: [], refusal: t("Service Not Reachable") };
  const services = answer.result === "OK" ? itemsOf(answer.return) : [];
  const refusal = answer.result === "OK" ? "" : answer.msg;
  return { services, refusal: refusal || t("KIV Prescription Code Nothing Found") };
}
