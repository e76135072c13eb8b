import { useState } from "react";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, UiDialog, type UiOption, UiOptionList, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStartDate,
  isRemoteMeetingReservation,
  isReservationActive,
  isReservationCancelled,
  isReservationCompleted,
} from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { getPatientNameAndBirthday } from "./appointment-patient.ts";
import { useReservation, useSummaryOperations } from "./context.ts";

const HOUR_MS = 3_600_000;

const hasStartedOrStartsSoon = (KIV: Kiv, reservation: ReservationFields): boolean =>
  getReservationStartDate(KIV, reservation).getTime() <= Date.now() + HOUR_MS;

/**
 * Returns whether this is a video appointment that starts within an hour or has started, and whose meeting has not
 * ended. The page then shows whether the patient has joined.
 */
export const isInVideoWindow = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isRemoteMeetingReservation(reservation) &&
  !isReservationCancelled(reservation) &&
  toInteger(reservation.meeting_status) !== constants.MEETING_STATUS_ENDED &&
  !empty(KIV.config.getInstanceConfig("defaultMeetingGateway")) &&
  hasStartedOrStartsSoon(KIV, reservation);

export function PatientPresenceText() {
  const KIV = useKiv();
  const reservation = useReservation();
  const status = toInteger(reservation.meeting_status);
  if (!isInVideoWindow(KIV, reservation) || status === constants.MEETING_STATUS_STARTED) return null;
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

/** Returns whether the doctor must enter how the appointment ended, because the video service does not report it. */
export const mustDoctorEnterOutcome = (KIV: Kiv): boolean =>
  !KIV.config.isSettingOn("enableAutoStatusChangeInVideoconsultations");

/**
 * Returns whether the doctor still has to enter how the video appointment ended. After a reload, only the meeting's
 * status shows that the call has started. The start time is checked too, because a rescheduled appointment may still
 * have the status "started".
 */
export function isVideoOutcomeDue(KIV: Kiv, reservation: ReservationFields, hasStarted: boolean): boolean {
  const status = toInteger(reservation.meeting_status);
  const { MEETING_STATUS_STARTED, MEETING_STATUS_ENDED } = constants;
  const hasMeetingStarted = status === MEETING_STATUS_STARTED || status === MEETING_STATUS_ENDED;
  return (
    mustDoctorEnterOutcome(KIV) &&
    (hasStarted || (hasMeetingStarted && hasStartedOrStartsSoon(KIV, reservation))) &&
    isReservationActive(reservation) &&
    !isReservationCompleted(reservation)
  );
}

interface VideoStatusDialogProps {
  open: boolean;
  onClose: () => void;
}

export function VideoStatusDialog({ open, onClose }: VideoStatusDialogProps) {
  const { updateReservations } = useSummaryOperations();
  const reservation = useReservation();
  const [outcome, setOutcome] = useState<UiOption>();
  const options = [
    { value: 0, label: t("Kiv Video Consultation Status Completed") },
    { value: 1, label: t("Kiv Video Consultation Status NoShow") },
  ];
  const confirm = () => {
    onClose();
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
        <p className="qv-agenda-visit__whom">{getPatientNameAndBirthday(reservation)}</p>
        <UiOptionList
          options={options}
          selected={outcome}
          onSelect={setOutcome}
          label={t("Kiv Video Consultation Update Status")}
        />
      </UiDialog.Content>
      <UiDialog.Footer>
        {/* Lets the doctor answer later, because the video call may still be running. */}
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
