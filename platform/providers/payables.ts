/*
 * Gives appointments, document bills and payment requests one common shape, so that the code that
 * takes a payment can treat them alike. findPayable looks up the record by kind and id and copies
 * its price, method and status as they are at that moment. The setPaid function goes the other way
 * and writes to the stored record itself. Appointments need more work than bills, because their
 * price and method depend on the catalogue.
 */
import { catalogue } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { appointmentStatus, paymentStatus } from "../resources/appointment.ts";
import { appointments } from "../resources/appointments-store.ts";
import { findCouponById } from "../resources/coupons-store.ts";
import { formatPriceField, priceOf } from "../resources/prices.ts";
import { documentBills, paymentRequests } from "./bills.ts";
import { getPaymentMethodApiName } from "./payment-methods.ts";

export type PayableKind = "reservations" | "downloads" | "payment_requests";

/** Something that a patient has to pay: an appointment, a document or a payment request. */
export interface Payable {
  kind: PayableKind;
  id: string;
  userid: string;
  /** A name in `payment-methods.ts`. */
  method: string;
  /** The price as a text, such as "28.50". */
  amount: string;
  title: string;
  status: number | null;
  /** The error if the appointment was cancelled or the time to pay is over, otherwise null. */
  refusal: { exception: string; msg: string } | null;
  setPaid(status: number): void;
}

const findAppointmentPayable = (clinic: Clinic, id: string): Payable | undefined => {
  const appointment = appointments(clinic).get(id);
  const { activities, insurances } = catalogue(clinic);
  const activity = activities.find((activity) => activity.activityid === appointment?.activityid);
  // An activity whose payment is 0 or missing gives no payable, just like an unknown id.
  if (!appointment || !activity?.payment) return undefined;
  // An unknown or missing insurance counts as a share of 1.
  const insurance = insurances.find((insurance) => insurance.insuranceid === appointment.insuranceid) ?? { share: 1 };
  const isCancelled =
    appointment.is_pending === appointmentStatus.cancelledByPatient ||
    appointment.is_pending === appointmentStatus.cancelledByClinic;
  // The appointment may hold the method's name from the responses instead of its name in the
  // methods table. With "paypal" on the appointment and "paypal-pro" on the activity, the response
  // names match, so the result is "paypal-pro". A different method on the appointment wins over
  // the activity's.
  return {
    kind: "reservations",
    id,
    userid: appointment.userid,
    method:
      !appointment.payment_method || appointment.payment_method === getPaymentMethodApiName(activity.method)
        ? activity.method
        : appointment.payment_method,
    amount: formatPriceField(priceOf(activity, insurance, findCouponById(appointment.couponid)).online),
    title: activity.activityTitle,
    status: appointment.payment_status,
    refusal: isCancelled
      ? { exception: "VELQUIN_RESERVATION_ERROR", msg: "This appointment was cancelled. Nothing has been charged." }
      : null,
    // Keeps a payment method that the appointment already has. Paying also approves the
    // appointment, but only if it still waits for approval, the activity's payment is 2 and
    // needsApproval is off. A cancelled appointment therefore stays cancelled.
    setPaid: (status) => {
      appointment.payment_status = status;
      appointment.paidAt = clinic.unixSeconds();
      appointment.payment_method ||= getPaymentMethodApiName(activity.method);
      if (appointment.is_pending === appointmentStatus.toApprove && activity.payment === 2 && !activity.needsApproval) {
        appointment.is_pending = appointmentStatus.approved;
      }
    },
  };
};

export const findPayable = (clinic: Clinic, kind: PayableKind, id: string): Payable | undefined => {
  if (kind === "reservations") return findAppointmentPayable(clinic, id);
  const bill = (kind === "downloads" ? documentBills(clinic) : paymentRequests(clinic)).get(id);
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
    refusal: bill.expired
      ? { exception: `E_VELQUIN_${name}_EXPIRED`, msg: "The time to pay this is over. Please call the clinic." }
      : null,
    setPaid: (status) => {
      bill.payment_status = status;
      bill.payment_timestamp = clinic.unixSeconds();
    },
  };
};

/**
 * A status of null, or one outside these three, counts as unpaid.
 */
export const isPaid = ({ status }: Payable): boolean =>
  status === paymentStatus.verified || status === paymentStatus.authorised || status === paymentStatus.submitted;
