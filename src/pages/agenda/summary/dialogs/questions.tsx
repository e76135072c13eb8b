/*
 * Holds the two questions a doctor answers before a visit is cancelled or marked as a no-show.
 * Both read the reservation and their visibility from the summary store and call the operations
 * from the context. The cancel question collects explanations that depend on the refund, the
 * bundle and the other reservations, while the no-show question has a fixed text around the
 * visit's details.
 */
import { constants } from "../../../../core/constants.ts";
import { UiButton, UiDialog, UiText, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { isOnlyOffered } from "../../../../records/reservation-status.ts";
import { offerThatStays } from "../../../../records/swap-terms.ts";
import { ConfirmActionDialog, ContentDialog, SvgSpinner } from "../../../../shell/components/index.ts";
import { refundedPercent, staffRefundText } from "../../../../staff/cancellation.ts";
import { escapeMarkup } from "../../../../utilities/text.ts";
import { cancelLabel } from "../actions/cancel.tsx";
import { useOperations, useReservation } from "../context.ts";
import { visitInWindow } from "../patient.ts";
import { useSummary } from "../store.ts";

export function SummaryCancelDialog() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { cancelReservation, setCancelReservationDialogVisibility } = useOperations();
  const isOpen = useSummary((state) => state.dialogCancelReservationVisibility);
  // Set while the cancellation is running. The explanations and both buttons then give way to a
  // spinner, which prevents a second request from this dialog.
  const isSending = useSummary((state) => state.cancelReservationRequest);
  // Only exactly 100 counts as a whole refund. With 80, the question is the plain warning and the
  // refund text joins the explanations; with 100, the question covers the refund and that text is
  // left out.
  const isWholeRefunded = refundedPercent(KIV, reservation) === 100;
  const question = isWholeRefunded ? t("Kiv Resource Cancel Refund Warning") : t("Kiv Resource Cancel Warning");
  const others = useSummary((state) => state.others);
  // The order here is the order on the page. Conditions that don't apply leave false in the array,
  // which the rendering below drops. For bundle_set_info, two keys show the explanation, while one
  // key or a missing value does not.
  const texts = [
    isOnlyOffered(reservation) && t("Kiv Admin Cancel Offer"),
    // The doctor cancels this one only, unlike the patient and the front desk.
    Object.keys(reservation.bundle_set_info ?? {}).length > 1 && t("Kiv Resource Cancel Of Set"),
    !isWholeRefunded && staffRefundText(KIV, reservation, t("Conekta Pay Link Refund Policy Cancellation Resource")),
    offerThatStays(KIV, reservation, others),
  ];
  return (
    <ContentDialog KIV={KIV} open={isOpen} label={question} disableBackdropClick>
      <UiDialog.Content>
        <UiText size="medium">{question}</UiText>
        <p className="qv-agenda-visit__whom">{visitInWindow(KIV, reservation)}</p>
        {isSending && <SvgSpinner />}
        {!isSending &&
          texts.map(
            // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText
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
  const { updateReservations, setNoShowupDialogVisibility } = useOperations();
  // The visit's details are escaped because the description is interpreted as markup, in which a
  // name containing < or & would be garbled. The store hooks inside the props run on each render,
  // as React requires, because nothing returns before them.
  return (
    <ConfirmActionDialog
      open={useSummary((state) => state.noShowupDialogVisibility)}
      title={t("Kiv Resource No Show Up Warning")}
      description={`<p class="qv-agenda-visit__whom">${escapeMarkup(visitInWindow(KIV, reservation))}</p><p>${t("Kiv Resource No Show Up Final")}</p>`}
      confirmButtonLabel={t("Kiv Resource No Show Up Button Label")}
      confirmAction={() => void updateReservations({ is_pending: constants.RES_NO_SHOW })}
      cancelButtonLabel={t("Cancel")}
      cancelAction={() => setNoShowupDialogVisibility(false)}
      loaderActive={useSummary((state) => state.updateReservationRequest)}
    />
  );
}
