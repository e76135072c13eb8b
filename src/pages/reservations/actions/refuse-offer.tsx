/*
 * Lets a patient turn down an offered slot in two steps. The action's run reads the appointment
 * again and opens the dialog only while the offer is still open. The dialog then dispatches the
 * refusal from its own confirm button, so run itself changes no booking.
 */
import { useId } from "react";
import { notifyIfOffline } from "../../../core/device/offline-dialog.ts";
import { invalidateData } from "../../../core/page/request-context.ts";
import { UiButton, UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { getKeptLaterAppointmentText } from "../../../records/appointment-changes.ts";
import { isDirectCancellationEnabled } from "../../../records/cancellation-reasons.ts";
import { getCancellationRefusalAlert } from "../../../records/cancellation-rules.ts";
import { fetchUncachedReservation } from "../../../records/reservation-requests.ts";
import { isUnacceptedOffer } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { findReplaceableReservation, formatAppointmentStart } from "../appointment-texts.ts";
import { useReservationsDispatch, useReservationsState } from "../store.ts";
import { refuseOffer } from "../thunks.ts";
import type { ActionDialogProps, AppointmentAction } from "./appointment-action.ts";
import { cancelAppointmentAction } from "./cancel.tsx";

/**
 * Closing the dialog or choosing to decide later only calls onClose and leaves the offer as it is.
 * Only confirmRefusal dispatches anything.
 */
function RefuseOfferDialog({ reservation, open, onClose }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  // Searches the loaded list by comparing ids as text, so a replaceable_resid of 81 finds resid
  // "81". The result is undefined if the list lacks that appointment, and both the dialog text and
  // the refusal have to cope with this.
  const laterReservation = useReservationsState(({ reservations }) =>
    findReplaceableReservation(reservation, reservations.data),
  );
  const textId = useId();
  // Closes the dialog before dispatching and does not wait for the outcome, so the dialog shows
  // neither progress nor an error.
  const confirmRefusal = () => {
    onClose();
    dispatch(refuseOffer(KIV, reservation, laterReservation));
  };
  return (
    <UiDialog
      open={open}
      title={t("Kiv Offer Refuse Title")}
      describedBy={textId}
      onClose={onClose}
      closeButton={false}
      maxHeight="90vh"
    >
      <UiDialog.Content id={textId}>
        <UiText size="medium">{t("Kiv Offer Refuse Question", [formatAppointmentStart(KIV, reservation)])}</UiText>
        <UiText size="medium">{getKeptLaterAppointmentText(KIV, laterReservation)}</UiText>
      </UiDialog.Content>
      <UiDialog.Footer>
        <UiButton type="light" onClick={onClose}>
          {t("Kiv Offer Decide Later")}
        </UiButton>
        <UiButton onClick={confirmRefusal}>{t("Kiv Offer Refuse")}</UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}

/**
 * Refuses an earlier slot that the clinic has offered. Without an answer, the offer expires and the later appointment
 * stays booked.
 */
export const refuseOfferAction: AppointmentAction = {
  name: "refuse",
  place: "offer",
  label: () => t("Kiv Offer Refuse"),
  buttonStyle: { type: "light" },
  // Shows the button only if the patient may cancel the appointment, because the platform treats a refusal as a
  // cancellation.
  isShown: (KIV, reservation) =>
    isUnacceptedOffer(reservation) &&
    cancelAppointmentAction.isShown(KIV, reservation) &&
    isDirectCancellationEnabled(reservation) &&
    !getCancellationRefusalAlert(KIV, reservation),
  // The offer may have changed since the page was loaded, so the decision rests on a fresh,
  // uncached copy and not on the reservation passed in.
  async run({ KIV, reservation, openDialog }) {
    if (notifyIfOffline(KIV)) return;
    const response = await fetchUncachedReservation(KIV, reservation.resid ?? "");
    // An OK answer without an appointment counts as a failure too. The thrown error rejects the
    // promise of run, so neither the dialog nor the alert below appears.
    if (response?.result !== "OK" || !response.return) throw new Error(response?.msg);
    if (isUnacceptedOffer(response.return)) {
      openDialog();
      return;
    }
    // Does not refuse an offer that the patient has accepted meanwhile, for example in another window, because this
    // would cancel the patient's appointment.
    invalidateData(KIV, "appointments");
    // Reached only when the fresh copy is no longer an open offer. The patient gets this warning
    // in place of the dialog.
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Offer Over") });
  },
  Dialog: RefuseOfferDialog,
};
