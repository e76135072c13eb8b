import type { Kiv } from "../../../core/kiv.ts";
import { leaveTo } from "../../../core/navigation/leave-page.ts";
import { TokenService } from "../../../core/requests/token-service.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationEndDate,
  getReservationStartDate,
  isReservationCancelled,
  isReservationStartPast,
} from "../../../records/reservation-status.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { objectToQueryString } from "../../../utilities/query.ts";
import { areaAddress } from "../detail/texts.ts";
import type { AppointmentAction } from "./action.ts";

/** Exact moments, so that the phone shows the visit rightly in whatever zone it is, before and after a clock change. */
export function calendarEvent(KIV: Kiv, reservation: ReservationFields) {
  const { areaTitle, resourceName } = reservation;
  return {
    title: areaTitle ? `${t("Reservation")} ${areaTitle}` : "",
    location: areaAddress(KIV, reservation),
    notes: resourceName ? `${t("Reservation")} ${t("With")} ${resourceName}` : "",
    startDate: getReservationStartDate(KIV, reservation),
    endDate: getReservationEndDate(KIV, reservation),
  };
}

async function downloadFile(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const { GET_TOKEN_ENTITY_RESERVATION, GET_TOKEN_RESERVATIONS_ICS, AUTH_MODE_KEZ111 } = KIV.constants;
  const [id = ""] = String(reservation.resid ?? "").split("@");
  const { token } = await TokenService(KIV, GET_TOKEN_ENTITY_RESERVATION, id, GET_TOKEN_RESERVATIONS_ICS);
  const query = objectToQueryString({
    dbName: KIV.getDbName(),
    target_dbName: KIV.getDBNameById(reservation.resid ?? ""),
    token,
  });
  const mode = KIV.isFromKEZ111() ? `&auth_mode=${AUTH_MODE_KEZ111}` : "";
  leaveTo(`${KIV.config.getAccessPointConfig("token")?.ics}&${query}${mode}`);
}

export const calendar: AppointmentAction = {
  name: "calendar",
  place: "header",
  label: () => t("Kiv Download Agenda Attachment"),
  icon: "CalendarPlusLight",
  look: { type: "text" },
  isShown: (KIV, reservation) => !isReservationStartPast(KIV, reservation) && !isReservationCancelled(reservation),
  async run({ KIV, reservation }) {
    if (!isMobileApp(true)) return downloadFile(KIV, reservation);
    // Whoever closes the phone's editor without saving has seen what happened.
    await KIV.bridge.calendar.createInteractively(calendarEvent(KIV, reservation)).catch(KIV.log);
  },
};
