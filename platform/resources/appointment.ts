import { getDbNameOfLocation, isPortal } from "../demo/portal-clinics.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { WallSeconds } from "../kernel/time.ts";

/** Status of an appointment, with the platform's numbers (`is_pending`). */
export const appointmentStatus = {
  approved: 0,
  toApprove: 1,
  confirmed: 2,
  cancelledByPatient: 3,
  cancelledByClinic: 4,
  completed: 5,
  noShow: 6,
} as const;

/**
 * Status of the payment (`payment_status`). It is null for appointments without a payment, for example if the patient
 * will pay at the clinic.
 */
export const paymentStatus = {
  pending: 0,
  submitted: 1,
  verified: 2,
  refunded: 3,
  refundSubmitted: 4,
  authorised: 5,
} as const;

export interface Appointment {
  /** Id of the appointment. In a portal it ends with the clinic's name: "7003@clinic_verona". */
  resid: string;
  userid: string;
  activityid: string;
  resourceid: string;
  areaid: string;
  insuranceid: string;
  start: WallSeconds;
  end: WallSeconds;
  is_pending: number;
  payment_status: number | null;
  payment_method: string;
  /**
   * How the patient has paid: 2 to 6 mean a payment at the clinic, for example 5 for cash. 0 if the patient has paid
   * online or not at all.
   */
  payment_mode: number;
  /** Unix seconds of the booking. */
  created: number;
  /**
   * Unix seconds of the payment. Undefined if the appointment is unpaid, and for paid demo appointments, which use
   * `created` instead.
   */
  paidAt?: number;
  creatorid: string;
  legacyid: string;
  /** Id in the clinic's own system, for appointments that can be changed only with this id. Empty for all others. */
  reserved_legacyid: string;
  checked_in: string;
  checked_out: string;
  /** How patients cancel: 0 immediately, 1 not at all, 2 by a request to the clinic. */
  deferred_cancel_enabled: 0 | 1 | 2;
  bundle_setid: string;
  couponid: string;
  /** Id of the doctor for whose earlier slots the patient is on the waiting list. Empty if not waiting. */
  waiting_list: string;
  /**
   * Id of the patient's later appointment, which this earlier one can replace. Set for patients from the waiting list.
   */
  replaceable_resid: string;
  /** Status of a video appointment: 0 not started, 1 started, 2 ended, 3 the patient is waiting. */
  meeting_status: 0 | 1 | 2 | 3;
  summary: string;
  cancel_reason: string;
  /**
   * Values from the booking form: answers to questions, prescription, contacts and the number of the insurance card.
   */
  answers: Record<string, string>;
  documents: { downloadid: string; filename: string; type: string; content: string; custom_field: string }[];
}

/** Returns the appointment's id without the clinic's name. */
export const getLocalId = (resid: string): string => resid.split("@")[0] ?? "";

/**
 * Returns whether the appointment belongs to the clinic with this name. Always true outside a portal, because the ids
 * contain a clinic's name only there.
 */
export const belongsToClinic = (clinic: Clinic, { resid }: Appointment, name: string): boolean =>
  !isPortal(clinic) || resid === `${getLocalId(resid)}@${name}`;

/** Creates an appointment, but does not store it. Pass `resid` without the clinic's name; a portal adds it. */
export const createAppointment = (
  clinic: Clinic,
  fields: Pick<Appointment, "userid" | "activityid" | "resourceid" | "areaid" | "start" | "end"> & Partial<Appointment>,
): Appointment => {
  const appointment: Appointment = {
    resid: clinic.newId(),
    insuranceid: "1",
    is_pending: appointmentStatus.approved,
    payment_status: null,
    payment_method: "",
    payment_mode: 0,
    created: clinic.unixSeconds(),
    creatorid: fields.userid,
    legacyid: "",
    reserved_legacyid: "",
    checked_in: "",
    checked_out: "",
    deferred_cancel_enabled: 0,
    bundle_setid: "",
    couponid: "",
    waiting_list: "",
    replaceable_resid: "",
    meeting_status: 0,
    summary: "",
    cancel_reason: "",
    answers: {},
    documents: [],
    ...fields,
  };
  return isPortal(clinic)
    ? { ...appointment, resid: `${appointment.resid}@${getDbNameOfLocation(clinic, appointment.areaid)}` }
    : appointment;
};

/**
 * First `reserved_legacyid` of the demo. Other appointments have these numbers as their `resid`, so that an error
 * appears if the app confuses the two ids.
 */
export const FIRST_RESERVED_LEGACY_ID = "7003";

export const isNotCancelled = ({ is_pending }: Appointment): boolean =>
  is_pending !== appointmentStatus.cancelledByPatient && is_pending !== appointmentStatus.cancelledByClinic;
