import { useEffect, useId, useState } from "react";
import { createRequestContext, invalidateData } from "../../../core/page/request-context.ts";
import { checkResponseOrUndefined } from "../../../core/requests/unchecked-response.ts";
import { useCancellationReasons } from "../../../kit/clinic/use-cancellation-reasons.ts";
import { UiAsyncSelect, UiButton, UiDialog, UiFormField, UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { isDirectCancellationEnabled, shouldAskForCancellationReason } from "../../../records/cancellation-reasons.ts";
import { getCancellationRefusalAlert } from "../../../records/cancellation-rules.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { fetchUncachedReservation } from "../../../records/reservation-requests.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { isSameStartTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { formatAppointmentStart, resourceName } from "../appointment-texts.ts";
import { getVisibleServiceName } from "../detail/appointment-detail-texts.ts";
import { isAppointmentPaymentUnconfirmed } from "../price/pending-payment.ts";
import { updateReservationFields, useReservationsDispatch, useReservationsState } from "../store.ts";
import type { ActionDialogProps } from "./appointment-action.ts";
import { cancelOrRequestCancellation, getCancellationText } from "./cancellation.ts";

/**
 * Explains the consequences of a cancellation, such as the refund, and asks for the reason. Then cancels the
 * appointment, or asks the clinic to cancel it.
 */
export function CancelDialog({ reservation: pageReservation, open, onClose }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const listedReservations = useReservationsState((state) => state.reservations.data);
  const [reservation, setReservation] = useState(pageReservation);
  const [isRefreshed, setRefreshed] = useState(false);
  const needsReason = shouldAskForCancellationReason(KIV, reservation);
  const { reasons, reason, setReason } = useCancellationReasons(open && needsReason, reservation.resid);

  // Fetches the appointment again, because it may have been paid or rescheduled since the page was opened.
  // biome-ignore lint/correctness/useExhaustiveDependencies: fetches the appointment only once each time the dialog opens, so that its text stays the same
  useEffect(() => {
    if (!open) return;
    let isOpen = true;
    setRefreshed(false);
    // Passes a request context, as changes do. Without it, an error of the clinic's system would offer another search,
    // which would not help here.
    const requestContext = createRequestContext(KIV, { subjectName: "" });
    fetchUncachedReservation(KIV, pageReservation.resid ?? "", { background: true, requestContext }).then(
      (response) => {
        if (!isOpen) return;
        if (response?.result !== "OK") {
          onClose();
          const isNotNotified = !response || checkResponseOrUndefined(KIV, response);
          if (isNotNotified)
            KIV.execute("KIV:alert", { type: "danger", msg: response?.msg || t("Something Went Wrong") });
          // Fetches the list again, because the clinic may have deleted the appointment.
          if (response?.result === "ERROR") invalidateData(KIV, "appointments");
          return;
        }
        const refusalAlert = response.return && getCancellationRefusalAlert(KIV, response.return);
        if (refusalAlert) {
          onClose();
          invalidateData(KIV, "appointments");
          KIV.execute("KIV:alert", refusalAlert);
          return;
        }
        const currentFields = { ...response.return, resid: pageReservation.resid };
        setReservation({ ...pageReservation, ...currentFields });
        // Updates the appointment behind the dialog, too, so that it is correct if the patient does not cancel.
        dispatch(updateReservationFields({ resid: pageReservation.resid ?? "", fields: currentFields }));
        setRefreshed(true);
      },
    );
    return () => {
      isOpen = false;
    };
  }, [KIV, open]);

  // Closes the dialog if the appointment was rescheduled meanwhile. Otherwise the patient would cancel another time
  // than the dialog shows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when the time on the page changes
  useEffect(() => {
    if (open && isRefreshed && !isSameStartTime(pageReservation, reservation)) onClose();
  }, [pageReservation.start_date, pageReservation.startTime]);

  const textId = useId();
  const width = KIV.config.isMobile() ? "100%" : undefined;
  const isLoading = !isRefreshed || (needsReason && !reasons);
  const hasReasons = needsReason && !!reasons?.length;
  const isReasonMissing = hasReasons && isDirectCancellationEnabled(reservation) && empty(reason);
  const confirm = () => {
    onClose();
    dispatch(cancelOrRequestCancellation(KIV, reservation, reason ?? ""));
  };
  return (
    <UiDialog
      open={open}
      title={t("Cancel Reservation")}
      describedBy={textId}
      onClose={onClose}
      closeButton={false}
      maxHeight="90vh"
      e2eid="reservation-cancel-dialog"
    >
      <UiDialog.Content id={textId} shouldAnnounceChanges>
        {isLoading ? (
          <SvgSpinner />
        ) : (
          <>
            <div className="qv-appointment__cancelled">
              <strong>{getVisibleServiceName(KIV, reservation)}</strong>
              <div>{formatAppointmentStart(KIV, reservation)}</div>
              <div>
                {[getPatientCompleteName(reservation), resourceName(KIV, reservation)].filter(Boolean).join(" · ")}
              </div>
            </div>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
            <UiText size="medium" dangerouslySetInnerHTML={getCancellationText(KIV, reservation, listedReservations)} />
            {isAppointmentPaymentUnconfirmed(KIV, reservation) && (
              <UiNotice type="warning">{t("Kiv Payment Under Way Cancel")}</UiNotice>
            )}
          </>
        )}
      </UiDialog.Content>
      {!isLoading && hasReasons && (
        <UiFormField title={t("Cancel Reason")}>
          <UiAsyncSelect options={reasons} onChange={({ value }) => setReason(value)} />
        </UiFormField>
      )}
      {!isLoading && isReasonMissing && (
        <UiDialog.Content id={`${textId}why`}>
          <UiText size="medium" color="text_light">
            {t("Cancel Reason First")}
          </UiText>
        </UiDialog.Content>
      )}
      {/* Shows the buttons while the dialog is loading, so that the patient can close it on a slow connection. */}
      <UiDialog.Footer>
        <div className="qv-appointment__answers">
          <UiButton type="light" width={width} onClick={onClose}>
            {t("Cancellation Reason Cancel")}
          </UiButton>
          <UiButton
            danger
            width={width}
            disabled={isLoading || isReasonMissing}
            describedBy={isReasonMissing ? `${textId}why` : undefined}
            onClick={confirm}
          >
            {t("Cancellation Reason Confirm")}
          </UiButton>
        </div>
      </UiDialog.Footer>
    </UiDialog>
  );
}
