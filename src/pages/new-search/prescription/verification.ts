import { type Id, itemsOf } from "../../../core/envelope.ts";
import { t } from "../../../phrases/translator.ts";
import { prescribedPatient } from "../../../records/prescribed-patient.ts";
import { isBooked, keepFoundPrescription, type PrescriptionSearch } from "../../../records/prescription-search.ts";
import { rereadPrescribed } from "../../../records/prescription-services.ts";
import { typedPrescription } from "../../../records/typed-prescription.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodeFormData } from "../../../utilities/query.ts";
import { routeForSamePerson } from "../../../visit/visit.ts";
import type { PrescriptionFlow } from "../criteria/wizard.ts";
import { fetchPrescription, type PrescribedService } from "../requests.ts";
import type { Search } from "../store/search.ts";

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

/** The page that says what of a prescription is booked, and offers the rest. */
export const showRest = ({ KIV, searchObject }: Search): void =>
  KIV.changePage("prescriptions", routeForSamePerson("prescriptions", searchObject.toJSON()));

/** Builds the page anew for what the prescription allows. */
export function startPrescriptionSearch(
  search: Search,
  { services, patient, covered }: Verification,
  code: string,
  idnumber: string,
  flow: PrescriptionFlow,
): void {
  typedPrescription(search.KIV, search.searchObject.get("userid")).settle(code);
  keepFoundPrescription(search.KIV, covered);
  if (covered?.activities?.some(isBooked)) {
    showRest(search);
    return;
  }
  const { query, forced } = prescriptionSearch(services, code, idnumber, flow);
  // Whoever an operator books for stays chosen.
  const userid = patient ?? search.searchObject.get("userid");
  search.KIV.trigger(
    "search:query",
    encodeFormData({ ...query, ...(!empty(userid) && { userid }) }),
    encodeFormData(forced),
  );
}

export interface Verification {
  services: PrescribedService[];
  /** Who of the family it is for, as far as that is known. */
  patient?: Id | null | undefined;
  /** The same services with what is booked of them; nothing where the platform does not tell. */
  covered?: PrescriptionSearch | undefined;
  /** What to tell the person when there are none; may hold markup of the clinic. */
  refusal: string;
}

/** Asks the platform what the prescription allows. */
export async function verifyPrescription({ KIV }: Search, code: string, idnumber: string): Promise<Verification> {
  const [answer, patient, covered] = await Promise.all([
    fetchPrescription(KIV, code, idnumber),
    prescribedPatient(KIV, idnumber),
    rereadPrescribed(KIV, { prescription_code: code, user_idnumber: idnumber }),
  ]);
  if (!answer) return { services: [], refusal: t("Service Not Reachable") };
  const services = answer.result === "OK" ? itemsOf(answer.return) : [];
  const refusal = answer.result === "OK" ? "" : answer.msg;
  return { services, patient, covered, refusal: refusal || t("KIV Prescription Code Nothing Found") };
}
