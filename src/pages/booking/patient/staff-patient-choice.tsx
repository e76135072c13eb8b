import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiActionRow, useKiv } from "../../../kit/index.ts";
import { startNewPatientDraft } from "../../../staff/new-patient-drafts.ts";
import {
  canOperatorCreatePatient,
  isPatientChosenFirst,
  shouldHideAdminElements,
} from "../../../staff/staff-permissions.ts";
import { t } from "../../../translations/translator.ts";

export interface RecentPatient {
  label: string;
  value: Id;
}

export const canChangePatient = (KIV: Kiv): boolean =>
  KIV.config.canChangePatient(KIV) && !shouldHideAdminElements(KIV) && !isPatientChosenFirst(KIV);

interface StaffPatientChoiceProps {
  /** Name and phone number of a caller whom the front desk has saved. */
  contact?: string;
  /** Whether the search field gets the focus. */
  isFocused?: boolean;
  onChooseRecent: (id: Id) => void;
  /** Opens the page that registers a patient. */
  onRegister: () => void;
}

/** Lets staff search for the patient. The result is `searchPatient.selectedUser` in the page's store. */
export function StaffPatientChoice({
  contact = "",
  isFocused = false,
  onChooseRecent,
  onRegister,
}: StaffPatientChoiceProps) {
  const KIV = useKiv();
  const recentPatient = KIV.localStorage.get("recentResUser");
  const registerPatient = () => {
    startNewPatientDraft(KIV);
    onRegister();
  };
  const showsRecentPatient = recentPatient && !KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  return (
    <>
      <PatientSearchField
        key={contact}
        placeholder={t("Search Client Kiv")}
        defaultValue={contact}
        autoFocus={isFocused}
      />
      {showsRecentPatient && (
        <UiActionRow
          icon="ClockLight"
          onClick={() => onChooseRecent(recentPatient.value)}
          e2eid="summary-recent-patient"
        >
          {`${t("Most Recent Patient")}: ${recentPatient.label}`}
        </UiActionRow>
      )}
      {canOperatorCreatePatient(KIV) && (
        <UiActionRow icon="UserPlusSolid" onClick={registerPatient} e2eid="summary-register-user">
          {t("Register User")}
        </UiActionRow>
      )}
    </>
  );
}
