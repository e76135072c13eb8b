import { useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { useKiv } from "../../kit/index.ts";
import { usePartRefresh } from "../../kit/use-app-event.ts";
import { findPrescriptionPatient } from "../../records/prescription-patient.ts";
import { refetchPrescribedServices } from "../../records/prescription-requests.ts";
import {
  findEnteredPrescription,
  getPrescriptionSearch,
  isPrescribedServiceBooked,
  type PrescribedActivity,
  type PrescriptionSearch,
  savePrescriptionSearch,
  savePrescriptionWithoutService,
} from "../../records/prescription-search.ts";
import { openSearchForNewBooking } from "../../scheduling/booking-draft.ts";
import type { CriteriaFields } from "../../scheduling/criteria.ts";
import { omitMissingFields } from "../../utilities/record-keys.ts";
import { PrescribedServices } from "./prescribed-services.tsx";
import { PrescriptionForm } from "./prescription-form.tsx";
import "./prescriptions.css";

/**
 * Starts a booking of the chosen service for the patient of the prescription. The prescription's data are stored
 * separately and not in the search criteria.
 */
async function startPrescribedBooking(
  KIV: Kiv,
  person: CriteriaFields,
  search: PrescriptionSearch,
  { activityid, activityTitle }: PrescribedActivity,
): Promise<void> {
  const patient = await findPrescriptionPatient(KIV, search.user_idnumber);
  if (KIV.getCurrentPage() !== "prescriptions") return;
  savePrescriptionSearch(KIV, { ...search, activityid });
  const patientCriteria = patient === undefined ? person : omitMissingFields({ userid: patient });
  openSearchForNewBooking(
    KIV,
    { ...patientCriteria, activityid, activityTitle },
    { entity: "activity", isPrescribed: true },
  );
}

function Prescriptions({ person }: { person: CriteriaFields }) {
  const KIV = useKiv();
  const [search, setSearch] = useState(() => findEnteredPrescription(KIV));
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);

  /**
   * Fetches the prescription again, because a service may have been booked meanwhile and cannot be booked twice.
   * Returns false if the request fails.
   */
  const refreshPrescription = async (): Promise<boolean> => {
    if (!search) return true;
    const previousPrescription = findEnteredPrescription(KIV);
    const newPrescription = await refetchPrescribedServices(KIV, search);
    // Ignores the response if the user has discarded the prescription or chosen a service meanwhile.
    if (newPrescription && findEnteredPrescription(KIV) === previousPrescription) {
      if (getPrescriptionSearch(KIV)) savePrescriptionSearch(KIV, newPrescription);
      else savePrescriptionWithoutService(KIV, newPrescription);
      setSearch((current) => (current === search ? newPrescription : current));
    }
    return newPrescription !== undefined;
  };
  usePartRefresh(refreshPrescription);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once, when the page is shown
  useEffect(() => void refreshPrescription().catch(KIV.log), []);

  const openPrescription = (prescription: PrescriptionSearch) => {
    const [firstActivity, ...otherActivities] = prescription.activities ?? [];
    if (firstActivity && otherActivities.length === 0 && !isPrescribedServiceBooked(firstActivity)) {
      void startPrescribedBooking(KIV, person, prescription, firstActivity);
      return;
    }
    savePrescriptionWithoutService(KIV, prescription);
    setSearch(prescription);
  };
  const discardPrescription = () => {
    savePrescriptionSearch(KIV, undefined);
    setSearch(undefined);
  };

  return (
    <div className="qv-page-stack qv-prescriptions">
      {search ? (
        <PrescribedServices
          activities={search.activities ?? []}
          onChoose={(activity) => void startPrescribedBooking(KIV, person, search, activity)}
          onBack={discardPrescription}
        />
      ) : (
        <PrescriptionForm person={person} onFound={openPrescription} />
      )}
    </div>
  );
}

/** Renders the page. `person` contains the patient of the previous search, or is empty if there was none. */
export const renderPrescriptionsPage = (person: CriteriaFields) => <Prescriptions person={person} />;
