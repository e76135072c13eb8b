/*
 * Handles the video side of an appointment's summary: a note about whether the patient has joined,
 * and a dialog in which the doctor records how the call ended. The note and the check for a due
 * outcome both read the reservation's meeting status and share one test of the start time against
 * the clock. Nothing here sets a timer, so a result changes only when the caller evaluates it
 * again. The dialog writes the chosen outcome through the operations from the context.
 */
import { useState } from "react";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, UiDialog, type UiOption, UiOptionList, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStartDate,
  isRemoteMeetingReservation,
  isReservationActive,
  isReservationCancelled,
  isReservationCompleted,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { useOperations, useReservation } from "./context.ts";
import { patientInWindow } from "./patient.ts";

const HOUR = 3_600_000;

/**
 * There is no lower bound, so an appointment stays near however long ago it began. With a start at
 * 10:00 the result is false at 08:59 and true from 09:00 on.
 */
const isNear = (KIV: Kiv, reservation: ReservationFields): boolean =>
  getReservationStartDate(KIV, reservation).getTime() <= Date.now() + HOUR;

/** From an hour before the start until the meeting ends it matters whether the patient is there. */
export const isInVideoWindow = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isRemoteMeetingReservation(reservation) &&
  !isReservationCancelled(reservation) &&
  wholeNumber(reservation.meeting_status) !== constants.MEETING_STATUS_ENDED &&
  !empty(KIV.config.getInstanceConfig("defaultMeetingGateway")) &&
  isNear(KIV, reservation);

export function VideoNote() {
  // Both hooks run before the early return below, because React needs the same hook calls on every
  // render.
  const KIV = useKiv();
  const reservation = useReservation();
  const status = wholeNumber(reservation.meeting_status);
  if (!isInVideoWindow(KIV, reservation) || status === constants.MEETING_STATUS_STARTED) return null;
  // Cancelled, ended and started meetings have already returned, so whatever is not waiting here
  // counts as an absent patient.
  return status === constants.MEETING_STATUS_WAITING_FOR_RESOURCE ? (
    <p className="qv-agenda-visit__video-note" role="status">
      {t("Kiv Video Consultation Patient Waiting")}
    </p>
  ) : (
    <p className="qv-agenda-visit__video-note qv-agenda-visit__video-note--danger" role="status">
      {t("Kiv Video Consultation Patient Not Present")}
    </p>
  );
}

/** Where the meeting itself does not tell how it ended, the doctor does. */
export const asksForVideoOutcome = (KIV: Kiv): boolean =>
  !KIV.config.isSettingOn("enableAutoStatusChangeInVideoconsultations");

/**
 * From the start of the meeting until the clinic knows the outcome, also after the page was opened anew. A visit that was
 * moved to another day may still be called begun.
 */
export function isVideoOutcomeDue(KIV: Kiv, reservation: ReservationFields, hasStarted: boolean): boolean {
  const status = wholeNumber(reservation.meeting_status);
  const { MEETING_STATUS_STARTED, MEETING_STATUS_ENDED } = constants;
  const isBegun = status === MEETING_STATUS_STARTED || status === MEETING_STATUS_ENDED;
  // A true hasStarted skips the time test. Without it, a visit with the status "started" that was
  // moved to tomorrow makes isNear false, and no outcome is due until an hour before the new
  // start.
  return (
    asksForVideoOutcome(KIV) &&
    (hasStarted || (isBegun && isNear(KIV, reservation))) &&
    isReservationActive(reservation) &&
    !isReservationCompleted(reservation)
  );
}

interface VideoStatusDialogProps {
  open: boolean;
  onClose: () => void;
}

export function VideoStatusDialog({ open, onClose }: VideoStatusDialogProps) {
  const { updateReservations } = useOperations();
  const reservation = useReservation();
  // Stays undefined until an option is picked, which keeps the confirm button disabled. Closing
  // does not reset it, so a choice survives while the component stays mounted.
  const [outcome, setOutcome] = useState<UiOption>();
  const options = [
    { value: 0, label: t("Kiv Video Consultation Status Completed") },
    { value: 1, label: t("Kiv Video Consultation Status NoShow") },
  ];
  const confirm = () => {
    onClose();
    // Value 1 stores RES_NO_SHOW. The other branch stands for value 0, since the button cannot be
    // clicked without a choice.
    updateReservations({ is_pending: outcome?.value === 1 ? constants.RES_NO_SHOW : constants.RES_COMPLETED });
  };
  return (
    <UiDialog
      open={open}
      title={t("Kiv Video Consultation Update Status")}
      closeButton={false}
      outClick={false}
      e2eid="video-status-dialog"
    >
      <UiDialog.Content>
        <p className="qv-agenda-visit__whom">{patientInWindow(reservation)}</p>
        <UiOptionList
          options={options}
          selected={outcome}
          onSelect={setOutcome}
          label={t("Kiv Video Consultation Update Status")}
        />
      </UiDialog.Content>
      <UiDialog.Footer>
        {/* The doctor writes notes while the patient talks. */}
        <UiButton type="light" onClick={onClose}>
          {t("KIV Summary Outcome Later")}
        </UiButton>
        <UiButton disabled={!outcome} onClick={confirm}>
          {t("Confirm")}
        </UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}
