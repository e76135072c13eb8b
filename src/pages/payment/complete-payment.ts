import type { Kiv } from "../../core/kiv.ts";
import { isPaymentReceived, isPaymentStarted } from "../../records/reservation-status.ts";
import { deletePendingPayment, savePendingPayment } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { Pollinger } from "../../utilities/poller.ts";
import { invalidatePayableRecords } from "./changes.ts";
import type { PaymentContext } from "./payment-context.ts";
import type { PayableRecord } from "./payment-types.ts";
import { fetchPayableRecordSilently } from "./requests.ts";

export function completePayment(KIV: Kiv, payment: PaymentContext, msg?: string): void {
  // Saves the attempt for a payment request as paid, until the platform's record shows the payment. The result page of
  // the request then deletes the attempt.
  if (payment.kind === "request") savePendingPayment(KIV, payment.key, "paid", payment.attemptStartedAt);
  else deletePendingPayment(KIV, payment.key);
  invalidatePayableRecords(KIV, payment.kind);
  payment.resultHandlers.onPaid(msg);
}

/**
 * Shows the result of a payment that the platform already has, for example one made in another window. If the
 * appointment was cancelled, opens a page that explains this.
 */
export function handlePaymentFoundOnPlatform(KIV: Kiv, payment: PaymentContext, currentRecord: PayableRecord): void {
  if (!payment.resultHandlers.isCancelled(currentRecord)) {
    completePayment(KIV, payment, isPaymentReceived(currentRecord) ? undefined : t("Kiv Payment Being Confirmed"));
    return;
  }
  deletePendingPayment(KIV, payment.key);
  invalidatePayableRecords(KIV, payment.kind);
  payment.resultHandlers.onCancelled(currentRecord);
}

const POLLING_INTERVAL_MS = 5000;

/**
 * Polls the platform in the background until `isFinished` returns true. Then calls `onFinished` with the record, or
 * without a record when the time is up. Stops without this call if the patient leaves the page.
 */
export function pollPaymentRecord(
  KIV: Kiv,
  payment: PaymentContext,
  isFinished: (currentRecord: PayableRecord) => boolean,
  onFinished: (currentRecord?: PayableRecord) => void,
) {
  const poller = Pollinger<PayableRecord | undefined>({
    pollingFunction: () => fetchPayableRecordSilently(KIV, payment),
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

/** Polls the platform in the background, and completes an earlier payment as soon as the platform knows of it. */
export function completePaymentWhenFound(KIV: Kiv, payment: PaymentContext): void {
  pollPaymentRecord(KIV, payment, isPaymentStarted, (currentRecord) => {
    if (currentRecord && payment.view.progress.advance("found"))
      handlePaymentFoundOnPlatform(KIV, payment, currentRecord);
  });
}
