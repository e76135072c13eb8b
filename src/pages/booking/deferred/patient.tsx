/*
 * Gives staff the patient part of a deferred request. A search result lies in its own part of the
 * store until the effect hands it on to `choosePatient`. The view then shows a spinner, the chosen
 * name or the ways to find someone.
 */
import { useEffect } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { UiActionRow, UiSpinner, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { forgetFoundPatient } from "../../../staff/new-patient.ts";
import { mayChangePatient, PatientChoice } from "../patient/patient-choice.tsx";
import { addPerson, changePatient, choosePatient } from "./leaving.ts";
import { useDeferred, useDeferredDispatch } from "./store.ts";

/** For whom staff ask. */
export function DeferredPatient() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  const patient = useDeferred((state) => state.userSelect.selectedUser);
  const found = useDeferred((state) => state.searchPatient.selectedUser);
  // A pending fetch wins over a chosen patient: the name gives way to the spinner until the status
  // changes.
  const isFetching = useDeferred((state) => state.searchPatient.patient.status === ApiStatus.pending);
  useEffect(() => {
    // Runs on mounting and for each new `found` object; without a result it leaves the current
    // choice alone.
    if (!found) return;
    forgetFoundPatient(KIV, found.raw);
    dispatch(choosePatient(KIV, found));
  }, [KIV, dispatch, found]);
  return (
    <UiTitledSection title={t("KIV Book For")}>
      {isFetching ? (
        <UiSpinner />
      ) : patient ? (
        <>
          <p data-e2eid="deferred-patient">{patient.name}</p>
          {mayChangePatient(KIV) && (
            <UiActionRow icon="ClockRotateLeftLight" onClick={() => dispatch(changePatient(KIV))}>
              {t("Change User")}
            </UiActionRow>
          )}
        </>
      ) : (
        <PatientChoice
          isNext
          onRecent={(id) => void dispatch(getPatient(KIV, id))}
          onRegister={() => dispatch(addPerson(KIV, "admin/profile/new"))}
        />
      )}
    </UiTitledSection>
  );
}
