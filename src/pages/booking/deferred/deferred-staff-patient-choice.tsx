/*
 * Shows staff the patient of a request, or a way to find or register one. Two places in the store
 * take part: the patient found by the search and the patient chosen for the request. An effect
 * carries the first over to the second, and the page then shows the name in place of the search.
 */
import { useEffect } from "react";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { UiActionRow, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { deleteDraftsOfRegisteredPatient } from "../../../staff/new-patient-drafts.ts";
import { t } from "../../../translations/translator.ts";
import { canChangePatient, StaffPatientChoice } from "../patient/staff-patient-choice.tsx";
import { clearRequestPatientAsStaff, openNewPatientPage, selectRequestPatientAsStaff } from "./request-actions.ts";
import { useDeferredRequestDispatch, useDeferredRequestState } from "./store.ts";

/** Lets staff choose the patient of a request. */
export function DeferredStaffPatientChoice() {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  const patient = useDeferredRequestState((state) => state.userSelect.selectedUser);
  const foundPatient = useDeferredRequestState((state) => state.searchPatient.selectedUser);
  // The effect runs again only when the found patient changes, so other renders do not repeat the
  // choice.
  useEffect(() => {
    if (!foundPatient) return;
    // A patient who was found is already registered, so drafts for registering that person are no
    // longer needed.
    deleteDraftsOfRegisteredPatient(KIV, foundPatient.raw);
    dispatch(selectRequestPatientAsStaff(KIV, foundPatient));
  }, [KIV, dispatch, foundPatient]);
  return (
    <UiTitledSection title={t("KIV Book For")}>
      {patient ? (
        <>
          <p data-e2eid="deferred-patient">{patient.name}</p>
          {canChangePatient(KIV) && (
            <UiActionRow icon="ClockRotateLeftLight" onClick={() => dispatch(clearRequestPatientAsStaff(KIV))}>
              {t("Change User")}
            </UiActionRow>
          )}
        </>
      ) : (
        <StaffPatientChoice
          isFocused
          onChooseRecent={(id) => void dispatch(getPatient(KIV, id))}
          onRegister={() => dispatch(openNewPatientPage(KIV, "admin/profile/new"))}
        />
      )}
    </UiTitledSection>
  );
}
