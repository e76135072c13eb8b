import { useEffect, useState } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { openFromList } from "../../../shell/list-position.ts";
import { getNoPatientFoundText } from "../../../staff/no-patient-found.ts";
import { t } from "../../../translations/translator.ts";
import { rescheduleForPatient } from "../book-for-patient.ts";
import { fetchPatientCard, reloadAppointments } from "../console-thunks.ts";
import { type ListOptions, pastRes, saveListOptions } from "../list-options.ts";
import { PatientAppointmentsPanel } from "../parts/appointments-panel.tsx";
import { ConsoleStart } from "../parts/console-start.tsx";
import { PatientBar } from "../parts/patient-bar.tsx";
import { PatientCardPanel } from "../parts/patient-card-panel.tsx";
import { RegisterButton } from "../parts/register-button.tsx";
import { ReportLink } from "../parts/report-link.tsx";
import { useCancellation } from "../parts/use-cancellation.tsx";
import { usePatientsApp } from "../patients-context.ts";
import { useConsole, useConsoleDispatch } from "../store.ts";
import { AppointmentRow } from "./appointment-row.tsx";
import { mergeQuery } from "./merge-query.ts";
import { ListOptionsDialog } from "./options-dialog.tsx";
import "../patients.css";

export function ClassicConsolePage({ query }: { query: string }) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const { userid, hideSearchSection } = useConsole((state) => state.global);
  const selectedPatient = useConsole((state) => state.searchPatient.selectedUser);
  const isPatientLoaded = useConsole((state) => state.user.status === ApiStatus.fulfilled);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the patient whom the address names
  useEffect(() => {
    if (userid) dispatch(getPatient(KIV, { id: userid, isErrorShownOnPage: true }));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice changes the patient
  useEffect(() => {
    if (!selectedPatient) return;
    const { memberid } = selectedPatient;
    if (String(memberid) !== String(userid)) {
      reopenWithQuery({ userid: memberid });
      return;
    }
    dispatch(fetchPatientCard(KIV, selectedPatient.raw));
    // If staff select the same patient again, the appointments are fetched again, because they may have changed.
    if (isPatientLoaded) dispatch(reloadAppointments(KIV, app));
  }, [selectedPatient]);

  const options = useConsole((state) => state.global);
  const reopenWithQuery = (queryChanges: Record<string, unknown>, listOptions: ListOptions = options) =>
    KIV.trigger("patients:old_show", mergeQuery(query, { ...queryChanges, pastRes: pastRes(listOptions) }));
  const applyListOptions = (listOptions: ListOptions) => {
    saveListOptions(KIV, listOptions);
    app.reservations.reset();
    reopenWithQuery({}, listOptions);
  };
  const isListShown = isPatientLoaded || (!userid && KIV.isViewerLoggedIn());
  return (
    <div className="qv-patients qv-patients--classic" data-e2eid="patient-console">
      <div className="qv-patients__heading">
        <h1 className="qv-page-title">{t(app.title)}</h1>
        <ReportLink />
      </div>
      {!hideSearchSection && <PatientSearchBar onSave={applyListOptions} />}
      {isPatientLoaded && <PatientBar />}
      {isPatientLoaded && <PatientCardPanel groups={["contacts", "person"]} />}
      {isListShown && <AppointmentList />}
      {!isListShown && <ConsoleStart patientId={userid} />}
    </div>
  );
}

function PatientSearchBar({ onSave }: { onSave: (options: ListOptions) => void }) {
  const KIV = useKiv();
  const { hideToggles, optFutureRes, optCancelledRes, userid } = useConsole((state) => state.global);
  const [isDialogOpen, setDialogOpen] = useState(false);
  return (
    <div className="qv-patients__search">
      <PatientSearchField
        autoFocus={!userid}
        optFutureRes={optFutureRes}
        placeholder={t("Kiv Operator Search Patient")}
        noResultPlaceholder={getNoPatientFoundText(KIV, optFutureRes, true)}
      />
      {!hideToggles && (
        <UiButton type="light" icon="GearSolid" onClick={() => setDialogOpen(true)}>
          {t("Kiv Patients Search Options Button")}
        </UiButton>
      )}
      <RegisterButton />
      {isDialogOpen && (
        <ListOptionsDialog
          options={{ optFutureRes, optCancelledRes }}
          onClose={() => setDialogOpen(false)}
          onSave={(options) => {
            setDialogOpen(false);
            onSave(options);
          }}
        />
      )}
    </div>
  );
}

function AppointmentList() {
  const KIV = useKiv();
  const userid = useConsole((state) => state.global.userid);
  const cancellation = useCancellation();
  return (
    <div>
      <PatientAppointmentsPanel>
        {(item, reservation) => (
          <AppointmentRow
            item={item}
            reservation={reservation}
            showsPatientName={!userid}
            onOpen={(resid) => openFromList(KIV, () => KIV.trigger("patients:old_print", resid))}
            onReschedule={() => rescheduleForPatient(KIV, userid ?? getPatientId(KIV, reservation) ?? "", reservation)}
            onCancel={cancellation.confirmCancellation}
          />
        )}
      </PatientAppointmentsPanel>
      {cancellation.dialog}
    </div>
  );
}
