import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../core/platform-data.ts";
import { useKiv } from "../../../kit/index.ts";
import { getAppointmentChangeTrackerFields } from "../../../records/appointment-name.ts";
import { getCancellationRefusalAlert } from "../../../records/cancellation-rules.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { refetchAppointment } from "../../../shell/refetch-appointment.ts";
import { ConsoleCancelDialog } from "../../../staff/cancel-dialog.tsx";
import { isSameStartTime } from "../../../utilities/clock.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { cancelPatientAppointment, reloadAppointments } from "../console-thunks.ts";
import { formatPatientName } from "../patient-card.ts";
import { usePatientsApp } from "../patients-context.ts";
import { useConsoleDispatch, useConsoleState } from "../store.ts";

/**
 * Returns `confirmCancellation`, which opens the cancellation dialog for a listed appointment, and the dialog itself.
 */
export function useCancellationDialog({ checksNotice = false } = {}) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const card = useConsoleState((state) => state.user.data);
  const rawData = useConsoleState((state) => state.reservations.rawData);
  const [selected, setSelected] = useState<ReservationFields>();

  // Closes the dialog if the appointment has been rescheduled meanwhile. Otherwise staff would cancel another slot than
  // the dialog shows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when the list has been refreshed
  useEffect(() => {
    const listedReservation = selected && rawData.find((item) => String(item.resid) === String(selected.resid));
    if (listedReservation && !isSameStartTime(listedReservation, selected)) setSelected(undefined);
  }, [rawData]);

  const refusalAlert = useRef<unknown>(undefined);
  useEffect(
    () => () => {
      // Removes the alert about a refused cancellation when staff open the next patient or leave the page.
      const { currentView } = KIV.alertRegion;
      if (currentView && currentView === refusalAlert.current) KIV.execute("KIV:clearAlert");
    },
    [KIV],
  );

  const confirmCancellation = async (resid: Id) => {
    const listedReservation = rawData.find((item) => String(item.resid) === String(resid));
    // Fetches the appointment first, because the list may be hours old, and the patient or a colleague may have
    // rescheduled the appointment.
    const latestReservation = listedReservation && (await refetchAppointment(KIV, resid));
    if (!latestReservation) return;
    if (isReservationCancelled(latestReservation) || !isSameStartTime(listedReservation, latestReservation))
      dispatch(reloadAppointments(KIV, app));
    const refusal = getCancellationRefusalAlert(KIV, latestReservation, checksNotice);
    if (!refusal) {
      setSelected(latestReservation);
      return;
    }
    // The alert names the appointment, because it may still be shown when staff cancel the next one.
    const { subject, subjectName } = getAppointmentChangeTrackerFields(KIV, latestReservation);
    KIV.execute("KIV:alert", { ...refusal, subject, msg: `${escapeHtml(subjectName)}: ${refusal.msg}` });
    refusalAlert.current = KIV.alertRegion.currentView;
  };
  // Takes the name from the appointment if no patient is selected, because the list then has appointments of several
  // people.
  const { name, birthday } = card.memberid
    ? { name: formatPatientName(card), birthday: card.birthday }
    : { name: selected && getPatientCompleteName(selected).trim(), birthday: selected?.birthday };
  const close = () => setSelected(undefined);
  const dialog = (
    <ConsoleCancelDialog
      reservation={selected}
      knownAppointments={rawData}
      patient={{ name: name ?? "", birthday }}
      onClose={close}
      onConfirm={(reservation, reason) => {
        close();
        void cancelPatientAppointment(KIV, app, reservation, reason);
      }}
    />
  );
  return { confirmCancellation, dialog };
}
