/*
 * Describes the move of an appointment to another slot as a kind of change. `createRescheduleData`
 * records the old appointment and the chosen slot. `rescheduleChange` later compares a reservation
 * with that slot, and turns the outcome into the alert for the user.
 */
import type { ChangeKind } from "../core/page/change-tracker.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import type { WindowValues } from "../core/storage/stored-values.ts";
import { type AppointmentReference, checkAppointmentChange } from "../records/appointment-changes.ts";
import { getAppointmentName } from "../records/appointment-name.ts";
import {
  type AppointmentSlot,
  addNewTimeToMsg,
  getNotRescheduledText,
  isAppointmentAtSlot,
} from "../records/rescheduled-appointment.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { t } from "../translations/translator.ts";
import { pickKeys } from "../utilities/record-keys.ts";
import { SLOT_TAKEN_EXCEPTIONS } from "./slot.ts";

export interface RescheduleData extends AppointmentReference {
  /** The appointment before it was moved, with the fields that the messages need. */
  from: ReservationFields;
  to: AppointmentSlot;
}

export interface RescheduleResponse extends ResponseEnvelope {
  additional_return?: {
    reservations?: Record<string, (ReservationFields & { msg?: string }) | undefined>;
    checkin?: WindowValues["last_reservation_modified_checkin_configs"];
    kiv_configurations?: WindowValues["last_reservation_modified_kiv_configurations"];
  };
}

/**
 * These three lists decide what survives of the old appointment. A field that an alert needs from
 * `from` has to be listed here, or it is missing when the alert is built.
 */
const SAVED_SERVICE_FIELDS = [
  "typologyTitle",
  "activity_web_title",
  "activityTitle",
  "memberid",
  "portal_memberid",
] as const;
const SAVED_PATIENT_FIELDS = ["social_name", "fname", "lname", "lname2", "lname_2", "birthday"] as const;
const SAVED_SLOT_FIELDS = ["start_date", "startTime", "resourceid"] as const;

/**
 * An appointment without an id gets an empty `resid`, not undefined.
 */
export const createRescheduleData = (from: ReservationFields, to: AppointmentSlot): RescheduleData => ({
  resid: from.resid ?? "",
  from: pickKeys(from, [...SAVED_SERVICE_FIELDS, ...SAVED_PATIENT_FIELDS, ...SAVED_SLOT_FIELDS]),
  to,
});

export const rescheduleChange: ChangeKind<RescheduleData, ReservationFields> = {
  name: "rescheduleChange",
  invalidates: "appointments",
  check: (KIV, appointment) =>
    checkAppointmentChange(KIV, appointment, (reservation) => isAppointmentAtSlot(reservation, appointment.to)),
  getAlert(KIV, { resid, from, to }, { state, response, currentRecord }, isStillOnPage) {
    // Comes before the test for a taken slot, so a known current record leads to the text about
    // that record even if the response also has such an exception.
    if (state === "notMade" && currentRecord) return { msg: getNotRescheduledText(KIV, currentRecord, from) };
    if (SLOT_TAKEN_EXCEPTIONS.includes(response?.exception))
      return { type: "warning", msg: t("Kiv Slot Already Taken") };
    if (state !== "made") return {};
    // The response may be missing or lack this appointment. The alert then relies on the saved
    // fields and the current record.
    const rescheduledAppointment = (response as RescheduleResponse | undefined)?.additional_return?.reservations?.[
      resid
    ];
    // Later sources win: the chosen slot replaces the old time, and the platform's own data
    // replaces both.
    const appointment = { ...from, ...to, ...currentRecord, ...rescheduledAppointment };
    const defaultMsg = t(KIV.isAdminLoggedIn() ? "Kiv Admin Move Arrived" : "Kiv Move Arrived");
    // Uses `||`, so an empty message also falls through to the next source.
    const msg = rescheduledAppointment?.msg || response?.msg || defaultMsg;
    // Patients see the new time on the page of the appointment. Staff return to a list of many appointments, so their
    // message contains the new time.
    const isNewTimeVisible = isStillOnPage && !KIV.isAdminLoggedIn();
    return {
      msg: isNewTimeVisible ? msg : addNewTimeToMsg(KIV, appointment, msg),
      name: getAppointmentName(KIV, appointment),
    };
  },
};
