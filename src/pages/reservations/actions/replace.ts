import { t } from "../../../phrases/translator.ts";
import { givenUpText } from "../../../records/refund.ts";
import { isOnlyOffered, isReservationStartPast } from "../../../records/reservation-status.ts";
import { textOfMarkup } from "../../../utilities/text.ts";
import { replacedVisit } from "../appointment-texts.ts";
import { replaceAppointment } from "../operations.ts";
import type { AppointmentAction } from "./action.ts";

/** Takes the earlier time, and gives up the later visit in whose place it is offered. */
export const replace: AppointmentAction = {
  name: "replace",
  place: "offer",
  label: () => t("KIV Reservation Print Replace Dialog Confirm Button Label"),
  isShown: (KIV, reservation) => isOnlyOffered(reservation) && !isReservationStartPast(KIV, reservation),
  note(KIV, reservation, { reservations }) {
    const later = replacedVisit(reservation, reservations.data);
    const question = textOfMarkup(reservation.replace_reservation_text ?? "");
    return [question, later && givenUpText(KIV, later)].filter(Boolean).join(" ");
  },
  run: ({ KIV, reservation, dispatch }) => void dispatch(replaceAppointment(KIV, reservation)),
};
