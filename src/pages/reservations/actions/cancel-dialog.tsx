import { useEffect, useId, useState } from "react";
import { announceChange, awaitOutcome } from "../../../core/page/outcome.ts";
import { checked } from "../../../core/requests/certain-answer.ts";
import { useCancellationReasons } from "../../../kit/clinic/use-cancellation-reasons.ts";
import { UiAsyncSelect, UiButton, UiDialog, UiFormField, UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { asksForReason, isImmediate } from "../../../records/cancellation-reasons.ts";
import { whyNotCancelled } from "../../../records/cancelling.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { isSameStart } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { resourceName, startText } from "../appointment-texts.ts";
import { serviceTitle } from "../detail/texts.ts";
import { isPaymentUnderWay } from "../price/late-payment.ts";
import { amendReservation, useReservations, useReservationsDispatch } from "../store.ts";
import type { ActionDialogProps } from "./action.ts";
import { cancellationText, carryOutCancellation } from "./cancellation.ts";

/** Tells what a cancellation costs, asks for its reason and carries it out. */
export function CancelDialog({ reservation: shown, open, onClose }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const known = useReservations((state) => state.reservations.data);
  const [reservation, setReservation] = useState(shown);
  const [isCurrent, setCurrent] = useState(false);
  const asks = asksForReason(KIV, reservation);
  const { reasons, reason, setReason } = useCancellationReasons(open && asks, reservation.resid);

  // The page may be old, and the appointment paid or moved since: the patient has to know what is really given up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: one look for each opening, or the question would change under the patient's hands
  useEffect(() => {
    if (!open) return;
    let isOpen = true;
    setCurrent(false);
    // As a change it is offered no other search when the clinic's system fails.
    const outcome = awaitOutcome(KIV, { about: "" });
    readReservation(KIV, shown.resid ?? "", { background: true, outcome }).then((answer) => {
      if (!isOpen) return;
      if (answer?.result !== "OK") {
        onClose();
        const isUntold = !answer || checked(KIV, answer);
        if (isUntold) KIV.execute("KIV:alert", { type: "danger", msg: answer?.msg || t("Something Went Wrong") });
        // The clinic may have removed it.
        if (answer?.result === "ERROR") announceChange(KIV, "appointments");
        return;
      }
      const refusal = answer.return && whyNotCancelled(KIV, answer.return);
      if (refusal) {
        onClose();
        announceChange(KIV, "appointments");
        KIV.execute("KIV:alert", refusal);
        return;
      }
      const now = { ...answer.return, resid: shown.resid };
      setReservation({ ...shown, ...now });
      // Whoever keeps the appointment has read of this one.
      dispatch(amendReservation({ resid: shown.resid ?? "", fields: now }));
      setCurrent(true);
    });
    return () => {
      isOpen = false;
    };
  }, [KIV, open]);

  // A move that was still on its way has arrived: the answer to this question would cancel another time.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change of the time behind the dialog counts
  useEffect(() => {
    if (open && isCurrent && !isSameStart(shown, reservation)) onClose();
  }, [shown.start_date, shown.startTime]);

  const textId = useId();
  const width = KIV.config.isMobile() ? "100%" : undefined;
  const isLoading = !isCurrent || (asks && !reasons);
  const hasReasons = asks && !!reasons?.length;
  const waitsForReason = hasReasons && isImmediate(reservation) && empty(reason);
  const confirm = () => {
    onClose();
    dispatch(carryOutCancellation(KIV, reservation, reason ?? ""));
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
      <UiDialog.Content id={textId} isLate>
        {isLoading ? (
          <SvgSpinner />
        ) : (
          <>
            <div className="qv-appointment__cancelled">
              <strong>{serviceTitle(KIV, reservation)}</strong>
              <div>{startText(KIV, reservation)}</div>
              <div>
                {[getPatientCompleteName(reservation), resourceName(KIV, reservation)].filter(Boolean).join(" · ")}
              </div>
            </div>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
            <UiText size="medium" dangerouslySetInnerHTML={cancellationText(KIV, reservation, known)} />
            {isPaymentUnderWay(KIV, reservation) && (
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
      {!isLoading && waitsForReason && (
        <UiDialog.Content id={`${textId}why`}>
          <UiText size="medium" color="text_light">
            {t("Cancel Reason First")}
          </UiText>
        </UiDialog.Content>
      )}
      {/* On a slow line nobody has to wait for the question to answer it with no. */}
      <UiDialog.Footer>
        <div className="qv-appointment__answers">
          <UiButton type="light" width={width} onClick={onClose}>
            {t("Cancellation Reason Cancel")}
          </UiButton>
          <UiButton
            danger
            width={width}
            disabled={isLoading || waitsForReason}
            describedBy={waitsForReason ? `${textId}why` : undefined}
            onClick={confirm}
          >
            {t("Cancellation Reason Confirm")}
          </UiButton>
        </div>
      </UiDialog.Footer>
    </UiDialog>
  );
}
