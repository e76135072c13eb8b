/*
 * Shows the older console, where the address decides whose appointments are on the page. A choice
 * in the search puts a patient into the store. If the address names somebody else, the page only
 * opens the new address; otherwise it loads the card and, if a card was already there, the list
 * too. Saved options also go through the address, so both kinds of change meet in `openQuery`.
 * `SearchBar` hands the chosen options up to the page, and `Rows` connects the appointments with
 * their actions.
 */
import { useEffect, useState } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { openFromList } from "../../../shell/list-place.ts";
import { nobodyFoundText } from "../../../staff/nobody-found.ts";
import { moveAppointment } from "../bookings.ts";
import { usePatientsApp } from "../context.ts";
import { fetchPatientCard, reloadAppointments } from "../operations.ts";
import { type ListOptions, pastRes, storeListOptions } from "../options.ts";
import { PatientAppointmentsPanel } from "../parts/appointments-panel.tsx";
import { useCancelling } from "../parts/cancelling.tsx";
import { PatientCardPanel } from "../parts/card-panel.tsx";
import { PatientBar } from "../parts/patient-bar.tsx";
import { RegisterButton } from "../parts/register-button.tsx";
import { ReportLink } from "../parts/report-link.tsx";
import { ConsoleStart } from "../parts/start.tsx";
import { useConsole, useConsoleDispatch } from "../store.ts";
import { AppointmentRow } from "./appointment-row.tsx";
import { OptionsDialog } from "./options-dialog.tsx";
import { changedQuery } from "./query.ts";
import "../patients.css";

export function ClassicConsolePage({ query }: { query: string }) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const { userid, hideSearchSection } = useConsole((state) => state.global);
  const selected = useConsole((state) => state.searchPatient.selectedUser);
  const hasCard = useConsole((state) => state.user.status === ApiStatus.fulfilled);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the patient whom the address names
  useEffect(() => {
    if (userid) dispatch(getPatient(KIV, { id: userid, isToldOnPage: true }));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice changes the patient
  useEffect(() => {
    // Nobody is chosen yet, as on the first render before the search has an answer.
    if (!selected) return;
    const { memberid } = selected;
    // Compares as text, because one id may be a number and the other a string: 12 and "12" are the
    // same patient. Without a patient in the address, "12" differs from "null", so the choice
    // opens a new address.
    if (String(memberid) !== String(userid)) {
      // `openQuery` is declared further down, but effects run after the render, when it already
      // has its value.
      openQuery({ userid: memberid });
      return;
    }
    // `hasCard` in the check below still has its value from this render, so the card shown by this
    // dispatch does not count. The first card therefore causes no second request for the list that
    // the view has already asked for.
    dispatch(fetchPatientCard(KIV, selected.raw));
    // Chosen once more, the patient is asked for as they are now.
    if (hasCard) dispatch(reloadAppointments(KIV, app));
  }, [selected]);

  const options = useConsole((state) => state.global);
  // Keeps the other parameters of the current query, and writes `pastRes` last, so it wins over a
  // `pastRes` in `changes`. Without `chosen`, it is worked out from the options in the store.
  const openQuery = (changes: Record<string, unknown>, chosen: ListOptions = options) =>
    KIV.trigger("patients:old_show", changedQuery(query, { ...changes, pastRes: pastRes(chosen) }));
  const saveOptions = (chosen: ListOptions) => {
    // Stores the options and empties the list before the address opens, because the view checks
    // for a known list before it decides to load one. `chosen` is passed on explicitly, since
    // `options` still holds the values of this render.
    storeListOptions(KIV, chosen);
    app.reservations.reset();
    openQuery({}, chosen);
  };
  // Without a patient in the address, a logged-in viewer sees the list even though there is no
  // card. If the address names a patient, the start screen stays until the card is there.
  const isListShown = hasCard || (!userid && KIV.isViewerLoggedIn());
  return (
    <div className="qv-patients qv-patients--classic" data-e2eid="patient-console">
      <div className="qv-patients__heading">
        <h1 className="qv-page-title">{t(app.title)}</h1>
        <ReportLink />
      </div>
      {!hideSearchSection && <SearchBar onSave={saveOptions} />}
      {hasCard && <PatientBar />}
      {hasCard && <PatientCardPanel groups={["contacts", "person"]} />}
      {isListShown && <Rows />}
      {!isListShown && <ConsoleStart patient={userid} />}
    </div>
  );
}

function SearchBar({ onSave }: { onSave: (options: ListOptions) => void }) {
  const KIV = useKiv();
  const { hideToggles, optFutureRes, optCancelledRes, userid } = useConsole((state) => state.global);
  // The dialog is mounted only while this is true, so its draft begins anew with the store's
  // options each time it opens.
  const [isOpen, setOpen] = useState(false);
  return (
    <div className="qv-patients__search">
      <PatientSearchField
        autoFocus={!userid}
        optFutureRes={optFutureRes}
        placeholder={t("Kiv Operator Search Patient")}
        noResultPlaceholder={nobodyFoundText(KIV, optFutureRes, true)}
      />
      {!hideToggles && (
        <UiButton type="light" icon="GearSolid" onClick={() => setOpen(true)}>
          {t("Kiv Patients Search Options Button")}
        </UiButton>
      )}
      <RegisterButton />
      {isOpen && (
        <OptionsDialog
          options={{ optFutureRes, optCancelledRes }}
          onClose={() => setOpen(false)}
          onSave={(options) => {
            // Closes the dialog first, because saving goes on to open another address.
            setOpen(false);
            onSave(options);
          }}
        />
      )}
    </div>
  );
}

function Rows() {
  const KIV = useKiv();
  // Without a patient in the address, the rows have to name their patients, and moving an
  // appointment takes the patient from the reservation instead. If that gives none either, the id
  // is an empty string.
  const userid = useConsole((state) => state.global.userid);
  // One cancelling state serves the whole list: the rows call `ask`, and the dialog is rendered
  // once, beside the panel.
  const cancelling = useCancelling();
  return (
    <div>
      <PatientAppointmentsPanel>
        {(item, reservation) => (
          <AppointmentRow
            item={item}
            reservation={reservation}
            namesPatient={!userid}
            onOpen={(resid) => openFromList(KIV, () => KIV.trigger("patients:old_print", resid))}
            onMove={() => moveAppointment(KIV, userid ?? patientOf(KIV, reservation) ?? "", reservation)}
            onCancel={cancelling.ask}
          />
        )}
      </PatientAppointmentsPanel>
      {cancelling.dialog}
    </div>
  );
}
