import type { Kiv } from "../core/kiv.ts";
import { invalidateData } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { NO_RESPONSE } from "../core/requests/requests.ts";
import { getAppointmentSubject } from "../records/appointment-subject.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { fetchLatestReservation } from "../records/reservation-requests.ts";
import { t } from "../translations/translator.ts";
import { isSameStartTime } from "../utilities/clock.ts";
import { runWithLoadingMask } from "./run-with-loading-mask.ts";

/**
 * Fetches an appointment again before an important action, because a list may be hours old. Returns undefined after an
 * error, of which the user has been told. Shows a loading mask unless the button has a spinner.
 */
export async function fetchCurrentAppointment(
  KIV: Kiv,
  resid: Id,
  hasBusyButton = false,
): Promise<ReservationFields | undefined> {
  const fetchAppointment = () => fetchLatestReservation(KIV, resid, { preventThrowException: true });
  const response = await (hasBusyButton ? fetchAppointment() : runWithLoadingMask(KIV, fetchAppointment));
  if (response?.result === "OK" && response.return) return { ...response.return, resid };
  if (response && response.exception !== NO_RESPONSE) {
    const msg = response.msg || t("Something Went Wrong");
    KIV.execute("KIV:alert", { type: "danger", msg, subject: getAppointmentSubject(resid) });
    // Refreshes the lists, because the clinic may have deleted the appointment.
    invalidateData(KIV, "appointments");
  }
  return undefined;
}

/** Whether the appointment's start and its approval are the same as the user has seen them. */
export const hasSameStartAndStatus = (shown: ReservationFields, current: ReservationFields): boolean =>
  isSameStartTime(shown, current) && String(shown.is_pending) === String(current.is_pending);
