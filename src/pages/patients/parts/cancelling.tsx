import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import { useKiv } from "../../../kit/index.ts";
import { visitInLedger } from "../../../records/about-visit.ts";
import { whyNotCancelled } from "../../../records/cancelling.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { currentAppointment } from "../../../shell/current-appointment.ts";
import { ConsoleCancelDialog } from "../../../staff/cancel-dialog.tsx";
import { isSameStart } from "../../../utilities/clock.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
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
    if (listed && !isSameStart(listed, selected)) setSelected(undefined);
  }, [rawData]);

  const refused = useRef<unknown>(undefined);
  useEffect(
    () => () => {
      // Whoever sees the next patient has told this one.
      const { currentView } = KIV.alertRegion;
      if (currentView && currentView === refused.current) KIV.execute("KIV:clearAlert");
    },
    [KIV],
  );

  const ask = async (resid: Id) => {
    const listed = rawData.find((one) => String(one.resid) === String(resid));
    // The list may be open since the morning, and the patient or a colleague have moved the appointment.
    const now = listed && (await currentAppointment(KIV, resid));
    if (!now) return;
    if (isReservationCancelled(now) || !isSameStart(listed, now)) dispatch(reloadAppointments(KIV, app));
    const refusal = whyNotCancelled(KIV, now, checksNotice);
    if (!refusal) {
      setSelected(now);
      return;
    }
    // It may still stand there when the next one is cancelled.
    const { matter, about } = visitInLedger(KIV, now);
    KIV.execute("KIV:alert", { ...refusal, matter, msg: `${escapeMarkup(about)}: ${refusal.msg}` });
    refused.current = KIV.alertRegion.currentView;
  };
  // A list of several people's appointments stands there without a card.
  const { name, birthday } = card.memberid
    ? { name: cardName(card), birthday: card.birthday }
    : { name: selected && getPatientCompleteName(selected).trim(), birthday: selected?.birthday };
  const close = () => setSelected(undefined);
  const dialog = (
    <ConsoleCancelDialog
      reservation={selected}
      known={rawData}
      patient={{ name: name ?? "", birthday }}
      onClose={close}
      onConfirm={(reservation, reason) => {
        close();
        void cancelPatientAppointment(KIV, app, reservation, reason);
      }}
    />
  );
  return { ask, dialog };
}
