import type { Kiv } from "../core/kiv.ts";
import { invalidateData } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { getAppointmentSubjectKey } from "../records/appointment-subject.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { fetchUncachedReservation } from "../records/reservation-requests.ts";
import { t } from "../translations/translator.ts";
import { isSameStartTime } from "../utilities/clock.ts";
import { runWithLoadingMask } from "./run-with-loading-mask.ts";

/**
 * Fetches an appointment again before an important action, because the shown appointment may be hours old. Returns
 * undefined after an error of which the user has already been notified. Shows a loading mask unless the button has a
 * spinner.
 */
export async function refetchAppointment(
  KIV: Kiv,
  resid: Id,
  hasButtonSpinner = false,
): Promise<ReservationFields | undefined> {
  const fetchAppointment = () => fetchUncachedReservation(KIV, resid, { preventThrowException: true });
  const response = await (hasButtonSpinner ? fetchAppointment() : runWithLoadingMask(KIV, fetchAppointment));
  if (response?.result === "OK" && response.return) return { ...response.return, resid };
  if (response && response.exception !== NO_RESPONSE_EXCEPTION) {
    const msg = response.msg || t("Something Went Wrong");
    KIV.execute("KIV:alert", { type: "danger", msg, subject: getAppointmentSubjectKey(resid) });
    // Refreshes the lists, because the clinic may have deleted the appointment.
    invalidateData(KIV, "appointments");
  }
  return undefined;
}

/** Whether the appointment still has the start time and the approval status that the user has seen. */
export const hasSameStartAndStatus = (shown: ReservationFields, current: ReservationFields): boolean =>
  isSameStartTime(shown, current) && String(shown.is_pending) === String(current.is_pending);
