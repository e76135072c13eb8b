import type { Kiv } from "../core/kiv.ts";
import { infoForNext } from "../core/page/commands.ts";
import { phraseKeys } from "../phrases/translator.ts";
import { deadlineOf } from "./payment-deadline.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPaymentCompulsory, isReservationToApprove, reservationCondition } from "./reservation-status.ts";

const texts = phraseKeys({
  unpaid: "Kiv Visit End Unpaid",
  lapsing: "Kiv Visit End Unpaid Deadline",
  toApprove: "Kiv Visit End To Approve",
} as const);

/**
 * Whoever came for one visit has no list in which they would see what is still to be done. They read it when their time is
 * over: what has to be paid first, then what the clinic has yet to confirm.
 */
export function noteOpenVisit(KIV: Kiv, reservation: ReservationFields): void {
  // At a kiosk the next person may be the one who reads it.
  if (!KIV.isOneTimeUser() || KIV.isKioskKiv()) return;
  const resid = String(reservation.resid);
  const others = (KIV.localStorage.get("openVisits") ?? []).filter((one) => one.resid !== resid);
  const isDue = isPaymentCompulsory(reservation) && reservationCondition(reservation) === "PAYMENT_PENDING";
  const deadline = isDue ? deadlineOf(KIV, reservation) : undefined;
  if (deadline) others.unshift({ resid, told: infoForNext(texts.lapsing, [deadline]) });
  else if (isDue) others.unshift({ resid, told: infoForNext(texts.unpaid) });
  else if (isReservationToApprove(reservation)) others.push({ resid, told: infoForNext(texts.toApprove) });
  KIV.localStorage.set("openVisits", others);
}
