import { useEffect, useState } from "react";
import { UiNotice, useKiv } from "../../../kit/index.ts";
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import type { SearchedInsurance } from "../../../scheduling/insurance-warning.ts";
import { type BookableUser, isSearchWithInsurance, useAvailabilities } from "../../../scheduling/store/index.ts";
import { isInsuranceFromPrescription } from "../rules.ts";

interface PatientInsuranceWarningProps extends SearchedInsurance {
  person: BookableUser | null | undefined;
}

/** Warns that the insurance may not be that of the chosen patient. */
export function PatientInsuranceWarning({ person, insuranceid, title, isChosen }: PatientInsuranceWarningProps) {
  const KIV = useKiv();
  const [warning, setWarning] = useState("");
  useEffect(() => {
    let isCurrent = true;
    setWarning("");
    import("../../../scheduling/insurance-warning.ts")
      .then(({ getInsuranceWarning }) => getInsuranceWarning(KIV, person, { insuranceid, title, isChosen }))
      .then((text) => isCurrent && setWarning(text), KIV.log);
    return () => {
      isCurrent = false;
    };
  }, [KIV, person, insuranceid, title, isChosen]);
  return warning ? (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {warning}
    </UiNotice>
  ) : null;
}

/** Whether somebody has chosen the insurance for which the slot was found. */
export function useIsInsuranceChosen(): boolean {
  const KIV = useKiv();
  const isInCriteria = useAvailabilities(isSearchWithInsurance);
  return isInCriteria || Boolean(getBookingDraft(KIV, "chosenSlot")?.isSearchWithInsurance);
}

/**
 * Warns that the insurance of the chosen slot may not be that of the patient. Shows nothing if the insurance comes from
 * the patient's prescription.
 */
export function PatientInsuranceWarningForSlot() {
  const KIV = useKiv();
  const [slot] = useAvailabilities((state) => state.selectedAvailabilities);
  const isChosen = useIsInsuranceChosen();
  const person = useAvailabilities(({ usersList, bookingData: { userid } }) =>
    usersList.find(({ id }) => String(id) === String(userid)),
  );
  const hasPrescriptionInsurance = useAvailabilities((state) => isInsuranceFromPrescription(KIV, state));
  if (!slot || hasPrescriptionInsurance) return null;
  const insurance = { insuranceid: slot.insuranceid, title: slot.insurance_title ?? "", isChosen };
  return <PatientInsuranceWarning person={person} {...insurance} />;
}
