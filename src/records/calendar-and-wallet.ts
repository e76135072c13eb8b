import type { Kiv } from "../core/kiv.ts";
import { openUrlInThisWindow } from "../core/navigation/leave-page.ts";
import { TokenService } from "../core/requests/token-service.ts";
import { t } from "../translations/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { downloadFile as saveFile } from "../utilities/download-file.ts";
import { objectToQueryString } from "../utilities/query.ts";
import { getServiceName } from "../utilities/service-name.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getPatientNameForStaffAndFamilies } from "./reservation-patient.ts";
import { getReservationEndDate, getReservationStartDate, isOnSiteReservation } from "./reservation-status.ts";

/**
 * Splits a portal's appointment id, such as "7@clinic", because the platform needs the clinic separately. Otherwise
 * returns the whole id and the app's own clinic.
 */
function splitAppointmentId(KIV: Kiv, { resid }: ReservationFields): [id: string, clinic: string] {
  const parts = String(resid ?? "").split("@");
  const [id = "", clinicName = ""] = parts;
  return KIV.config.isPortalInstance() && parts.length === 2
    ? [id, clinicName]
    : [String(resid ?? ""), KIV.getDbName()];
}

/** Uses exact dates with a time zone, so that the phone shows the right time in every zone. */
export function getCalendarEventFields(KIV: Kiv, reservation: ReservationFields, location: string) {
  const { areaTitle, resourceName } = reservation;
  // Remote appointments have no location, so their title contains the service.
  const title =
    areaTitle && isOnSiteReservation(reservation) ? `${t("Reservation")} ${areaTitle}` : getServiceName(reservation);
  // Adds the patient, because two children may have similar appointments on the same day.
  const patient = getPatientNameForStaffAndFamilies(KIV, reservation);
  return {
    title: [title, patient].filter(Boolean).join(" · "),
    location,
    notes: resourceName ? `${t("Reservation")} ${t("With")} ${resourceName}` : "",
    startDate: getReservationStartDate(KIV, reservation),
    endDate: getReservationEndDate(KIV, reservation),
  };
}

/** The downloaded file stays in memory for this time. By then, every browser has saved it. */
const OBJECT_URL_LIFETIME_MS = 60_000;

async function downloadCalendarFile(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const { GET_TOKEN_ENTITY_RESERVATION, GET_TOKEN_RESERVATIONS_ICS, AUTH_MODE_KEZ111 } = KIV.constants;
  const [id, clinicName] = splitAppointmentId(KIV, reservation);
  const { token } = await TokenService(KIV, GET_TOKEN_ENTITY_RESERVATION, id, GET_TOKEN_RESERVATIONS_ICS);
  const query = objectToQueryString({ dbName: KIV.getDbName(), target_dbName: clinicName, token });
  const mode = KIV.isFromKEZ111() ? `&auth_mode=${AUTH_MODE_KEZ111}` : "";
  const fileUrl = `${KIV.config.getAccessPointConfig("token")?.ics}&${query}${mode}`;
  // Downloads with `fetch`, because an error would replace the app if the browser opened the URL.
  const response = await fetch(fileUrl).catch((failure) => {
    const isOnAnotherServer = new URL(fileUrl, location.href).origin !== location.origin;
    if (!isOnAnotherServer || !navigator.onLine) throw failure;
  });
  if (!response) {
    // Opens the URL after all, because another server may not allow `fetch`.
    openUrlInThisWindow(fileUrl);
    return;
  }
  // Removes empty lines before the calendar, which some servers send.
  const file = (await response.text()).trimStart();
  if (!response.ok || !file.startsWith("BEGIN:VCALENDAR")) throw new Error("The clinic gave no calendar file");
  const url = URL.createObjectURL(new Blob([file], { type: "text/calendar" }));
  saveFile(url, "appointment.ics");
  setTimeout(() => URL.revokeObjectURL(url), OBJECT_URL_LIFETIME_MS);
}

/**
 * In the phone app, opens the phone's calendar with a new event. In a browser, downloads a calendar file, and rejects
 * if the file cannot be loaded.
 */
export async function addToCalendar(KIV: Kiv, reservation: ReservationFields, location: string): Promise<void> {
  if (!isMobileApp(true)) return downloadCalendarFile(KIV, reservation);
  // Ignores errors, because the user sees in the phone's calendar whether the event was saved.
  await KIV.bridge.calendar.createInteractively(getCalendarEventFields(KIV, reservation, location)).catch(KIV.log);
}

/**
 * The endpoint expects the appointment's id also as `token`, and the appointment's clinic as `dbName` and as
 * `target_dbName`.
 */
function getWalletPassUrl(KIV: Kiv, reservation: ReservationFields): string {
  const [id, clinicName] = splitAppointmentId(KIV, reservation);
  const scheme = KIV.config.isSecureConnection() || isMobileApp(true) ? "https" : "http";
  const query = objectToQueryString({
    service: "reservation",
    fn: "getWalletPass",
    token: id,
    resid: id,
    target_dbName: clinicName,
    dbName: clinicName,
    ...(KIV.isFromKEZ111() && { auth_mode: KIV.constants.AUTH_MODE_KEZ111 }),
  });
  return `${scheme}://${KIV.config.get("hostname")}/token.php?${query}`;
}

export async function addToWallet(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const url = getWalletPassUrl(KIV, reservation);
  if (!isMobileApp(true) || KIV.config.isAndroidDevice()) {
    KIV.bridge.openInSystem(url);
    return;
  }
  try {
    await KIV.bridge.wallet.addPass(url);
  } catch (failure) {
    KIV.log(failure);
    await KIV.bridge.dialogs.alert({ message: t("Kiv Wallet Unavailable"), button: t("OK") });
  }
}
