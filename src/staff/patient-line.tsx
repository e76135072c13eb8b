import type { ReactNode } from "react";
import { getAgeFromDate } from "../core/formats/calendar-days.ts";
import { useKiv } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";
import "./staff.css";

interface PatientLineProps {
  name: string;
  birthday?: string | null;
  children?: ReactNode;
}

/** Whom the page is about: the name and what tells the patient from others of that name. */
export function PatientLine({ name, birthday, children }: PatientLineProps) {
  const KIV = useKiv();
  const age = birthday ? getAgeFromDate(KIV, birthday) : Number.NaN;
  return (
    <>
      <strong className="qv-staff-patient">{name}</strong>
      {birthday && (
        <span className="qv-staff-born">
          <span>{t("Kiv Patient Born", [birthday])}</span>
          {age >= 0 && <span>{t("Kiv Patient Age", [age])}</span>}
        </span>
      )}
      {children}
    </>
  );
}
