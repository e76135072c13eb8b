import { t } from "../../../phrases/translator.ts";
import { addToCalendar } from "../../../records/appointment-files.ts";
import {
  isOnSiteReservation,
  isReservationCancelled,
  isReservationStartPast,
} from "../../../records/reservation-status.ts";
import { areaAddress } from "../detail/texts.ts";
import type { AppointmentAction } from "./action.ts";

export const calendar: AppointmentAction = {
  name: "calendar",
  place: "header",
  label: () => t("Kiv Download Agenda Attachment"),
  icon: "CalendarPlusLight",
  look: { type: "text" },
  // What is saved at a kiosk stays there.
  isShown: (KIV, reservation) =>
    !KIV.isKioskKiv() && !isReservationStartPast(KIV, reservation) && !isReservationCancelled(reservation),
  // Nobody goes to a visit by video, also where the clinic shows the address.
  run: ({ KIV, reservation }) =>
    addToCalendar(KIV, reservation, isOnSiteReservation(reservation) ? areaAddress(KIV, reservation) : ""),
};
