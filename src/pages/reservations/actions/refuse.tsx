/*
 * Declines an offered time after the patient confirms it. A click reads the visit anew, and only
 * an offer that still stands leads to the question. If it no longer stands, the visits are
 * announced as changed and a warning appears. The refusal itself is dispatched by the dialog.
 */
import { useId } from "react";
import { isOffline } from "../../../core/device/offline-dialog.ts";
import { announceChange } from "../../../core/page/outcome.ts";
import { UiButton, UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isImmediate } from "../../../records/cancellation-reasons.ts";
import { whyNotCancelled } from "../../../records/cancelling.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { isOnlyOffered } from "../../../records/reservation-status.ts";
import { standingVisitText } from "../../../records/visit-changes.ts";
import { replacedVisit, startText } from "../appointment-texts.ts";
import { refuseOffer } from "../operations.ts";
import { useReservations, useReservationsDispatch } from "../store.ts";
import type { ActionDialogProps, AppointmentAction } from "./action.ts";
import { cancel } from "./cancel.tsx";

/**
 * Shows the offered time and what happens to the later visit, and needs an explicit confirmation.
 * Every other way out goes through onClose alone and refuses nothing.
 */
function RefuseDialog({ reservation, open, onClose }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  // Undefined when the loaded list does not contain the later visit. The same value feeds the text
  // and the refusal, so both speak of the same visit.
  const later = useReservations(({ reservations }) => replacedVisit(reservation, reservations.data));
  const textId = useId();
  // The dialog is closed first and the dispatch is not awaited, so a failure has to be reported
  // outside this dialog.
  const refuseIt = () => {
    onClose();
    dispatch(refuseOffer(KIV, reservation, later));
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
        <UiText size="medium">{t("Kiv Offer Refuse Question", [startText(KIV, reservation)])}</UiText>
        <UiText size="medium">{standingVisitText(KIV, later)}</UiText>
      </UiDialog.Content>
      <UiDialog.Footer>
        <UiButton type="light" onClick={onClose}>
          {t("Kiv Offer Decide Later")}
        </UiButton>
        <UiButton onClick={refuseIt}>{t("Kiv Offer Refuse")}</UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}

/** Leaves an earlier time to others. Nobody has to: an offer that is not taken lapses, and the later visit stands. */
export const refuse: AppointmentAction = {
  name: "refuse",
  place: "offer",
  label: () => t("Kiv Offer Refuse"),
  look: { type: "light" },
  // For the platform it is a cancellation like any other.
  isShown: (KIV, reservation) =>
    isOnlyOffered(reservation) &&
    cancel.isShown(KIV, reservation) &&
    isImmediate(reservation) &&
    !whyNotCancelled(KIV, reservation),
  // Being offline ends the click before any request. Otherwise the order is fixed: read, check for
  // failure, then decide between asking and warning.
  async run({ KIV, reservation, ask }) {
    if (isOffline(KIV)) return;
    const answer = await readReservation(KIV, reservation.resid ?? "");
    // Covers a missing answer, a result other than OK and an OK without a visit. All of them stop
    // here, so the status check below always has a visit to look at.
    if (answer?.result !== "OK" || !answer.return) throw new Error(answer?.msg);
    // Tests the answer and not the reservation on the page, which may still show the offer as
    // open.
    if (isOnlyOffered(answer.return)) {
      ask();
      return;
    }
    // Taken in another window, it is the visit that the patient has now.
    announceChange(KIV, "appointments");
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Offer Over") });
  },
  Dialog: RefuseDialog,
};
