import type { Kiv } from "../../core/kiv.ts";
import { isPaymentReceived, isPaymentStarted } from "../../records/reservation-status.ts";
import { deletePendingPayment, savePendingPayment } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { Pollinger } from "../../utilities/poller.ts";
import { invalidatePaidData } from "./changes.ts";
import type { PaymentSession } from "./payment-session.ts";
import type { PaymentEntity } from "./payment-types.ts";
import { fetchPayableSilently } from "./requests.ts";

export function completePayment(KIV: Kiv, payment: PaymentSession, msg?: string): void {
  // Keeps the attempt of a payment request until its record shows the payment. The page of the request then deletes the
  // attempt.
  if (payment.kind === "request") savePendingPayment(KIV, payment.key, "paid", payment.attempt);
  else deletePendingPayment(KIV, payment.key);
  invalidatePaidData(KIV, payment.kind);
  payment.resultHandlers.onPaid(msg);
}

/** Shows the result of a payment that the platform already has, for example one made in another window. */
export function completeFoundPayment(KIV: Kiv, payment: PaymentSession, currentRecord: PaymentEntity): void {
  if (!payment.resultHandlers.isCancelled(currentRecord)) {
    completePayment(KIV, payment, isPaymentReceived(currentRecord) ? undefined : t("Kiv Payment Being Confirmed"));
    return;
  }
  deletePendingPayment(KIV, payment.key);
  invalidatePaidData(KIV, payment.kind);
  payment.resultHandlers.onCancelled(currentRecord);
}

const POLLING_INTERVAL_MS = 5000;

/**
 * Polls the platform without telling the patient. Calls `onFinished` once: with the record, or without one when the
 * time is up.
 */
export function pollPaymentRecord(
  KIV: Kiv,
  payment: PaymentSession,
  isFinished: (currentRecord: PaymentEntity) => boolean,
  onFinished: (currentRecord?: PaymentEntity) => void,
) {
  const poller = Pollinger<PaymentEntity | undefined>({
    pollingFunction: () => fetchPayableSilently(KIV, payment),
    stopFunction: (currentRecord) => {
      if (payment.isPageLeft()) poller.halt();
      return currentRecord !== undefined && !payment.isPageLeft() && isFinished(currentRecord);
    },
    timeout: POLLING_INTERVAL_MS,
    maxExecutionTime: KIV.constants.PAYMENT_MAX_MINUTES_TIMEOUT * 60_000,
    stopOnWindowsChange: true,
  });
  poller.run().then(
    (currentRecord) => {
      if (!payment.isPageLeft()) onFinished(currentRecord);
    },
    () => {
      if (!payment.isPageLeft()) onFinished();
    },
  );
  payment.view.on("destroy", poller.halt);
}

/**
 * Completes a payment that the patient has made earlier on the provider's page, as soon as the platform knows of it.
 */
export function pollInBackground(KIV: Kiv, payment: PaymentSession): void {
  pollPaymentRecord(KIV, payment, isPaymentStarted, (currentRecord) => {
    if (currentRecord && payment.view.progress.advance("found")) completeFoundPayment(KIV, payment, currentRecord);
  });
}
