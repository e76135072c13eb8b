import type { Id } from "../core/envelope.ts";
import { isFree } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { isPaymentOpen } from "../records/reservation-helpers.ts";
import { readReservation } from "../records/reservation-requests.ts";
import { isPaymentCompulsory, isReservationCancelled } from "../records/reservation-status.ts";

/** Appointments that were booked on a kiosk and have to be paid in advance: its last page says whether they are. */
export interface Prepaid {
  ids: Id[];
  /** Within what time the clinic cancels what is not paid. */
  deadline?: number | string;
}

const KEY = "kiosk_prepaid";

export function notePrepaid(KIV: Kiv, prepaid: Prepaid | undefined): void {
  KIV.localStorage.set(KEY, prepaid ?? null);
  KIV.setLocalStorageDisposable(KEY);
}

export const findPrepaid = (KIV: Kiv): Prepaid | undefined => KIV.localStorage.get<Prepaid>(KEY) ?? undefined;

export type PaymentOutcome = "paid" | "unpaid" | "cancelled" | "unknown";

/** What has become of the payments, however the patient has left them. */
export async function lookUpPrepaid(KIV: Kiv, { ids }: Prepaid): Promise<PaymentOutcome> {
  const answers = await Promise.all(ids.map((id) => readReservation(KIV, id)));
  const found = answers.map((answer) => (answer?.result === "OK" ? answer.return : undefined));
  const isDue = (one: (typeof found)[number]) =>
    one && isPaymentCompulsory(one) && !isFree(one.activityPrice) && isPaymentOpen(one);
  if (found.some((one) => one && isReservationCancelled(one))) return "cancelled";
  if (found.some(isDue)) return "unpaid";
  return found.every(Boolean) ? "paid" : "unknown";
}
