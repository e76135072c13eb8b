/*
 * Shows the console for one patient at a time, with the card and the appointments side by side.
 * The store holds the patient, the options and the list. A choice in the search changes
 * `selectedUser`, whereupon `useChosenPatient` dispatches the card and the change of patient, and
 * the components render again from the store. `SearchRow` changes the options, and `Appointments`
 * turns what each appointment allows into buttons on its card.
 */
import { useEffect } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiReservationCard, UiSettingsDropdown, UiToggle, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { openFromList } from "../../../shell/list-place.ts";
import { nobodyFoundText } from "../../../staff/nobody-found.ts";
import { bookAgainForPatient, moveAppointment } from "../bookings.ts";
import { usePatientsApp } from "../context.ts";
import { changeCancelledToo, changeOnlyFuture, changePatient, fetchPatientCard } from "../operations.ts";
import { PatientAppointmentsPanel } from "../parts/appointments-panel.tsx";
import { useCancelling } from "../parts/cancelling.tsx";
import { PatientCardPanel } from "../parts/card-panel.tsx";
import { PatientBar } from "../parts/patient-bar.tsx";
import { RegisterButton } from "../parts/register-button.tsx";
import { ReportLink } from "../parts/report-link.tsx";
import { ConsoleStart } from "../parts/start.tsx";
import { useConsole, useConsoleDispatch, useNextAwaited } from "../store.ts";
import "../patients.css";

/** The page follows the patient who is chosen, and the address follows the page. */
function useChosenPatient() {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const selected = useConsole((state) => state.searchPatient.selectedUser);
  const userid = useConsole((state) => state.global.userid);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the patient whom the page opens with
  useEffect(() => {
    // Without an id there is nothing to ask for, and the page begins with the start screen.
    if (userid) dispatch(getPatient(KIV, { id: userid, isToldOnPage: true }));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice changes the patient
  useEffect(() => {
    // Both effects run after the first render, when usually nobody is chosen yet.
    if (!selected) return;
    // Prefers the id in the raw record. `??` falls back only on null or undefined, so an id of 0
    // would be kept.
    const memberid = selected.raw.memberid ?? selected.memberid;
    // The chosen record already has the data for the card, so it is passed on whole, while the
    // change of patient below needs only the id.
    dispatch(fetchPatientCard(KIV, selected.raw));
    dispatch(changePatient(KIV, app, memberid));
  }, [selected]);
  // This is the id from the store, not from the choice, so it is also known while the patient's
  // card is still missing.
  return userid;
}

export function PatientConsolePage() {
  const app = usePatientsApp();
  const patient = useChosenPatient();
  // `userid` is also the key of the patient's section. When it changes from 7 to 9, React builds
  // the section anew, so local state such as a half-finished dialog does not pass to the next
  // patient.
  const { userid, hideSearchSection } = useConsole((state) => state.global);
  // Decides between the patient's section and the start screen, so the appointments are never
  // shown without a card.
  const hasCard = useConsole((state) => state.user.status === ApiStatus.fulfilled);
  return (
    <div className="qv-patients" data-e2eid="patient-console">
      <div className="qv-patients__heading">
        <h1 className="qv-page-title">{t(app.title)}</h1>
        <ReportLink />
      </div>
      {!hideSearchSection && <SearchRow />}
      {hasCard ? (
        <div key={userid} className="qv-patients__patient">
          <PatientBar />
          <div className="qv-patients__columns">
            <PatientCardPanel />
            <Appointments />
          </div>
        </div>
      ) : (
        <ConsoleStart patient={patient} />
      )}
    </div>
  );
}

function SearchRow() {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  // The toggles have no state of their own: each click sends the opposite of the value in the
  // store, and the switch moves once the store has changed. `userid` serves only to put the focus
  // into the search field while no patient is open.
  const { hideToggles, optFutureRes, optCancelledRes, userid } = useConsole((state) => state.global);
  return (
    <div className="qv-patients__search">
      {!hideToggles && (
        <UiSettingsDropdown>
          <div className="qv-patients__options">
            <UiToggle
              label={t("Kiv Suggest Only Future Appointments Title")}
              subLabel={t("Kiv Suggest Only Future Appointments Subtitle")}
              enabled={optFutureRes}
              onClick={() => void dispatch(changeOnlyFuture(KIV, app, !optFutureRes))}
            />
            <UiToggle
              label={t("Show Cancelled Appointment")}
              enabled={optCancelledRes}
              onClick={() => dispatch(changeCancelledToo(KIV, !optCancelledRes))}
            />
          </div>
        </UiSettingsDropdown>
      )}
      <PatientSearchField
        autoFocus={!userid}
        optFutureRes={optFutureRes}
        noResultPlaceholder={nobodyFoundText(KIV, optFutureRes, true)}
      />
      <RegisterButton />
    </div>
  );
}

function Appointments() {
  const KIV = useKiv();
  const card = useConsole((state) => state.user.data);
  // The actions below get an empty string instead of null if the store has no patient.
  const userid = useConsole((state) => state.global.userid) ?? "";
  // Disables the cards while the next patient is awaited, so that nobody acts on the previous
  // patient's appointments by mistake.
  const isNextAwaited = useNextAwaited();
  // Shared by the whole list: a card passes its `resid` to `ask`, and the one dialog is rendered
  // below the panel.
  const cancelling = useCancelling({ checksNotice: true });
  return (
    <div>
      <PatientAppointmentsPanel>
        {({ resid, isReschedulable, isCancellable, isBookable, ...data }, reservation) => {
          // Returns a handler, so nothing runs until the click. Moving and booking again take the
          // same arguments and differ only in `run`. The promise is not awaited.
          const act = (run: typeof moveAppointment | typeof bookAgainForPatient) => () =>
            void run(KIV, userid, reservation, card);
          // The three flags and `resid` were taken out of `data`, so the card gets handlers in
          // their place. An appointment that can be cancelled but not moved gets `onCancel`, while
          // `onReschedule` is undefined.
          return (
            <UiReservationCard
              data={{
                ...data,
                disabled: isNextAwaited,
                // The print page is opened inside `openFromList`, which gets the step as a
                // function and not its result.
                onClick: () => openFromList(KIV, () => KIV.trigger("patients:print", resid)),
                onReschedule: isReschedulable ? act(moveAppointment) : undefined,
                onCancel: isCancellable ? () => cancelling.ask(resid) : undefined,
                onBookAgain: isBookable ? act(bookAgainForPatient) : undefined,
              }}
            />
          );
        }}
      </PatientAppointmentsPanel>
      {cancelling.dialog}
    </div>
  );
}
