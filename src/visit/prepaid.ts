import type { Id } from "../core/envelope.ts";
import { isFree } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { deadlineOf } from "../records/payment-deadline.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { onlinePrice } from "../records/reservation-price.ts";
import { readReservation } from "../records/reservation-requests.ts";
import {
  isPaymentCompulsory,
  isPaymentOpen,
  isReservationCancelled,
  isReservationPaymentDisabled,
  isReservationToApprove,
} from "../records/reservation-status.ts";
import { findUnderWay, paymentKey } from "../services/payments-under-way.ts";

/**
 * "begun": the patient has paid as far as this device knows, and the clinic may hear of it later. "closed": whoever is
 * signed in may not see these appointments.
 */
export type PaymentOutcome = "paid" | "begun" | "unpaid" | "cancelled" | "unknown" | "closed";

interface BookedNow {
  payment: PaymentOutcome;
  /** Until when the clinic waits for what is still to be paid. */
  deadline?: string;
  /** Nothing is to be paid in advance any more, and the clinic has yet to say yes. */
  isToConfirm?: boolean;
  /** As far as the platform has answered. */
  visits: ReservationFields[];
}

/** Whether this device knows that the patient has paid, or begun to. */
export const isPaymentBegun = (KIV: Kiv, id: Id): boolean =>
  findUnderWay(KIV, paymentKey("reservation", id)) !== undefined;

/**
 * What has become of appointments that were booked together, and of their payments, however the patient has left them.
 * `chosen`: the one that the patient wanted to pay now, also where it can be paid at the clinic.
 */
export async function lookUpBooked(KIV: Kiv, ids: readonly Id[], chosen?: Id | null): Promise<BookedNow> {
  const answers = await Promise.all(ids.map((id) => readReservation(KIV, id)));
  if (answers.some((answer) => answer?.result === "ERROR" && answer.exception !== NO_ANSWER)) {
    return { payment: "closed", visits: [] };
  }
  const found = answers.map((answer) => (answer?.result === "OK" ? answer.return : undefined));
  const visits = found.flatMap((one) => one ?? []);
  const isAsked = (id: Id, one: ReservationFields) =>
    isPaymentCompulsory(one) || (String(id) === String(chosen) && !isReservationPaymentDisabled(one));
  const isDue = (id: Id, one: (typeof found)[number]) =>
    one && isAsked(id, one) && !isFree(onlinePrice(one)) && isPaymentOpen(one);
  if (visits.some(isReservationCancelled)) return { payment: "cancelled", visits };
  const due = ids.filter((id, place) => isDue(id, found[place]));
  if (due.length === 0) {
    const isToConfirm = visits.some(isReservationToApprove);
    return { payment: visits.length === ids.length ? "paid" : "unknown", isToConfirm, visits };
  }
  return {
    payment: due.every((id) => isPaymentBegun(KIV, id)) ? "begun" : "unpaid",
    deadline: deadlineOf(KIV, ...visits),
    visits,
  };
}
