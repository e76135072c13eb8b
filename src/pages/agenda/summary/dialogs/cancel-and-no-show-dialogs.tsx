/*
 * Asks the user to confirm that an appointment is cancelled or that the patient did not show up.
 * Flags in the summary store open both dialogs and mark a running request, so neither component
 * keeps state of its own. Confirming starts an operation from the context and does not wait for it
 * here; the dialogs change when the flags in the store change.
 */
import { constants } from "../../../../core/constants.ts";
import { UiButton, UiDialog, UiText, useKiv } from "../../../../kit/index.ts";
import { getOfferStillValidText } from "../../../../records/earlier-appointment-terms.ts";
import { isUnacceptedOffer } from "../../../../records/reservation-status.ts";
import { ConfirmActionDialog, ContentDialog, SvgSpinner } from "../../../../shell/components/index.ts";
import { formatStaffCancellationRefund, getRefundPercent } from "../../../../staff/staff-cancellation.ts";
import { t } from "../../../../translations/translator.ts";
import { escapeHtml } from "../../../../utilities/text.ts";
import { cancelLabel } from "../actions/cancel-and-no-show-menu.tsx";
import { getPatientAndAppointmentTime } from "../appointment-patient.ts";
import { useReservation, useSummaryOperations } from "../context.ts";
import { useSummaryState } from "../store.ts";

export function SummaryCancelDialog() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { cancelReservation, setCancelReservationDialogVisibility } = useSummaryOperations();
  // Two separate flags: confirming does not close the dialog here. While the request runs, a
  // spinner replaces the explanations and the footer disappears, so the user can't confirm a
  // second time.
  const isOpen = useSummaryState((state) => state.dialogCancelReservationVisibility);
  const isSending = useSummaryState((state) => state.cancelReservationRequest);
  // Selects both the question and the explanations. At 100 percent, the question itself mentions
  // the refund and no refund text follows. At any other value, such as 50, the plain question
  // appears and the refund text is added below.
  const isFullRefund = getRefundPercent(KIV, reservation) === 100;
  const question = isFullRefund ? t("Kiv Resource Cancel Refund Warning") : t("Kiv Resource Cancel Warning");
  const otherReservations = useSummaryState((state) => state.others);
  // Entries whose condition fails are false and are skipped when rendering. A reservation without
  // bundle data counts as zero keys, and a bundle with a single key gets no explanation either,
  // since no other appointment is affected.
  const texts = [
    isUnacceptedOffer(reservation) && t("Kiv Admin Cancel Offer"),
    // Explains that the other appointments of the bundle stay booked. If patients or the front desk cancel one of them,
    // the whole bundle is cancelled.
    Object.keys(reservation.bundle_set_info ?? {}).length > 1 && t("Kiv Resource Cancel Of Set"),
    !isFullRefund &&
      formatStaffCancellationRefund(KIV, reservation, t("Conekta Pay Link Refund Policy Cancellation Resource")),
    getOfferStillValidText(KIV, reservation, otherReservations),
  ];
  return (
    <ContentDialog KIV={KIV} open={isOpen} label={question} disableBackdropClick>
      <UiDialog.Content>
        <UiText size="medium">{question}</UiText>
        <p className="qv-agenda-visit__whom">{getPatientAndAppointmentTime(KIV, reservation)}</p>
        {isSending && <SvgSpinner />}
        {!isSending &&
          texts.map(
            // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
            (text) => text && <UiText key={text} size="medium" dangerouslySetInnerHTML={text} />,
          )}
      </UiDialog.Content>
      {!isSending && (
        <UiDialog.Footer>
          <UiButton type="light" onClick={() => setCancelReservationDialogVisibility(false)}>
            {t("Kiv Resource Keep")}
          </UiButton>
          <UiButton danger onClick={() => void cancelReservation()} e2eid="summary-cancel-confirm">
            {cancelLabel(KIV, reservation)}
          </UiButton>
        </UiDialog.Footer>
      )}
    </ContentDialog>
  );
}

export function SummaryNoShowDialog() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { updateReservations, setNoShowupDialogVisibility } = useSummaryOperations();
  // The description is a string of markup, so the patient's details are escaped before they are
  // inserted; a < in a name would otherwise start a tag. Confirming writes the no-show status
  // through the general update operation, which is why the loader follows the flag for updates.
  return (
    <ConfirmActionDialog
      open={useSummaryState((state) => state.noShowupDialogVisibility)}
      title={t("Kiv Resource No Show Up Warning")}
      description={`<p class="qv-agenda-visit__whom">${escapeHtml(getPatientAndAppointmentTime(KIV, reservation))}</p><p>${t("Kiv Resource No Show Up Final")}</p>`}
      confirmButtonLabel={t("Kiv Resource No Show Up Button Label")}
      confirmAction={() => void updateReservations({ is_pending: constants.RES_NO_SHOW })}
      cancelButtonLabel={t("Cancel")}
      cancelAction={() => setNoShowupDialogVisibility(false)}
      loaderActive={useSummaryState((state) => state.updateReservationRequest)}
    />
  );
}
