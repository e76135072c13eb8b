/*
 * Offers the patient an earlier slot while the offer is unaccepted and its start is not past. The
 * note joins the clinic's question, the terms of the exchange and an expiry hint, and a click
 * dispatches `replaceAppointment`.
 */
import { getEarlierAppointmentTermsText } from "../../../records/earlier-appointment-terms.ts";
import { isReservationStartPast, isUnacceptedOffer } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { getTextFromHtml } from "../../../utilities/text.ts";
import { findReplaceableReservation } from "../appointment-texts.ts";
import { replaceAppointment } from "../thunks.ts";
import type { AppointmentAction } from "./appointment-action.ts";
import { refuseOfferAction } from "./refuse-offer.tsx";

/** Accepts an earlier slot and cancels the later appointment that it replaces. */
export const acceptOfferAction: AppointmentAction = {
  name: "replace",
  place: "offer",
  label: () => t("KIV Reservation Print Replace Dialog Confirm Button Label"),
  isShown: (KIV, reservation) => isUnacceptedOffer(reservation) && !isReservationStartPast(KIV, reservation),
  note(KIV, reservation, { reservations }) {
    const questionText = getTextFromHtml(reservation.replace_reservation_text ?? "");
    const terms = getEarlierAppointmentTermsText(
      KIV,
      reservation,
      findReplaceableReservation(reservation, reservations.data),
    );
    // Says that the offer lapses only if the patient has no button to refuse it.
    const expiryText = refuseOfferAction.isShown(KIV, reservation) ? "" : t("Kiv Offer Lapses");
    // Drops empty parts first, so that no stray spaces remain between the others.
    return [questionText, terms, expiryText].filter(Boolean).join(" ");
  },
  run: ({ KIV, reservation, dispatch }) => void dispatch(replaceAppointment(KIV, reservation)),
};
