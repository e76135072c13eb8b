import { useEffect, useId, useState } from "react";
import { removeLinkParameters } from "../../../core/navigation/page-url.ts";
import { UiButton, UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { getEarlierAppointmentTermsText } from "../../../records/earlier-appointment-terms.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationActive, isReservationStartPast } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { findReplaceableReservation } from "../appointment-texts.ts";
import { useReservationsDispatch, useReservationsState } from "../store.ts";
import { replaceAppointment } from "../thunks.ts";

/**
 * Asks whether an offered earlier slot should replace the later appointment. Opens for patients who follow the clinic's
 * link to the offer.
 */
export function AcceptOfferDialog({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const [open, setOpen] = useState(false);
  const textId = useId();
  const laterReservation = useReservationsState(({ reservations }) =>
    findReplaceableReservation(reservation, reservations.data),
  );
  const questionText = reservation.replace_reservation_text;
  const isOfferValid =
    !empty(questionText) && isReservationActive(reservation) && !isReservationStartPast(KIV, reservation);

  useEffect(() => {
    // Reads the parameters of the clinic's link. They are still in the URL if the patient had to sign in first.
    const { auth_mode, reason } = KIV.querystring;
    setOpen(auth_mode === KIV.constants.AUTH_MODE_KEZ111 && isOfferValid && reason === "e_wait");
  }, [KIV, isOfferValid]);

  const close = () => {
    setOpen(false);
    // Removes the parameter from the URL, so that the dialog does not open again after a reload.
    removeLinkParameters(KIV, ["reason"]);
  };
  const acceptOffer = () => {
    close();
    dispatch(replaceAppointment(KIV, reservation));
  };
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
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
        <UiText size="medium" dangerouslySetInnerHTML={questionText ?? ""} />
        <UiText size="medium">{getEarlierAppointmentTermsText(KIV, reservation, laterReservation)}</UiText>
      </UiDialog.Content>
      <UiDialog.Footer>
        <UiButton type="light" onClick={close}>
          {t("KIV Reservation Print Replace Dialog Cancel Button Label")}
        </UiButton>
        <UiButton onClick={acceptOffer}>{t("KIV Reservation Print Replace Dialog Confirm Button Label")}</UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}
