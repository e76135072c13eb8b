import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/ledger.ts";
import { announceChange } from "../../core/page/outcome.ts";
import { t } from "../../phrases/translator.ts";
import { isPaymentKnown, isPaymentTaken, isReservationCancelled } from "../../records/reservation-status.ts";
import { forgetUnderWay, paymentKey } from "../../services/payments-under-way.ts";
import type { PaymentEntity, PaymentKind } from "./model.ts";
import { lookUp } from "./requests.ts";
import { GRACE } from "./running-payment.ts";

interface SentPayment {
  kind: PaymentKind;
  id: Id;
  userid?: Id | null | undefined;
  sentAt?: number | undefined;
}

export const paymentMatter = (key: string): string => `payment:${key}`;

/** Pages that show what was paid fetch it again. */
export const announcePayment = (KIV: Kiv, kind: PaymentKind): void =>
  announceChange(KIV, kind === "document" ? "documents" : "appointments");

/**
 * For the ledger of changes, once the patient has left the page that sent it. As long as that page stands, it asks the
 * platform by itself: the next step depends on the provider.
 */
export const sentPayment: ChangeKind<SentPayment, PaymentEntity> = {
  name: "sentPayment",
  async look(KIV, payment) {
    const now = await lookUp(KIV, payment);
    const isMade = now && isPaymentKnown(now);
    const mayArrive = !isMade && Date.now() - (payment.sentAt ?? 0) < GRACE;
    return mayArrive ? undefined : now && { isMade, now };
  },
  words(_KIV, { kind }, { state, now = {} }) {
    if (state === "notMade") return { msg: t("Kiv Payment Not Received") };
    if (state !== "made") return { msg: t("Kiv Payment Unknown Text") };
    if (kind === "reservation" && isReservationCancelled(now))
      return { type: "warning", msg: t("Kiv Payment Of Cancelled Received") };
    return { msg: t(isPaymentTaken(now) ? "Transaction Ok Title" : "Kiv Payment Being Confirmed") };
  },
  onMade(KIV, { kind, id }) {
    forgetUnderWay(KIV, paymentKey(kind, id));
    announcePayment(KIV, kind);
  },
};
