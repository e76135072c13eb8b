import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Id } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { fetchUncachedReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { updateRescheduling } from "./list-reducers.ts";
import { isRescheduledAppointmentInStorage } from "./rescheduling.ts";

export type ReschedulingStatus = "movable" | "ended" | "unknown";

/**
 * Fetches and saves the appointment that is being moved, because it may have changed in another window. If the
 * appointment can no longer be moved, opens its page and returns "ended". Returns "unknown" if the request fails.
 */
export async function refreshOrAbortRescheduling(KIV: Kiv, resid: Id, userid?: Id): Promise<ReschedulingStatus> {
  const route = KIV.getCurrentRoute();
  const response = await fetchUncachedReservation(KIV, resid);
  if (!response || response.result === "EXCEPTION" || response.exception === NO_RESPONSE_EXCEPTION) return "unknown";
  // Does nothing if the user has opened another page, or if the session has expired.
  if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return "ended";
  const { return: reservation } = response;
  // Staff have their own permissions, and find appointments with another request.
  const isStaff = KIV.isAdminLoggedIn();
  if (response.result !== "OK" || !reservation)
    return isStaff && isRescheduledAppointmentInStorage(KIV, resid) ? "movable" : abortRescheduling(KIV, response.msg);
  if (isReservationCancelled(reservation)) return abortRescheduling(KIV, t("Kiv Move Cancelled"), { resid, userid });
  if (isStaff && empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations")))
    return abortRescheduling(KIV, t("Kiv Move Not Allowed"), { resid, userid });
  if (!isStaff && empty(reservation.is_reschedulable))
    return abortRescheduling(KIV, t("Kiv Move Too Late"), { resid, userid });
  const prevReservation = { ...reservation, resid };
  KIV.localStorage.set("rescheduleReservation", prevReservation);
  const { store } = KIV.AvailabilitiesApp;
  const isInShownList = String(store?.getState().querystring.reservationid) === String(resid);
  if (isInShownList) store?.dispatch(updateRescheduling({ prevReservation }));
  return "movable";
}

interface AppointmentRouteIds {
  resid: Id;
  userid?: Id | undefined;
}

function abortRescheduling(KIV: Kiv, msg?: string, appointment?: AppointmentRouteIds): "ended" {
  KIV.clearResponseCacheItemsByJsonFn("reservations");
  openAppointmentAfterRescheduling(KIV, { type: "warning", msg }, appointment);
  return "ended";
}

/**
 * Opens the page of the appointment, or the list of all appointments. Replaces this page in the browser's history,
 * because there is nothing left to do here.
 */
export function openAppointmentAfterRescheduling(
  KIV: Kiv,
  alert: AlertOptions,
  appointment?: AppointmentRouteIds,
): void {
  // Goes back if the appointment's page is the previous one. Otherwise that page would be in the history twice, and the
  // back button would seem to do nothing.
  const { isFromList } = window.history.state ?? {};
  if (
    isFromList &&
    appointment &&
    `${KIV.getLastPageRoute()}/`.includes(`/print/${encodePathSegment(appointment.resid)}/`)
  ) {
    KIV.once("subapp:start", () => KIV.execute("KIV:alert", alert));
    window.history.back();
    return;
  }
  KIV.navigate("", { trigger: false, replace: true });
  if (appointment)
    KIV.goToPrintReservation(appointment.resid, empty(appointment.userid) ? undefined : appointment.userid, alert);
  else KIV.goToMyReservations(undefined, alert);
}
