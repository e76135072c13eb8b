import { usesNewerPage } from "../core/config/front-ends.ts";
import { constants } from "../core/constants.ts";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { makeChange } from "../core/page/ledger.ts";
import { announceChange } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { visitInLedger } from "../records/about-visit.ts";
import { type MoneyBack, refundNow } from "../records/refund.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { cancelReservation } from "../records/reservation-requests.ts";
import { isBundleReservation, isOnlyOffered, isPaymentTaken } from "../records/reservation-status.ts";
import { offerThatStays } from "../records/swap-terms.ts";
import { cancellation, cancelledVisit } from "../records/visit-changes.ts";
import { empty } from "../utilities/emptiness.ts";
import { escapeMarkup } from "../utilities/text.ts";

/**
 * What staff have to know, and to tell the patient, before they cancel; each a text with markup. `known` are the patient's
 * appointments.
 */
export function staffCancellationTexts(
  KIV: Kiv,
  reservation: ReservationFields,
  known: readonly ReservationFields[] = [],
): string[] {
  const others = Object.keys(reservation.bundle_set_info ?? {}).length - 1;
  // Clinics word these for each console.
  const [together, paidByLink] = usesNewerPage(KIV, "patients")
    ? [t("Delete Bundle Confirmation", [others]), t("Conekta Pay Link Refund Policy Cancellation: staff")]
    : [t("Delete Bundle Confirmation Operator", [others]), t("Conekta Pay Link Refund Policy Cancellation Admin")];
  const question = isBundleReservation(reservation)
    ? together
    : `<strong>${t(isOnlyOffered(reservation) ? "Kiv Admin Cancel Offer" : "Delete?")}</strong>`;
  const offer = offerThatStays(KIV, reservation, known);
  return [question, staffRefundText(KIV, reservation, paidByLink), offer].filter(Boolean);
}

/** What becomes of the money when staff cancel now; nothing where the platform says nothing. */
function staffRefund(KIV: Kiv, reservation: ReservationFields): MoneyBack | undefined {
  const refund = refundNow(KIV, reservation);
  // The clinic may leave the tiers out for a single appointment; staff must promise nothing then.
  return typeof refund === "object" && empty(reservation.is_partially_refundable) ? undefined : refund;
}

/** How much of the price the platform gives back when staff cancel now, in percent. */
export function refundedPercent(KIV: Kiv, reservation: ReservationFields): number {
  const refund = staffRefund(KIV, reservation);
  if (refund) return typeof refund === "object" ? refund.percent : 0;
  // A clinic that gives money back, and has no tiers, gives back all of it.
  const isAll = isPaymentTaken(reservation) && empty(reservation.refund_cancel_policy);
  return isAll && KIV.config.isSettingOn("onlineReservationPaymentRefund") ? 100 : 0;
}

/** What staff can tell the patient about the money; empty where there is nothing to tell. */
export function staffRefundText(KIV: Kiv, reservation: ReservationFields, paidByLink: string): string {
  const refund = staffRefund(KIV, reservation);
  if (!refund) return "";
  if (refund === "atDesk") return t("Kiv Admin Manual Refund Policy");
  if (refund === "never") return paidByLink;
  if (refund.percent === 0) return t("Kiv Refund Percent 0 Dialog: staff");
  const details = [refund.percent, refund.amount, ...refund.until];
  return refund.isLast
    ? t("Kiv Refund Time 0 Dialog: staff", details)
    : t("Kiv Total Refund Within Dialog: staff", details);
}

/** Cancels on behalf of a patient, and tells what has become of it; `show` gets what is known of the appointment then. */
export async function cancelForPatient(
  KIV: Kiv,
  reservation: ReservationFields,
  reason: Id,
  show: (now: ReservationFields) => void,
): Promise<void> {
  const visit = visitInLedger(KIV, reservation);
  await makeChange(KIV, cancellation, {
    ...visit,
    // The patient's name alone would stand above another visit, which may have to be moved.
    whom: undefined,
    data: cancelledVisit(reservation),
    send: (outcome) => cancelReservation(KIV, reservation, reason, outcome),
    onKnown({ state, now = state === "made" ? { is_pending: constants.RES_ADMIN_CANCELLED } : {} }) {
      show(now);
      // The clinic may have changed or removed it.
      if (state === "refused") announceChange(KIV, "appointments");
    },
    // Over the list, which stays where it is: the next appointment may have to be cancelled, too.
    show: (_result, alert, outcome) =>
      outcome.tell({ ...alert, msg: `${escapeMarkup(visit.about)}: ${alert.msg}`, isOfLeftPage: true }),
  });
}
