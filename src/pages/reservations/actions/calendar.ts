import { addToCalendar } from "../../../records/calendar-and-wallet.ts";
import {
  isOnSiteReservation,
  isReservationCancelled,
  isReservationStartPast,
} from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { areaAddress } from "../detail/appointment-detail-texts.ts";
import type { AppointmentAction } from "./appointment-action.ts";

export const calendarAction: AppointmentAction = {
  name: "calendar",
  place: "header",
  label: () => t("Kiv Download Agenda Attachment"),
  icon: "CalendarPlusLight",
  buttonStyle: { type: "text" },
  // Hides the button on a kiosk, because the calendar file would stay on the device.
  isShown: (KIV, reservation) =>
    !KIV.isKioskKiv() && !isReservationStartPast(KIV, reservation) && !isReservationCancelled(reservation),
  // Adds no address to a phone or video appointment, even if the clinic shows the address in the app.
  run: ({ KIV, reservation }) =>
    addToCalendar(KIV, reservation, isOnSiteReservation(reservation) ? areaAddress(KIV, reservation) : ""),
};
