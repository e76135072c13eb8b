import { useId } from "react";
import type { Id } from "../core/envelope.ts";
import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import { useCancellationReasons } from "../kit/clinic/use-cancellation-reasons.ts";
import { UiButton, UiDialog, UiSpinner, UiText, useKiv } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";
import { asksForReason, isImmediate } from "../records/cancellation-reasons.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { serviceName } from "../utilities/service-name.ts";
import { staffCancellationTexts } from "./cancellation.ts";
import { PatientLine } from "./patient-line.tsx";

interface ConsoleCancelDialogProps {
  /** Nothing while none is to be cancelled. */
  reservation?: ReservationFields;
  /** The patient's appointments, as far as the page has them. */
  known?: readonly ReservationFields[];
  patient: { name: string; birthday?: string | null };
  onClose: () => void;
  onConfirm: (reservation: ReservationFields, reason: Id) => void;
}

/** Names the patient and the appointment, tells what comes back of the price, and asks why. */
export function ConsoleCancelDialog({ reservation, known, patient, onClose, onConfirm }: ConsoleCancelDialogProps) {
  const KIV = useKiv();
  const asks = reservation !== undefined && asksForReason(KIV, reservation);
  const { reasons, reason, setReason } = useCancellationReasons(asks, reservation?.resid);
  const textId = useId();

  if (!reservation) return null;
  const isMobile = KIV.config.isMobile();
  const isLoading = asks && !reasons;
  const hasReasons = asks && !!reasons?.length;
  const waitsForReason = hasReasons && isImmediate(reservation) && !reason;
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
          <PatientLine {...patient} />
          <span>{formatAppointmentTime(KIV, reservation.start_date ?? "", reservation.startTime)}</span>
          <span>{[serviceName(reservation), reservation.resourceName].filter(Boolean).join(" · ")}</span>
        </div>
        {staffCancellationTexts(KIV, reservation, known).map((text) => (
          // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText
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
      {waitsForReason && (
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
            disabled={isLoading || waitsForReason}
            describedBy={waitsForReason ? `${textId}why` : undefined}
            onClick={() => onConfirm(reservation, reason ?? "")}
          >
            {t("Cancellation Reason Confirm")}
          </UiButton>
        </div>
      </UiDialog.Footer>
    </UiDialog>
  );
}
