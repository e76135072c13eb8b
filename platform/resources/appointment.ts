import { clinicAt, isPortal } from "../demo/members.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { WallSeconds } from "../kernel/time.ts";

/** States of an appointment, as the wire numbers them. */
export const pending = {
  approved: 0,
  toApprove: 1,
  confirmed: 2,
  cancelledByPatient: 3,
  cancelledByClinic: 4,
  completed: 5,
  noShow: 6,
} as const;

/** States of its payment; null when there is nothing to pay online. */
export const payment = {
  pending: 0,
  submitted: 1,
  verified: 2,
  refunded: 3,
  refundSubmitted: 4,
  authorised: 5,
} as const;

export interface Appointment {
  /** At a portal it names the clinic as well: "7003@clinic_verona". */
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
  /** How it was paid at the clinic; 0 for online. */
  payment_mode: number;
  /** Unix seconds. */
  created: number;
  /** When it was paid, if not at once. */
  paid?: number;
  creatorid: string;
  legacyid: string;
  /** Known to the platform only by this id of the clinic's own system. */
  reserved_legacyid: string;
  checked_in: string;
  checked_out: string;
  /** 0 cancels at once, 1 not cancellable, 2 by request to the clinic. */
  deferred_cancel_enabled: 0 | 1 | 2;
  bundle_setid: string;
  couponid: string;
  /** The doctor's calendar for which the patient would take an earlier time; empty for none. */
  waiting_list: string;
  /** An earlier time that was found for somebody who waits: the appointment that it may replace. */
  replaceable_resid: string;
  /** Of a video visit: 0 not started, 1 started, 2 ended, 3 the patient waits for the doctor. */
  meeting_status: 0 | 1 | 2 | 3;
  summary: string;
  cancel_reason: string;
  /** Answers to the booking questions, prescription data, contacts for this appointment. */
  answers: Record<string, string>;
  documents: { downloadid: string; filename: string; type: string; content: string; custom_field: string }[];
}

/** Its number in the clinic that it belongs to. */
export const localId = (resid: string): string => resid.split("@")[0] ?? "";

/** Only a portal asks for the clinic, which has the number from itself alone. */
export const isOfClinic = (clinic: Clinic, { resid }: Appointment, name: string): boolean =>
  !isPortal(clinic) || resid === `${localId(resid)}@${name}`;

/** `resid` is its number alone. */
export const newAppointment = (
  clinic: Clinic,
  fields: Pick<Appointment, "userid" | "activityid" | "resourceid" | "areaid" | "start" | "end"> & Partial<Appointment>,
): Appointment => {
  const one: Appointment = {
    resid: clinic.newId(),
    insuranceid: "1",
    is_pending: pending.approved,
    payment_status: null,
    payment_method: "",
    payment_mode: 0,
    created: clinic.unix(),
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
  return isPortal(clinic) ? { ...one, resid: `${one.resid}@${clinicAt(clinic, one.areaid)}` } : one;
};

/** Ids of the clinic's own system, which counts by itself: each is another appointment's `resid`. */
export const firstReserved = "7003";

export const stands = ({ is_pending }: Appointment): boolean =>
  is_pending !== pending.cancelledByPatient && is_pending !== pending.cancelledByClinic;
