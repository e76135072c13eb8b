/*
 * Shows one patient's card and appointments, and lets staff search for the next patient. The
 * search result arrives in the store as `selectedUser`; `useLoadSelectedPatient` then shows the
 * card from that record and calls `switchPatient`, which sets the id, the URL and the list.
 * Changes of the options also go through thunks, so the components keep no copies of the patient,
 * the options or the list. Each appointment's permissions decide which actions its card offers.
 */
import { useEffect } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiReservationCard, UiSettingsDropdown, UiToggle, useKiv } from "../../../kit/index.ts";
import { openFromList } from "../../../shell/list-position.ts";
import { getNoPatientFoundText } from "../../../staff/no-patient-found.ts";
import { t } from "../../../translations/translator.ts";
import { bookAgainForPatient, startReschedulingForPatient } from "../book-for-patient.ts";
import {
  changeFutureOnlyOption,
  changeShowCancelledOption,
  fetchPatientCard,
  switchPatient,
} from "../console-thunks.ts";
import { AllAppointmentsReportLink } from "../parts/all-appointments-report-link.tsx";
import { PatientAppointmentsPanel } from "../parts/appointments-panel.tsx";
import { ConsoleStart } from "../parts/console-start.tsx";
import { PatientBar } from "../parts/patient-bar.tsx";
import { PatientCardPanel } from "../parts/patient-card-panel.tsx";
import { RegisterPatientButton } from "../parts/register-patient-button.tsx";
import { useCancellationDialog } from "../parts/use-cancellation-dialog.tsx";
import { usePatientsApp } from "../patients-context.ts";
import { useConsoleDispatch, useConsoleState, useIsSearchingNextPatient } from "../store.ts";
import "../patients.css";

/**
 * Loads the patient from the URL, and later each patient who is selected in the search. Puts the patient's id into the
 * URL and returns it.
 */
function useLoadSelectedPatient() {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const selectedPatient = useConsoleState((state) => state.searchPatient.selectedUser);
  const userid = useConsoleState((state) => state.global.userid);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only once, for the patient in the URL
  useEffect(() => {
    // An id from the store is the only condition. Without one, the console waits for a selection
    // in the search.
    if (userid) dispatch(getPatient(KIV, { id: userid, isErrorShownOnPage: true }));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when staff select a patient
  useEffect(() => {
    // The effect also runs after the first render, when there may be no selection yet.
    if (!selectedPatient) return;
    // The id in the raw record comes first; the outer one is used only if that is null or
    // undefined.
    const memberid = selectedPatient.raw.memberid ?? selectedPatient.memberid;
    // Despite its name, this thunk sends no request for the card: it builds the card from the
    // record and shows it at once. It also deletes the drafts of the registered patient.
    dispatch(fetchPatientCard(KIV, selectedPatient.raw));
    // If the id is the one already open, say 7 and "7", the URL entry is replaced and the list is
    // fetched again. Going from 7 to 9 also marks the page as left, so results for the previous
    // patient do not appear under the new one.
    dispatch(switchPatient(KIV, app, memberid));
  }, [selectedPatient]);
  return userid;
}

export function PatientConsolePage() {
  const app = usePatientsApp();
  const patientId = useLoadSelectedPatient();
  // The patient's section uses `userid` as its key. A new id makes React mount the bar, card and
  // appointments again, so their local state ends with the previous patient.
  const { userid, hideSearchSection } = useConsoleState((state) => state.global);
  // Until the card is there, the start screen gets the id, so it can tell a patient who is still
  // missing from no patient at all.
  const isPatientLoaded = useConsoleState((state) => state.user.status === ApiStatus.fulfilled);
  return (
    <div className="qv-patients" data-e2eid="patient-console">
      <div className="qv-patients__heading">
        <h1 className="qv-page-title">{t(app.title)}</h1>
        <AllAppointmentsReportLink />
      </div>
      {!hideSearchSection && <PatientSearchRow />}
      {isPatientLoaded ? (
        <div key={userid} className="qv-patients__patient">
          <PatientBar />
          <div className="qv-patients__columns">
            <PatientCardPanel />
            <PatientAppointments />
          </div>
        </div>
      ) : (
        <ConsoleStart patientId={patientId} />
      )}
    </div>
  );
}

function PatientSearchRow() {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  // Each toggle sends the opposite of the stored value. The future option fetches the list again
  // with another `pastRes`, whereas the cancelled option only filters what was already fetched: of
  // five appointments with two inactive, three remain when it is off. That is why only the first
  // handler has a promise to discard with `void`.
  const { hideToggles, optFutureRes, optCancelledRes, userid } = useConsoleState((state) => state.global);
  return (
    <div className="qv-patients__search">
      {!hideToggles && (
        <UiSettingsDropdown>
          <div className="qv-patients__options">
            <UiToggle
              label={t("Kiv Suggest Only Future Appointments Title")}
              subLabel={t("Kiv Suggest Only Future Appointments Subtitle")}
              enabled={optFutureRes}
              onClick={() => void dispatch(changeFutureOnlyOption(KIV, app, !optFutureRes))}
            />
            <UiToggle
              label={t("Show Cancelled Appointment")}
              enabled={optCancelledRes}
              onClick={() => dispatch(changeShowCancelledOption(KIV, !optCancelledRes))}
            />
          </div>
        </UiSettingsDropdown>
      )}
      <PatientSearchField
        autoFocus={!userid}
        optFutureRes={optFutureRes}
        noResultPlaceholder={getNoPatientFoundText(KIV, optFutureRes, true)}
      />
      <RegisterPatientButton />
    </div>
  );
}

function PatientAppointments() {
  const KIV = useKiv();
  const card = useConsoleState((state) => state.user.data);
  // The handlers below expect an id, so a missing patient becomes an empty string.
  const userid = useConsoleState((state) => state.global.userid) ?? "";
  // While staff search for the next patient, the cards still belong to the previous one. They are
  // disabled so that a click does not change the wrong patient's appointment.
  const isSearchingNextPatient = useIsSearchingNextPatient();
  // Called once for the list and not per card, so a single dialog serves whichever `resid` is
  // passed to `confirmCancellation`.
  const cancellation = useCancellationDialog({ checksNotice: true });
  return (
    <div>
      <PatientAppointmentsPanel>
        {({ resid, isReschedulable, isCancellable, isBookable, ...data }, reservation) => {
          // Takes the action first and returns the click handler, because both actions need the
          // same patient, reservation and card. They start only on the click, and their promise is
          // not awaited.
          const createClickHandler =
            (startAction: typeof startReschedulingForPatient | typeof bookAgainForPatient) => () =>
              void startAction(KIV, userid, reservation, card);
          // The permissions are separated from `data` above and become handlers here. A missing
          // permission gives undefined, so that action has nothing to call.
          return (
            <UiReservationCard
              data={{
                ...data,
                disabled: isSearchingNextPatient,
                // The trigger is wrapped in a function, so `openFromList` decides when the print
                // page opens.
                onClick: () => openFromList(KIV, () => KIV.trigger("patients:print", resid)),
                onReschedule: isReschedulable ? createClickHandler(startReschedulingForPatient) : undefined,
                onCancel: isCancellable ? () => cancellation.confirmCancellation(resid) : undefined,
                onBookAgain: isBookable ? createClickHandler(bookAgainForPatient) : undefined,
              }}
            />
          );
        }}
      </PatientAppointmentsPanel>
      {cancellation.dialog}
    </div>
  );
}
