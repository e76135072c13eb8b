/*
 * Renders the name, then the birthday with an age calculated from it, then any nested content.
 * Without a birthday only the name and the nested content appear.
 */
import type { ReactNode } from "react";
import { getAgeFromDate } from "../core/formats/calendar-days.ts";
import { useKiv } from "../kit/index.ts";
import { t } from "../translations/translator.ts";
import "./staff.css";

interface PatientLineProps {
  name: string;
  birthday?: string | null;
  children?: ReactNode;
}

/** Shows the patient's name, birthday and age, to distinguish patients with the same name. */
export function PatientNameAndAge({ name, birthday, children }: PatientLineProps) {
  const KIV = useKiv();
  // NaN stands for an unknown age: `NaN >= 0` is false, so no age is shown. The same check hides a
  // negative age.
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
