import { useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { useKiv } from "../../kit/index.ts";
import { useReading } from "../../kit/use-app-event.ts";
import { prescribedPatient } from "../../records/prescribed-patient.ts";
import {
  isBooked,
  keepFoundPrescription,
  keptPrescription,
  type PrescribedActivity,
  type PrescriptionSearch,
  prescriptionSearch,
  setPrescriptionSearch,
} from "../../records/prescription-search.ts";
import { rereadPrescribed } from "../../records/prescription-services.ts";
import { givenFields } from "../../utilities/record-keys.ts";
import type { VisitFields } from "../../visit/answers.ts";
import { startVisit } from "../../visit/visit.ts";
import { Choice } from "./choice.tsx";
import { RequestForm } from "./form.tsx";
import "./prescriptions.css";

/** The search goes on with the chosen service, for whom it is prescribed; what the prescription says travels beside it. */
async function handOver(
  KIV: Kiv,
  person: VisitFields,
  search: PrescriptionSearch,
  { activityid, activityTitle }: PrescribedActivity,
): Promise<void> {
  const patient = await prescribedPatient(KIV, search.user_idnumber);
  if (KIV.getCurrentPage() !== "prescriptions") return;
  setPrescriptionSearch(KIV, { ...search, activityid });
  const whom = patient === undefined ? person : givenFields({ userid: patient });
  startVisit(KIV, { ...whom, activityid, activityTitle }, { entity: "activity", isPrescribed: true });
}

function Prescriptions({ person }: { person: VisitFields }) {
  const KIV = useKiv();
  const [search, setSearch] = useState(() => keptPrescription(KIV));
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);

  /** What has been booked meanwhile, here or elsewhere, cannot be booked again. */
  const reread = async (): Promise<boolean> => {
    if (!search) return true;
    const before = keptPrescription(KIV);
    const found = await rereadPrescribed(KIV, search);
    // It may have been put away meanwhile, or a service of it chosen.
    if (found && keptPrescription(KIV) === before) {
      if (prescriptionSearch(KIV)) setPrescriptionSearch(KIV, found);
      else keepFoundPrescription(KIV, found);
      setSearch((now) => (now === search ? found : now));
    }
    return found !== undefined;
  };
  useReading(reread);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for whoever comes back to it
  useEffect(() => void reread().catch(KIV.log), []);

  const take = (found: PrescriptionSearch) => {
    const [only, ...others] = found.activities ?? [];
    if (only && others.length === 0 && !isBooked(only)) {
      void handOver(KIV, person, found, only);
      return;
    }
    keepFoundPrescription(KIV, found);
    setSearch(found);
  };
  const startOver = () => {
    setPrescriptionSearch(KIV, undefined);
    setSearch(undefined);
  };

  return (
    <div className="qv-page-stack qv-prescriptions">
      {search ? (
        <Choice
          activities={search.activities ?? []}
          onChoose={(activity) => void handOver(KIV, person, search, activity)}
          onBack={startOver}
        />
      ) : (
        <RequestForm person={person} onFound={take} />
      )}
    </div>
  );
}

/** For whom the search was that led here; nobody in particular without one. */
export const prescriptionsPage = (person: VisitFields) => <Prescriptions person={person} />;
