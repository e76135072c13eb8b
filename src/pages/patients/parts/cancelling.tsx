import { useEffect, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { cancellationNotice, isTooLateToCancel } from "../../../records/cancelling.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { ConsoleCancelDialog } from "../../../staff/cancel-dialog.tsx";
import { currentAppointment } from "../../../staff/current-appointment.ts";
import { startsWith } from "../../../utilities/clock.ts";
import { cardName } from "../card.ts";
import { usePatientsApp } from "../context.ts";
import { cancelPatientAppointment, reloadAppointments } from "../operations.ts";
import { useConsole, useConsoleDispatch } from "../store.ts";

/** The dialog of a cancellation, and what opens it for an appointment of the list. */
export function useCancelling({ checksNotice = false } = {}) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const card = useConsole((state) => state.user.data);
  const rawData = useConsole((state) => state.reservations.rawData);
  const [selected, setSelected] = useState<ReservationFields>();

  // A move that was still on its way has arrived: the answer to this question would cancel another time.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new list tells of a change since the question
  useEffect(() => {
    const listed = selected && rawData.find((one) => String(one.resid) === String(selected.resid));
    if (listed && !startsWith(listed, selected)) setSelected(undefined);
  }, [rawData]);

  const isTooLate = (reservation: ReservationFields) => {
    if (!checksNotice || !isTooLateToCancel(KIV, reservation)) return false;
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Admin Cancel Too Late", [cancellationNotice(KIV)]) });
    return true;
  };
  const ask = async (resid: Id) => {
    const listed = rawData.find((one) => String(one.resid) === String(resid));
    // The list may be open since the morning, and the patient or a colleague have moved the appointment.
    const now = listed && (await currentAppointment(KIV, resid));
    if (!now) return;
    const isCancelled = isReservationCancelled(now);
    if (isCancelled) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Appointment Cancelled Already") });
    if (isCancelled || !startsWith(listed, now)) dispatch(reloadAppointments(KIV, app));
    if (!isCancelled && !isTooLate(now)) setSelected(now);
  };
  // A list of several people's appointments stands there without a card.
  const { name, birthday } = card.memberid
    ? { name: cardName(card), birthday: card.birthday }
    : { name: selected && getPatientCompleteName(selected).trim(), birthday: selected?.birthday };
  const close = () => setSelected(undefined);
  const dialog = (
    <ConsoleCancelDialog
      reservation={selected}
      patient={{ name: name ?? "", birthday }}
      onClose={close}
      onConfirm={(reservation, reason) => {
        close();
        dispatch(cancelPatientAppointment(KIV, app, reservation, reason));
      }}
    />
  );
  return { ask, dialog };
}
