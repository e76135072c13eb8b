/*
 * Accepts an offered time in place of the later visit. The note explains the consequences beside
 * the button, because a click dispatches the replacement without a further question here.
 */
import { t } from "../../../phrases/translator.ts";
import { isOnlyOffered, isReservationStartPast } from "../../../records/reservation-status.ts";
import { swapTerms } from "../../../records/swap-terms.ts";
import { textOfMarkup } from "../../../utilities/text.ts";
import { replacedVisit } from "../appointment-texts.ts";
import { replaceAppointment } from "../operations.ts";
import type { AppointmentAction } from "./action.ts";
import { refuse } from "./refuse.tsx";

/** Takes the earlier time, and gives up the later visit in whose place it is offered. */
export const replace: AppointmentAction = {
  name: "replace",
  place: "offer",
  label: () => t("KIV Reservation Print Replace Dialog Confirm Button Label"),
  isShown: (KIV, reservation) => isOnlyOffered(reservation) && !isReservationStartPast(KIV, reservation),
  // Joins up to three sentences and drops the empty ones. The sentence about the offer lapsing
  // appears only when the refuse button is hidden, because doing nothing is then the alternative
  // to accepting.
  note(KIV, reservation, { reservations }) {
    const question = textOfMarkup(reservation.replace_reservation_text ?? "");
    const terms = swapTerms(KIV, reservation, replacedVisit(reservation, reservations.data));
    const lapse = refuse.isShown(KIV, reservation) ? "" : t("Kiv Offer Lapses");
    return [question, terms, lapse].filter(Boolean).join(" ");
  },
  // Discards the result of the dispatch, so the caller of run cannot wait for the replacement or
  // catch its failure.
  run: ({ KIV, reservation, dispatch }) => void dispatch(replaceAppointment(KIV, reservation)),
};
