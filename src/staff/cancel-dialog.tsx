/*
 * Asks staff to confirm the cancellation of an appointment. The `reservation` property doubles as
 * the switch: without it nothing is drawn. From it the component derives whether a reason is asked
 * for, whether the list of reasons is still awaited and whether a choice is compulsory, and these
 * decide what is drawn and whether the confirm button works. Nothing is cancelled here: the
 * reservation and the reason go to `onConfirm`, and the parent closes the dialog by taking
 * `reservation` away.
 */
import { useId } from "react";
import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Id } from "../core/platform-data.ts";
import { useCancellationReasons } from "../kit/clinic/use-cancellation-reasons.ts";
import { UiButton, UiDialog, UiSpinner, UiText, useKiv } from "../kit/index.ts";
import { isDirectCancellationEnabled, shouldAskForCancellationReason } from "../records/cancellation-reasons.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { t } from "../translations/translator.ts";
import { getServiceName } from "../utilities/service-name.ts";
import { PatientNameAndAge } from "./patient-name-and-age.tsx";
import { getStaffCancellationTexts } from "./staff-cancellation.ts";

interface ConsoleCancelDialogProps {
  /** Undefined while the dialog is closed. */
  reservation?: ReservationFields;
  /** The patient's appointments that the page has loaded. */
  knownAppointments?: readonly ReservationFields[];
  patient: { name: string; birthday?: string | null };
  onClose: () => void;
  /**
   * `reason` is "" where none was chosen, so a handler has to accept that.
   */
  onConfirm: (reservation: ReservationFields, reason: Id) => void;
}

/** Shows the patient, the appointment and the refund, and asks for the reason of the cancellation. */
export function ConsoleCancelDialog({
  reservation,
  knownAppointments,
  patient,
  onClose,
  onConfirm,
}: ConsoleCancelDialogProps) {
  const KIV = useKiv();
  // The check for undefined comes first, so a closed dialog needs no reason and the rule is not
  // asked about a missing reservation.
  const needsReason = reservation !== undefined && shouldAskForCancellationReason(KIV, reservation);
  const { reasons, reason, setReason } = useCancellationReasons(needsReason, reservation?.resid);
  // The hint about the missing reason takes this id with "why" added. The confirm button refers to
  // it only while the hint is drawn, so the reference does not point to nothing.
  const textId = useId();

  // Has to stay below the hooks: React needs the same hooks in the same order on each render, and
  // a closed dialog is rendered, too.
  if (!reservation) return null;
  const isMobile = KIV.config.isMobile();
  // Undefined and empty differ: undefined `reasons` show the spinner and block the confirm button,
  // while an empty list lets staff go on without a reason.
  const isLoading = needsReason && !reasons;
  const hasReasons = needsReason && !!reasons?.length;
  // With two reasons loaded, direct cancellation on and `reason` still "", this is true and
  // confirming is blocked. Going back to the blank option blocks it again.
  const isReasonMissing = hasReasons && isDirectCancellationEnabled(reservation) && !reason;
  const width = isMobile ? "100%" : undefined;
  return (
    <UiDialog
      open
      title={t("Cancel Reservation")}
      describedBy={textId}
      onClose={onClose}
      closeButton={false}
      maxHeight="90vh"
      e2eid="staff-cancel-dialog"
    >
      <UiDialog.Content id={textId}>
        <div className="qv-staff-about">
          <PatientNameAndAge {...patient} />
          <span>{formatAppointmentDateTime(KIV, reservation.start_date ?? "", reservation.startTime)}</span>
          <span>{[getServiceName(reservation), reservation.resourceName].filter(Boolean).join(" · ")}</span>
        </div>
        {getStaffCancellationTexts(KIV, reservation, knownAppointments).map((text) => (
          // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
          <UiText key={text} size="medium" dangerouslySetInnerHTML={text} />
        ))}
      </UiDialog.Content>
      {isLoading && <UiSpinner />}
      {hasReasons && (
        <div className="qv-staff-reason">
          <label className="qv-label" htmlFor="resReasonCanc">
            {t("Cancel Reason")}
          </label>
          <select
            id="resReasonCanc"
            className="qv-input"
            value={reason ?? ""}
            onChange={({ target }) => setReason(target.value)}
          >
            <option value="">{t("KIV Summary Select")}</option>
            {reasons.map(({ value, label }) => (
              <option key={value} value={value}>
                {t(label)}
              </option>
            ))}
          </select>
        </div>
      )}
      {isReasonMissing && (
        <UiDialog.Content id={`${textId}why`}>
          <UiText color="text_light">{t("Cancel Reason First")}</UiText>
        </UiDialog.Content>
      )}
      <UiDialog.Footer>
        <div className="qv-staff-answers">
          <UiButton type="light" width={width} onClick={onClose}>
            {t("Cancellation Reason Cancel")}
          </UiButton>
          <UiButton
            danger
            width={width}
            disabled={isLoading || isReasonMissing}
            describedBy={isReasonMissing ? `${textId}why` : undefined}
            onClick={() => onConfirm(reservation, reason ?? "")}
          >
            {t("Cancellation Reason Confirm")}
          </UiButton>
        </div>
      </UiDialog.Footer>
    </UiDialog>
  );
}
