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

/** Appointments that were booked on a kiosk and have to be paid in advance: its last page says whether they are. */
export interface Prepaid {
  ids: Id[];
  /** The patient wanted to pay now, also for what can be paid at the clinic. */
  isChosen?: boolean;
  /** Until when the clinic waits for the money, as far as it was known when they were booked. */
  deadline?: string;
}

const KEY = "kiosk_prepaid";

export function notePrepaid(KIV: Kiv, prepaid: Prepaid | undefined): void {
  KIV.localStorage.set(KEY, prepaid);
}

export const findPrepaid = (KIV: Kiv): Prepaid | undefined => KIV.localStorage.get(KEY);

/**
 * "begun": the patient has paid as far as this device knows, and the clinic may hear of it later. "closed": whoever is
 * signed in may not see these appointments.
 */
export type PaymentOutcome = "paid" | "begun" | "unpaid" | "cancelled" | "unknown" | "closed";

interface PrepaidNow {
  payment: PaymentOutcome;
  /** Until when the clinic waits for what is still to be paid. */
  deadline?: string;
  /** Nothing is to be paid in advance any more, and the clinic has yet to say yes. */
  isToConfirm?: boolean;
}

/** Whether this device knows that the patient has paid, or begun to. */
export const isPrepaidBegun = (KIV: Kiv, ids: Id[]): boolean =>
  ids.every((id) => findUnderWay(KIV, paymentKey("reservation", id)) !== undefined);

/** What has become of the payments, however the patient has left them. */
export async function lookUpPrepaid(KIV: Kiv, { ids, isChosen }: Prepaid): Promise<PrepaidNow> {
  const answers = await Promise.all(ids.map((id) => readReservation(KIV, id)));
  if (answers.some((answer) => answer?.result === "ERROR" && answer.exception !== NO_ANSWER)) {
    return { payment: "closed" };
  }
  const found = answers.map((answer) => (answer?.result === "OK" ? answer.return : undefined));
  const isAsked = (one: ReservationFields) =>
    isPaymentCompulsory(one) || (isChosen && !isReservationPaymentDisabled(one));
  const isDue = (one: (typeof found)[number]) => one && isAsked(one) && !isFree(onlinePrice(one)) && isPaymentOpen(one);
  if (found.some((one) => one && isReservationCancelled(one))) return { payment: "cancelled" };
  const due = ids.filter((_, place) => isDue(found[place]));
  if (due.length === 0) {
    const isToConfirm = found.some((one) => one && isReservationToApprove(one));
    return { payment: found.every(Boolean) ? "paid" : "unknown", isToConfirm };
  }
  return {
    payment: isPrepaidBegun(KIV, due) ? "begun" : "unpaid",
    deadline: deadlineOf(KIV, ...found.flatMap((one) => one ?? [])),
  };
}
