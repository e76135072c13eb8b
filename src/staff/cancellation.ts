import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome } from "../core/page/outcome.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { t } from "../phrases/translator.ts";
import { aboutVisit } from "../records/about-visit.ts";
import { tellOfCancellation } from "../records/after-cancellation.ts";
import { type Refund, refundNow, showNonRefundableInfo } from "../records/refund.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { namingPatient } from "../records/reservation-patient.ts";
import { cancelReservation, readReservation } from "../records/reservation-requests.ts";
import { isBundleReservation, isOfflinePaymentMode, isReservationCancelled } from "../records/reservation-status.ts";
import { whileSent } from "../records/while-sent.ts";
import { empty } from "../utilities/emptiness.ts";
import { lateRequestsArrive } from "../utilities/pending.ts";

/** What staff have to know, and to tell the patient, before they cancel; each a text with markup. */
export function staffCancellationTexts(KIV: Kiv, reservation: ReservationFields): string[] {
  const others = Object.keys(reservation.bundle_set_info ?? {}).length - 1;
  const question = isBundleReservation(reservation)
    ? t("Delete Bundle Confirmation Operator", [others])
    : `<strong>${t("Delete?")}</strong>`;
  return [question, staffRefundText(KIV, reservation)].filter(Boolean);
}

/** What the platform gives back when staff cancel now; nothing where it gives nothing or says nothing. */
export function staffRefund(KIV: Kiv, reservation: ReservationFields): Refund | undefined {
  // The clinic may leave the tiers out for a single appointment; staff must promise nothing then.
  const isUnknown = empty(reservation.is_partially_refundable) || isOfflinePaymentMode(reservation);
  return isUnknown || showNonRefundableInfo(KIV, reservation) ? undefined : refundNow(KIV, reservation);
}

/** What staff can tell the patient about the money; empty where there is nothing to tell. */
export function staffRefundText(KIV: Kiv, reservation: ReservationFields): string {
  if (isOfflinePaymentMode(reservation)) return t("Kiv Admin Manual Refund Policy");
  if (showNonRefundableInfo(KIV, reservation)) return t("Conekta Pay Link Refund Policy Cancellation Admin");
  const refund = staffRefund(KIV, reservation);
  if (!refund) return "";
  if (refund.percent === 0) return t("Kiv Admin Refund None");
  const details = [refund.percent, refund.amount, ...refund.until];
  return refund.isLast ? t("Kiv Admin Refund", details) : t("Kiv Admin Refund Until", details);
}

/** Where the platform stands after a cancellation. */
export type CancellationOutcome = "cancelled" | "refused" | "unknown";

async function isCancelledNow(KIV: Kiv, resid: Id): Promise<boolean | undefined> {
  const answer = await readReservation(KIV, resid);
  return answer?.result === "OK" && answer.return ? isReservationCancelled(answer.return) : undefined;
}

/** Cancels on behalf of a patient and tells what has become of it; a lost answer is looked up first. */
export const cancelForPatient = (KIV: Kiv, reservation: ReservationFields, reason?: Id): Promise<CancellationOutcome> =>
  whileSent(KIV, reservation, () => sendCancellation(KIV, reservation, reason));

async function sendCancellation(KIV: Kiv, reservation: ReservationFields, reason?: Id): Promise<CancellationOutcome> {
  const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, reservation) });
  const tell = (type: "success" | "warning" | "danger", msg: string) =>
    outcome.tell({ type, msg: outcome.isHere() ? namingPatient(KIV, reservation, msg) : msg });
  const answer = await cancelReservation(KIV, reservation, reason, outcome).catch(() => undefined);
  if (answer?.result === "OK") {
    tellOfCancellation(KIV, reservation);
    tell("success", answer.msg || t("Kiv Admin Cancellation Arrived"));
    return "cancelled";
  }
  if (!answer) return "refused";
  const isUnanswered = answer.exception === NO_ANSWER;
  if (!KIV.isLoggedIn()) {
    // Nobody can look it up any more.
    if (isUnanswered) tell("warning", t("Kiv Admin Cancellation Unknown"));
    else tell("danger", answer.msg || t("Something Went Wrong"));
    return isUnanswered ? "unknown" : "refused";
  }
  if (isUnanswered) await lateRequestsArrive();
  const isCancelled = await isCancelledNow(KIV, reservation.resid ?? "");
  if (isCancelled) {
    tellOfCancellation(KIV, reservation);
    tell("success", t("Kiv Admin Cancellation Arrived"));
    return "cancelled";
  }
  if (!isUnanswered) {
    tell("danger", answer.msg || t("Something Went Wrong"));
    return "refused";
  }
  // It may still arrive.
  announceChange(KIV, "appointments");
  tell("warning", isCancelled === false ? t("Kiv Admin Cancellation Lost") : t("Kiv Admin Cancellation Unknown"));
  return isCancelled === false ? "refused" : "unknown";
}
