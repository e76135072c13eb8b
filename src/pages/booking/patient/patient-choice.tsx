import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiActionRow, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { startNewPatient } from "../../../staff/new-patient.ts";
import { asksPatientFirst, canOperatorCreatePatient, hidesAdminElements } from "../../../staff/rights.ts";

export interface RecentPatient {
  label: string;
  value: Id;
}

export const mayChangePatient = (KIV: Kiv): boolean =>
  KIV.config.canChangePatient(KIV) && !hidesAdminElements(KIV) && !asksPatientFirst(KIV);

interface PatientChoiceProps {
  /** What is known of a caller whom the front desk has noted down. */
  contact?: string;
  /** A name can be typed at once. */
  isNext?: boolean;
  onRecent: (id: Id) => void;
  /** Leads to the page on which a patient is registered. */
  onRegister: () => void;
}

/** Finds the patient whom staff have on the line; the one found is `searchPatient.selectedUser` of the page's store. */
export function PatientChoice({ contact = "", isNext = false, onRecent, onRegister }: PatientChoiceProps) {
  const KIV = useKiv();
  const recent = KIV.localStorage.get("recentResUser");
  const register = () => {
    startNewPatient(KIV);
    onRegister();
  };
  const showsRecent = recent && !KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  return (
    <>
      <PatientSearchField
        key={contact}
        placeholder={t("Search Client Kiv")}
        defaultValue={contact}
        autoFocus={isNext}
      />
      {showsRecent && (
        <UiActionRow icon="ClockLight" onClick={() => onRecent(recent.value)} e2eid="summary-recent-patient">
          {`${t("Most Recent Patient")}: ${recent.label}`}
        </UiActionRow>
      )}
      {canOperatorCreatePatient(KIV) && (
        <UiActionRow icon="UserPlusSolid" onClick={register} e2eid="summary-register-user">
          {t("Register User")}
        </UiActionRow>
      )}
    </>
  );
}
