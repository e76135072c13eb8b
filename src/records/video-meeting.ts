import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { createRequestContext, invalidateData } from "../core/page/request-context.ts";
import { openUrlWhenReady } from "../services/open-url-when-ready.ts";
import { t } from "../translations/translator.ts";
import { sleep } from "../utilities/promises.ts";
import { isWebOrAppUrl } from "../utilities/url-checks.ts";
import { getAppointmentNameWithTime } from "./appointment-name.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { fetchUncachedReservation } from "./reservation-requests.ts";
import { isReservationCancelled } from "./reservation-status.ts";

/**
 * The app checks the appointment for at most this time before it opens the meeting, because the other person is waiting
 * in front of the camera.
 */
const MEETING_CHECK_TIMEOUT_MS = 4000;

/**
 * Returns the reason why the meeting does not take place today. Returns undefined if it does, even at another time of
 * the day.
 */
function getMeetingRefusalText(
  KIV: Kiv,
  shownAppointment: ReservationFields,
  currentAppointment: ReservationFields,
): string | undefined {
  if (isReservationCancelled(currentAppointment)) return t("Kiv Cancelled Meanwhile");
  if (!currentAppointment.start_date || currentAppointment.start_date === shownAppointment.start_date) return undefined;
  const rescheduledText = t(KIV.isAdminLoggedIn() ? "Kiv Admin Move Arrived" : "Kiv Move Arrived");
  return `${rescheduledText} ${formatAppointmentDateTime(KIV, currentAppointment.start_date, currentAppointment.startTime)}`;
}

/**
 * Opens the video meeting, unless the appointment was cancelled or moved to another day since the page was loaded. Also
 * opens it if this cannot be checked. Returns whether the appointment takes place.
 */
export async function openVideoMeeting(
  KIV: Kiv,
  shownAppointment: ReservationFields,
  urlField: "meeting_join_url" | "meeting_start_url",
  openOnPhone?: (url: string) => void,
): Promise<boolean> {
  const requestContext = createRequestContext(KIV, { subjectName: getAppointmentNameWithTime(KIV, shownAppointment) });
  let refusal: string | undefined;
  const findMeetingUrl = async () => {
    const response = await Promise.race([
      fetchUncachedReservation(KIV, shownAppointment.resid ?? ""),
      sleep(MEETING_CHECK_TIMEOUT_MS),
    ]);
    const currentAppointment = (response?.result === "OK" && response.return) || shownAppointment;
    refusal = getMeetingRefusalText(KIV, shownAppointment, currentAppointment);
    const meetingUrl = currentAppointment[urlField] || shownAppointment[urlField];
    return !refusal && isWebOrAppUrl(meetingUrl) ? meetingUrl : undefined;
  };
  await openUrlWhenReady(KIV, findMeetingUrl, openOnPhone);
  if (!refusal) return true;
  invalidateData(KIV, "appointments");
  requestContext.notify({ type: "warning", msg: refusal });
  return false;
}
