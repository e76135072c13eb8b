import { useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { useKiv } from "../../kit/index.ts";
import {
  isBooked,
  type PrescribedActivity,
  type PrescriptionSearch,
  prescriptionSearch,
  setPrescriptionSearch,
} from "../../records/prescription-search.ts";
import { startVisit } from "../../visit/visit.ts";
import { Choice } from "./choice.tsx";
import { RequestForm } from "./form.tsx";
import "./prescriptions.css";

const FOUND = "foundPrescription";

/** What has been found but not yet chosen from outlives a reload, though not the session. No search knows of it. */
function keepFound(KIV: Kiv, search: PrescriptionSearch | undefined): void {
  KIV.localStorage.unset(FOUND);
  if (!search) return;
  KIV.localStorage.set(FOUND, search);
  KIV.setLocalStorageDisposable(FOUND);
}

/** The search goes on with the chosen service; what the prescription says travels beside it. */
function handOver(KIV: Kiv, search: PrescriptionSearch, { activityid, activityTitle }: PrescribedActivity): void {
  keepFound(KIV, undefined);
  setPrescriptionSearch(KIV, { ...search, activityid });
  startVisit(KIV, { activityid, activityTitle }, { entity: "activity" });
}

function Prescriptions() {
  const KIV = useKiv();
  const [search, setSearch] = useState(
    () => prescriptionSearch(KIV) ?? KIV.localStorage.get<PrescriptionSearch | null>(FOUND) ?? undefined,
  );
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);

  const take = (found: PrescriptionSearch) => {
    const [only, ...others] = found.activities ?? [];
    if (only && others.length === 0 && !isBooked(only)) {
      handOver(KIV, found, only);
      return;
    }
    keepFound(KIV, found);
    setSearch(found);
  };
  const startOver = () => {
    keepFound(KIV, undefined);
    setPrescriptionSearch(KIV, undefined);
    setSearch(undefined);
  };

  return (
    <div className="qv-page-stack qv-prescriptions">
      {search ? (
        <Choice
          activities={search.activities ?? []}
          onChoose={(activity) => handOver(KIV, search, activity)}
          onBack={startOver}
        />
      ) : (
        <RequestForm onFound={take} />
      )}
    </div>
  );
}

export const prescriptionsPage = <Prescriptions />;
