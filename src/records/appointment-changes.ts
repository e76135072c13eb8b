import { constants } from "../core/constants.ts";
import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { ChangeCheckResult, ChangeKind } from "../core/page/change-tracker.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { Id } from "../core/platform-data.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { pickKeys } from "../utilities/record-keys.ts";
import { escapeHtml } from "../utilities/text.ts";
import { trackCancellationAndReleasePrescription } from "./cancellation-side-effects.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { fetchUncachedReservation } from "./reservation-requests.ts";
import { isReservationCancelled, isReservationUserConfirmed } from "./reservation-status.ts";

export interface AppointmentReference {
  resid: Id;
}

export async function checkAppointmentChange(
  KIV: Kiv,
  { resid }: AppointmentReference,
  isMade: (now: ReservationFields) => boolean,
): Promise<ChangeCheckResult<ReservationFields> | undefined> {
  const response = await fetchUncachedReservation(KIV, resid);
  const reservation = response?.result === "OK" ? response.return : undefined;
  return reservation && { isMade: isMade(reservation), currentRecord: { ...reservation, resid } };
}

const SERVICE_AND_PATIENT_FIELDS = [
  "activityid",
  "idnumber",
  "memberid",
  "portal_memberid",
  "typologyTitle",
  "activityTitle",
] as const;
const ANALYTICS_FIELDS = ["insurance_title", "insuranceTitle", "areaTitle", "resourceName"] as const;
/**
 * `offerText` is added to the success message. It tells the patient that an offer of an earlier appointment stays
 * valid.
 */
type CancellationData = AppointmentReference & ReservationFields & { offerText?: string };

export const createCancellationData = (reservation: ReservationFields, offerText = ""): CancellationData => ({
  ...pickKeys(reservation, [...SERVICE_AND_PATIENT_FIELDS, ...ANALYTICS_FIELDS]),
  resid: reservation.resid ?? "",
  offerText,
});

export const cancellationChange: ChangeKind<CancellationData, ReservationFields> = {
  name: "cancellationChange",
  invalidates: "appointments",
  check: (KIV, appointment) => checkAppointmentChange(KIV, appointment, isReservationCancelled),
  getAlert(KIV, { offerText = "" }, { state, response }) {
    if (state !== "made") return {};
    const defaultMsg = t(KIV.isAdminLoggedIn() ? "Kiv Resource Cancel Success" : "Kiv Cancellation Arrived");
    return { msg: `${response?.msg || defaultMsg} ${offerText}`.trim(), ignoreTimeout: offerText !== "" };
  },
  onMade: trackCancellationAndReleasePrescription,
};

export const confirmationChange: ChangeKind<AppointmentReference, ReservationFields> = {
  name: "confirmationChange",
  invalidates: "appointments",
  check: (KIV, appointment) => checkAppointmentChange(KIV, appointment, isReservationUserConfirmed),
};

/**
 * The patient accepts an earlier appointment, which replaces the later one. The platform then empties the field
 * `replaceable_resid` of the earlier appointment. A refused offer is a cancelled appointment, so it does not count as
 * accepted.
 */
export const offerAcceptanceChange: ChangeKind<AppointmentReference, ReservationFields> = {
  name: "offerAcceptanceChange",
  invalidates: "appointments",
  check: (KIV, appointment) =>
    checkAppointmentChange(
      KIV,
      appointment,
      (reservation) => empty(reservation.replaceable_resid) && !isReservationCancelled(reservation),
    ),
};

type AppointmentStartFields = Pick<ReservationFields, "start_date" | "startTime">;

/** Returns the text that the patient keeps the later appointment, for a patient who refuses an earlier one. */
export const getKeptLaterAppointmentText = (
  KIV: Kiv,
  { start_date, startTime }: AppointmentStartFields = {},
): string =>
  start_date
    ? t("Wait Swap Stays", [formatAppointmentDateTime(KIV, start_date, startTime)])
    : t("Wait Swap Later Stays");

/** The patient refuses an offered earlier appointment. `laterAppointment` is the appointment that stays valid. */
export const offerRefusalChange: ChangeKind<
  AppointmentReference & { laterAppointment?: AppointmentStartFields | undefined },
  ReservationFields
> = {
  name: "offerRefusalChange",
  invalidates: "appointments",
  check: (KIV, appointment) => checkAppointmentChange(KIV, appointment, isReservationCancelled),
  // Replaces the platform's message, which would say that the patient's appointment was cancelled.
  getAlert: (KIV, { laterAppointment }, { state }) =>
    state === "made" ? { msg: `${t("Wait Swap Refused")} ${getKeptLaterAppointmentText(KIV, laterAppointment)}` } : {},
};

/** The doctor saves whether the patient came to the appointment. */
export const attendanceChange: ChangeKind<
  AppointmentReference & Pick<ReservationFields, "is_pending">,
  ReservationFields
> = {
  name: "attendanceChange",
  invalidates: "appointments",
  check: (KIV, appointment) =>
    checkAppointmentChange(KIV, appointment, ({ is_pending }) => String(is_pending) === String(appointment.is_pending)),
  getAlert: (_, { is_pending }, { state }) =>
    state === "made"
      ? { msg: t(is_pending === constants.RES_NO_SHOW ? "Kiv Visit Missed Stored" : "Kiv Visit Held Stored") }
      : {},
};

/**
 * Alerts about requests to the clinic. They stay until the user closes them, because no page of the app lists these
 * requests.
 */
export const requestToClinicAlerts = {
  made: (): AlertOptions => ({ type: "success", msg: t("Deferred Email Success"), ignoreTimeout: true }),
  unknown: (): AlertOptions => ({ type: "warning", msg: t("Deferred Request Unanswered"), ignoreTimeout: true }),
};

/**
 * A request that the clinic's staff handle. The app cannot check whether it has arrived. If staff send it for a
 * patient, the alert contains the patient's name.
 */
export const requestToClinicChange: ChangeKind<{ patient?: string | undefined; requests?: object[] }> = {
  name: "requestToClinicChange",
  check: async () => ({}),
  getAlert(_KIV, { patient }, { state }) {
    if (state !== "made" && state !== "unknown") return {};
    const alert = requestToClinicAlerts[state]();
    return patient ? { ...alert, msg: `${escapeHtml(patient)}: ${alert.msg}` } : alert;
  },
};
