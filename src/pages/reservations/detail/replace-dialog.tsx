/*
 * Asks the patient whether to give up a later appointment for the one shown, and dispatches the
 * swap if the answer is yes. The query string of a followed link opens the dialog through an
 * effect. Both buttons go through the same close step, which also ends the link's "reason". The
 * question comes from the record, while the terms below it also use the later visit found in the
 * loaded list.
 */
import { useEffect, useId, useState } from "react";
import { endOfLink } from "../../../core/navigation/page-address.ts";
import { UiButton, UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationActive, isReservationStartPast } from "../../../records/reservation-status.ts";
import { swapTerms } from "../../../records/swap-terms.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { replacedVisit } from "../appointment-texts.ts";
import { replaceAppointment } from "../operations.ts";
import { useReservations, useReservationsDispatch } from "../store.ts";

/** For whoever waited for an earlier time and follows the clinic's link to it: asks whether to give up the later one. */
export function ReplaceDialog({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const [open, setOpen] = useState(false);
  const textId = useId();
  // Searched in the store's list, so the terms in the dialog follow that list when it changes.
  const later = useReservations(({ reservations }) => replacedVisit(reservation, reservations.data));
  const question = reservation.replace_reservation_text;
  // Needs a question text, an active appointment and a start that is not past. An old link to a
  // visit that began an hour ago therefore opens no dialog.
  const isOffered = !empty(question) && isReservationActive(reservation) && !isReservationStartPast(KIV, reservation);

  useEffect(() => {
    // A link that is used up leads here by the sign-in.
    const { auth_mode, reason } = KIV.querystring;
    // Runs again when isOffered changes, so an open dialog closes if the appointment is no longer
    // active after a reload.
    setOpen(auth_mode === KIV.constants.AUTH_MODE_KEZ111 && isOffered && reason === "e_wait");
  }, [KIV, isOffered]);

  const close = () => {
    setOpen(false);
    // Answered once, whatever the answer and whatever becomes of it.
    endOfLink(KIV, ["reason"]);
  };
  // Closes before dispatching, so the dialog does not stay open with a clickable confirm button
  // while the swap runs.
  const replace = () => {
    close();
    dispatch(replaceAppointment(KIV, reservation));
  };
  // Dismissing the dialog through onClose counts as the answer no, just like the cancel button.
  return (
    <UiDialog
      open={open}
      title={t("KIV Reservation Print Replace Dialog Title")}
      describedBy={textId}
      onClose={close}
      closeButton={false}
      maxHeight="90vh"
    >
      <UiDialog.Content id={textId}>
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
        <UiText size="medium" dangerouslySetInnerHTML={question ?? ""} />
        <UiText size="medium">{swapTerms(KIV, reservation, later)}</UiText>
      </UiDialog.Content>
      <UiDialog.Footer>
        <UiButton type="light" onClick={close}>
          {t("KIV Reservation Print Replace Dialog Cancel Button Label")}
        </UiButton>
        <UiButton onClick={replace}>{t("KIV Reservation Print Replace Dialog Confirm Button Label")}</UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}
