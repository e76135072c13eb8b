import { useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { useKiv } from "../../kit/index.ts";
import {
  FOUND_PRESCRIPTION,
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

function keepFound(KIV: Kiv, search: PrescriptionSearch): void {
  KIV.localStorage.set(FOUND_PRESCRIPTION, search);
  KIV.setLocalStorageDisposable(FOUND_PRESCRIPTION);
}

/** The search goes on with the chosen service; what the prescription says travels beside it. */
function handOver(KIV: Kiv, search: PrescriptionSearch, { activityid, activityTitle }: PrescribedActivity): void {
  setPrescriptionSearch(KIV, { ...search, activityid });
  startVisit(KIV, { activityid, activityTitle }, { entity: "activity" });
}

function Prescriptions() {
  const KIV = useKiv();
  const [search, setSearch] = useState(
    () => prescriptionSearch(KIV) ?? KIV.localStorage.get<PrescriptionSearch | null>(FOUND_PRESCRIPTION) ?? undefined,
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
