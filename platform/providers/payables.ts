import { catalogue } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { payment, pending } from "../resources/appointment.ts";
import { appointments } from "../resources/appointments-store.ts";
import { couponOf } from "../resources/coupons-store.ts";
import { priceOf, priceText } from "../resources/prices.ts";
import { documents, paymentRequests } from "./bills.ts";
import { wireMethod } from "./methods.ts";

export type PayableKind = "reservations" | "downloads" | "payment_requests";

/** Something that a patient can owe the clinic. */
export interface Payable {
  kind: PayableKind;
  id: string;
  userid: string;
  /** A name of `methods.ts`. */
  method: string;
  /** "28.50" */
  amount: string;
  title: string;
  status: number | null;
  /** Why it can no longer be paid; empty when it can. */
  obstacle: { exception: string; msg: string } | null;
  settle(status: number): void;
}

const appointmentBill = (clinic: Clinic, id: string): Payable | undefined => {
  const one = appointments(clinic).get(id);
  const { activities, insurances } = catalogue(clinic);
  const activity = activities.find((each) => each.activityid === one?.activityid);
  if (!one || !activity?.payment) return undefined;
  const insurance = insurances.find((each) => each.insuranceid === one.insuranceid) ?? { share: 1 };
  const cancelled = one.is_pending === pending.cancelledByPatient || one.is_pending === pending.cancelledByClinic;
  return {
    kind: "reservations",
    id,
    userid: one.userid,
    method:
      !one.payment_method || one.payment_method === wireMethod(activity.method) ? activity.method : one.payment_method,
    amount: priceText(priceOf(activity, insurance, couponOf(one.couponid)).online),
    title: activity.activityTitle,
    status: one.payment_status,
    obstacle: cancelled
      ? { exception: "VELQUIN_RESERVATION_ERROR", msg: "This appointment was cancelled. Nothing has been charged." }
      : null,
    settle: (status) => {
      one.payment_status = status;
      one.paid = clinic.unix();
      one.payment_method ||= wireMethod(activity.method);
      if (one.is_pending === pending.toApprove && activity.payment === 2 && !activity.needsApproval) {
        one.is_pending = pending.approved;
      }
    },
  };
};

export const findPayable = (clinic: Clinic, kind: PayableKind, id: string): Payable | undefined => {
  if (kind === "reservations") return appointmentBill(clinic, id);
  const bill = (kind === "downloads" ? documents(clinic) : paymentRequests(clinic)).get(id);
  if (!bill) return undefined;
  const name = kind === "downloads" ? "DOWNLOAD" : "REQUEST";
  return {
    kind,
    id,
    userid: bill.userid,
    method: bill.method,
    amount: bill.price,
    title: bill.title,
    status: bill.payment_status,
    obstacle: bill.expired
      ? { exception: `E_VELQUIN_${name}_EXPIRED`, msg: "The time to pay this is over. Please call the clinic." }
      : null,
    settle: (status) => {
      bill.payment_status = status;
      bill.payment_timestamp = clinic.unix();
    },
  };
};

export const isSettled = ({ status }: Payable): boolean =>
  status === payment.verified || status === payment.authorised || status === payment.submitted;
