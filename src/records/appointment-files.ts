import type { Kiv } from "../core/kiv.ts";
import { TokenService } from "../core/requests/token-service.ts";
import { t } from "../phrases/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { objectToQueryString } from "../utilities/query.ts";
import { saveFile } from "../utilities/save-file.ts";
import { serviceName } from "../utilities/service-name.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { patientInQuestion } from "./reservation-patient.ts";
import { getReservationEndDate, getReservationStartDate, isOnSiteReservation } from "./reservation-status.ts";

/** An appointment in the calendar and the wallet of a device. */

/** On a portal the id names the clinic too, which the platform wants to know apart. */
function idAndClinic(KIV: Kiv, { resid }: ReservationFields): [id: string, clinic: string] {
  const parts = String(resid ?? "").split("@");
  const [id = "", clinic = ""] = parts;
  return KIV.config.isPortalInstance() && parts.length === 2 ? [id, clinic] : [String(resid ?? ""), KIV.getDbName()];
}

/** Exact moments, so that the phone shows the visit rightly in whatever zone it is, before and after a clock change. */
export function calendarEvent(KIV: Kiv, reservation: ReservationFields, location: string) {
  const { areaTitle, resourceName } = reservation;
  // A video visit is nowhere, and would have no name.
  const title =
    areaTitle && isOnSiteReservation(reservation) ? `${t("Reservation")} ${areaTitle}` : serviceName(reservation);
  // Two children's visits on one day would look alike.
  const patient = patientInQuestion(KIV, reservation);
  return {
    title: [title, patient].filter(Boolean).join(" · "),
    location,
    notes: resourceName ? `${t("Reservation")} ${t("With")} ${resourceName}` : "",
    startDate: getReservationStartDate(KIV, reservation),
    endDate: getReservationEndDate(KIV, reservation),
  };
}

/** By then every browser has taken the file over. */
const SAVING_MS = 60_000;

async function downloadFile(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const { GET_TOKEN_ENTITY_RESERVATION, GET_TOKEN_RESERVATIONS_ICS, AUTH_MODE_KEZ111 } = KIV.constants;
  const [id, clinic] = idAndClinic(KIV, reservation);
  const { token } = await TokenService(KIV, GET_TOKEN_ENTITY_RESERVATION, id, GET_TOKEN_RESERVATIONS_ICS);
  const query = objectToQueryString({ dbName: KIV.getDbName(), target_dbName: clinic, token });
  const mode = KIV.isFromKEZ111() ? `&auth_mode=${AUTH_MODE_KEZ111}` : "";
  // Opened as an address, a refusal or a failure would stand in the app's place.
  const answer = await fetch(`${KIV.config.getAccessPointConfig("token")?.ics}&${query}${mode}`);
  const file = await answer.text();
  if (!answer.ok || !file.startsWith("BEGIN:VCALENDAR")) throw new Error("The clinic gave no calendar file");
  const address = URL.createObjectURL(new Blob([file], { type: "text/calendar" }));
  saveFile(address, "appointment.ics");
  setTimeout(() => URL.revokeObjectURL(address), SAVING_MS);
}

/** Rejects when the calendar file cannot be had. */
export async function addToCalendar(KIV: Kiv, reservation: ReservationFields, location: string): Promise<void> {
  if (!isMobileApp(true)) return downloadFile(KIV, reservation);
  // Whoever closes the phone's editor without saving has seen what happened.
  await KIV.bridge.calendar.createInteractively(calendarEvent(KIV, reservation, location)).catch(KIV.log);
}

/** The endpoint takes the appointment's id as its token, and the appointment's clinic in both places. */
function passAddress(KIV: Kiv, reservation: ReservationFields): string {
  const [id, clinic] = idAndClinic(KIV, reservation);
  const scheme = KIV.config.isSecureConnection() || isMobileApp(true) ? "https" : "http";
  const query = objectToQueryString({
    service: "reservation",
    fn: "getWalletPass",
    token: id,
    resid: id,
    target_dbName: clinic,
    dbName: clinic,
    ...(KIV.isFromKEZ111() && { auth_mode: KIV.constants.AUTH_MODE_KEZ111 }),
  });
  return `${scheme}://${KIV.config.get("hostname")}/token.php?${query}`;
}

export async function addToWallet(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const address = passAddress(KIV, reservation);
  if (!isMobileApp(true) || KIV.config.isAndroidDevice()) {
    KIV.bridge.openInSystem(address);
    return;
  }
  try {
    await KIV.bridge.wallet.addPass(address);
  } catch (failure) {
    KIV.log(failure);
    await KIV.bridge.dialogs.alert({ message: t("Kiv Wallet Unavailable"), button: t("OK") });
  }
}
