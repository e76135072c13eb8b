/*
 * Draws the classic patient console and ties it to the query in its route. Choosing another
 * patient or saving list options does not alter the page in place: the reservations are reset and
 * the route is triggered again with a merged query. A selected patient who matches the id in the
 * state, with no card loaded yet, has the card fetched instead. Once that user data is fulfilled,
 * the patient bar, the card and the list appear.
 */
import { useEffect, useState } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { openFromList } from "../../../shell/list-position.ts";
import { getNoPatientFoundText } from "../../../staff/no-patient-found.ts";
import { t } from "../../../translations/translator.ts";
import { type AppointmentListOptions, pastRes, saveAppointmentListOptions } from "../appointment-list-options.ts";
import { startReschedulingForPatient } from "../book-for-patient.ts";
import { fetchPatientCard } from "../console-thunks.ts";
import { AllAppointmentsReportLink } from "../parts/all-appointments-report-link.tsx";
import { PatientAppointmentsPanel } from "../parts/appointments-panel.tsx";
import { ConsoleStart } from "../parts/console-start.tsx";
import { PatientBar } from "../parts/patient-bar.tsx";
import { PatientCardPanel } from "../parts/patient-card-panel.tsx";
import { RegisterPatientButton } from "../parts/register-patient-button.tsx";
import { useCancellationDialog } from "../parts/use-cancellation-dialog.tsx";
import { usePatientsApp } from "../patients-context.ts";
import { useConsoleDispatch, useConsoleState } from "../store.ts";
import { AppointmentRow } from "./appointment-row.tsx";
import { mergeQuery } from "./merge-query.ts";
import { AppointmentListOptionsDialog } from "./options-dialog.tsx";
import "../patients.css";

export function ClassicConsolePage({ query }: { query: string }) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const { userid, hideSearchSection } = useConsoleState((state) => state.global);
  const selectedPatient = useConsoleState((state) => state.searchPatient.selectedUser);
  const isPatientLoaded = useConsoleState((state) => state.user.status === ApiStatus.fulfilled);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only once, for the patient in the URL
  useEffect(() => {
    // Without a patient id there is nothing to fetch, and the page opens with the search alone or
    // with a list across patients.
    if (userid) dispatch(getPatient(KIV, { id: userid, isErrorShownOnPage: true }));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when staff select a patient
  useEffect(() => {
    // The effect also runs on the first render, when there may be no selection yet.
    if (!selectedPatient) return;
    const { memberid } = selectedPatient;
    // Compared as text, since one id may be a number and the other a string. With `userid` "42"
    // and nothing loaded, selecting 42 goes on to fetch the card, while selecting 57 reopens the
    // page.
    if (isPatientLoaded || String(memberid) !== String(userid)) {
      // Fetches everything again, even if staff select the same patient again, because the data may have changed.
      app.reservations.reset();
      // `reopenWithQuery` is declared further down, which works because an effect runs only after
      // the whole component function has finished.
      reopenWithQuery({ userid: memberid });
      return;
    }
    // Reached only for the patient the page was opened for, while no card is loaded. Without the
    // return above, a page about to be reopened would fetch a card as well.
    dispatch(fetchPatientCard(KIV, selectedPatient.raw));
  }, [selectedPatient]);

  const options = useConsoleState((state) => state.global);
  // `pastRes` is written after the other changes, so it always follows the list options and cannot
  // be overridden by a caller: `optFutureRes` true gives 0, false gives 1.
  const reopenWithQuery = (queryChanges: Record<string, unknown>, listOptions: AppointmentListOptions = options) =>
    KIV.trigger("patients:old_show", mergeQuery(query, { ...queryChanges, pastRes: pastRes(listOptions) }));
  const applyListOptions = (listOptions: AppointmentListOptions) => {
    // Only `optFutureRes` goes into the query, as `pastRes`; `optCancelledRes` is kept by this
    // save alone.
    saveAppointmentListOptions(KIV, listOptions);
    app.reservations.reset();
    // The new options are passed explicitly, because `options` still holds the values of the
    // current render.
    reopenWithQuery({}, listOptions);
  };
  // Two ways to a list: a loaded patient, or no patient id and a logged-in viewer. With an id
  // whose patient is not loaded, `ConsoleStart` stands in its place.
  const isListShown = isPatientLoaded || (!userid && KIV.isViewerLoggedIn());
  return (
    <div className="qv-patients qv-patients--classic" data-e2eid="patient-console">
      <div className="qv-patients__heading">
        <h1 className="qv-page-title">{t(app.title)}</h1>
        <AllAppointmentsReportLink />
      </div>
      {!hideSearchSection && <PatientSearchBar onSave={applyListOptions} />}
      {isPatientLoaded && <PatientBar />}
      {isPatientLoaded && <PatientCardPanel groups={["contacts", "person"]} />}
      {isListShown && <AppointmentList />}
      {!isListShown && <ConsoleStart patientId={userid} />}
    </div>
  );
}

/**
 * The search field takes the focus only when no patient is chosen. Saving is left to the parent,
 * which also has to reopen the page.
 */
function PatientSearchBar({ onSave }: { onSave: (options: AppointmentListOptions) => void }) {
  const KIV = useKiv();
  const { hideToggles, optFutureRes, optCancelledRes, userid } = useConsoleState((state) => state.global);
  // The dialog is mounted only while this is true, so each opening starts afresh from the current
  // options.
  const [isDialogOpen, setDialogOpen] = useState(false);
  return (
    <div className="qv-patients__search">
      <PatientSearchField
        autoFocus={!userid}
        needsOnlyId
        optFutureRes={optFutureRes}
        placeholder={t("Kiv Operator Search Patient")}
        noResultPlaceholder={getNoPatientFoundText(KIV, optFutureRes, true)}
      />
      {!hideToggles && (
        <UiButton type="light" icon="GearSolid" onClick={() => setDialogOpen(true)}>
          {t("Kiv Patients Search Options Button")}
        </UiButton>
      )}
      <RegisterPatientButton />
      {isDialogOpen && (
        <AppointmentListOptionsDialog
          options={{ optFutureRes, optCancelledRes }}
          onClose={() => setDialogOpen(false)}
          onSave={(options) => {
            // Closed before the options are handed on, because saving them reopens the page.
            setDialogOpen(false);
            onSave(options);
          }}
        />
      )}
    </div>
  );
}

/**
 * Without a `userid` the list can mix patients. Each row then shows a name, and a move takes the
 * patient's id from the reservation itself. No card is passed along, so a move from here carries
 * no insurance plan criterion.
 */
function AppointmentList() {
  const KIV = useKiv();
  const userid = useConsoleState((state) => state.global.userid);
  // One dialog serves all rows: each row only asks for it with its `resid`, and it is drawn once,
  // beside the panel.
  const cancellation = useCancellationDialog();
  return (
    <div>
      <PatientAppointmentsPanel>
        {(item, reservation) => (
          <AppointmentRow
            item={item}
            reservation={reservation}
            showsPatientName={!userid}
            onOpen={(resid) => openFromList(KIV, () => KIV.trigger("patients:old_print", resid))}
            onReschedule={() =>
              startReschedulingForPatient(KIV, userid ?? getPatientId(KIV, reservation) ?? "", reservation)
            }
            onCancel={cancellation.confirmCancellation}
          />
        )}
      </PatientAppointmentsPanel>
      {cancellation.dialog}
    </div>
  );
}
