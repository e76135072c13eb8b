import { getResponseItems, type Id } from "../../../core/platform-data.ts";
import { createPrescriptionDraftStorage } from "../../../records/prescription-draft.ts";
import { findPrescriptionPatient } from "../../../records/prescription-patient.ts";
import { refetchPrescribedServices } from "../../../records/prescription-requests.ts";
import {
  isPrescribedServiceBooked,
  type PrescriptionSearch,
  savePrescriptionWithoutService,
} from "../../../records/prescription-search.ts";
import { addPatientToRoute } from "../../../scheduling/booking-draft.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePlatformQuery } from "../../../utilities/query.ts";
import type { PrescriptionFlow } from "../criteria/wizard-state.ts";
import { fetchPrescription, type PrescribedService } from "../requests.ts";
import type { Search } from "../store/create-search.ts";

/** Returns the query of a search for the prescription's services, and the criteria that the user cannot change. */
export function createPrescriptionQuery(
  prescribedServices: PrescribedService[],
  code: string,
  idnumber: string,
  { prescriptionInsuranceId: insuranceid, prescriptionInsuranceTags: tags }: PrescriptionFlow,
): { query: Record<string, unknown>; forced: Record<string, unknown> } {
  return {
    query: { prescription_code: code, user_idnumber: idnumber },
    forced: {
      nre_activityids: prescribedServices.map(({ activityid }) => activityid),
      nre_typologyids: [...new Set(prescribedServices.map(({ typologyid }) => typologyid))],
      ...(!empty(insuranceid) && { insuranceid }),
      ...(!empty(tags) && { insurance_tags: tags }),
    },
  };
}

/** Opens the page that shows which services of a prescription are booked and offers the others. */
export const openPrescriptionsPage = ({ KIV, searchObject }: Search): void =>
  KIV.changePage("prescriptions", addPatientToRoute("prescriptions", searchObject.toJSON()));

/**
 * Restarts the search for the services of a prescription. If some of them are already booked, opens the page of the
 * prescription instead.
 */
export function startPrescriptionSearch(
  search: Search,
  { services, patient, bookingState }: PrescriptionDetails,
  code: string,
  idnumber: string,
  flow: PrescriptionFlow,
): void {
  createPrescriptionDraftStorage(search.KIV, search.searchObject.get("userid")).complete(code);
  savePrescriptionWithoutService(search.KIV, bookingState);
  if (bookingState?.activities?.some(isPrescribedServiceBooked)) {
    openPrescriptionsPage(search);
    return;
  }
  const { query, forced } = createPrescriptionQuery(services, code, idnumber, flow);
  // Keeps the patient whom an operator has chosen, if the prescription's patient is unknown.
  const userid = patient ?? search.searchObject.get("userid");
  search.KIV.trigger(
    "search:query",
    encodePlatformQuery({ ...query, ...(!empty(userid) && { userid }) }),
    encodePlatformQuery(forced),
  );
}

export interface PrescriptionDetails {
  services: PrescribedService[];
  /** The user or family member to whom the prescription belongs, if known. */
  patient?: Id | null | undefined;
  /** The services with their booking state. Undefined if the platform does not return them. */
  bookingState?: PrescriptionSearch | undefined;
  /** Shown if there are no services. May contain HTML of the clinic. */
  errorMessage: string;
}

/** Fetches the services of a prescription, their booking state and the patient. */
export async function fetchPrescriptionDetails(
  { KIV }: Search,
  code: string,
  idnumber: string,
): Promise<PrescriptionDetails> {
  const [response, patient, bookingState] = await Promise.all([
    fetchPrescription(KIV, code, idnumber),
    findPrescriptionPatient(KIV, idnumber),
    refetchPrescribedServices(KIV, { prescription_code: code, user_idnumber: idnumber }),
  ]);
  if (!response) return { services: [], errorMessage: t("Service Not Reachable") };
  const services = response.result === "OK" ? getResponseItems(response.return) : [];
  const refusal = response.result === "OK" ? "" : response.msg;
  return {
    services,
    patient,
    bookingState,
    errorMessage: refusal || t("KIV Prescription Code Nothing Found"),
  };
}
