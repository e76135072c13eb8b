import { isZeroOrMissingPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { getPaymentDeadline } from "../records/payment-deadline.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { getOnlinePrice } from "../records/reservation-price.ts";
import { fetchUncachedReservations } from "../records/reservation-requests.ts";
import {
  isPaymentCompulsory,
  isPaymentNotStarted,
  isReservationCancelled,
  isReservationPaymentDisabled,
  isReservationToApprove,
} from "../records/reservation-status.ts";
import { buildPaymentKey, findPendingPayment } from "../services/pending-payments.ts";

/**
 * "begun": this device knows that the patient has paid or started to pay, but the clinic may not know yet. "closed":
 * the signed-in user has no access to these appointments.
 */
export type BookingPaymentStatus = "paid" | "begun" | "unpaid" | "cancelled" | "unknown" | "closed";

interface BookingPaymentStatusResult {
  payment: BookingPaymentStatus;
  deadline?: string;
  /** An appointment still needs the clinic's approval. Only set if no payment is due in advance. */
  needsClinicApproval?: boolean;
  /** The appointments that the platform has returned. Others may be missing after a failed request. */
  appointments: ReservationFields[];
}

/** Whether this device knows that the patient has paid, or started to pay. */
export const hasPendingPayment = (KIV: Kiv, id: Id): boolean =>
  findPendingPayment(KIV, buildPaymentKey("reservation", id)) !== undefined;

/**
 * Fetches appointments that were booked together, and returns whether they are paid. An appointment that can also be
 * paid at the clinic only counts as unpaid if its id is `chosenId`, because the patient wants to pay it now.
 */
export async function fetchBookingPaymentStatus(
  KIV: Kiv,
  ids: readonly Id[],
  chosenId?: Id | null,
): Promise<BookingPaymentStatusResult> {
  const responses = await fetchUncachedReservations(KIV, ids);
  if (responses.some((response) => response?.result === "ERROR" && response.exception !== NO_RESPONSE_EXCEPTION)) {
    return { payment: "closed", appointments: [] };
  }
  const reservations = responses.map((response) => (response?.result === "OK" ? response.return : undefined));
  const knownReservations = reservations.flatMap((reservation) => reservation ?? []);
  const isPaymentExpected = (id: Id, reservation: ReservationFields) =>
    isPaymentCompulsory(reservation) || (String(id) === String(chosenId) && !isReservationPaymentDisabled(reservation));
  const isUnpaid = (id: Id, reservation: (typeof reservations)[number]) =>
    reservation &&
    isPaymentExpected(id, reservation) &&
    !isZeroOrMissingPrice(getOnlinePrice(reservation)) &&
    isPaymentNotStarted(reservation);
  if (knownReservations.some(isReservationCancelled)) return { payment: "cancelled", appointments: knownReservations };
  const unpaidIds = ids.filter((id, position) => isUnpaid(id, reservations[position]));
  if (unpaidIds.length === 0) {
    const needsClinicApproval = knownReservations.some(isReservationToApprove);
    return {
      payment: knownReservations.length === ids.length ? "paid" : "unknown",
      needsClinicApproval,
      appointments: knownReservations,
    };
  }
  return {
    payment: unpaidIds.every((id) => hasPendingPayment(KIV, id)) ? "begun" : "unpaid",
    deadline: getPaymentDeadline(KIV, ...knownReservations),
    appointments: knownReservations,
  };
}
