import type { Kiv } from "../../core/kiv.ts";
import { trackChange, untrackChange } from "../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { savePendingChange } from "../../core/page/pending-change-storage.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { isSessionLost } from "../../core/requests/response-check.ts";
import { isPaymentReceived, isPaymentStarted } from "../../records/reservation-status.ts";
import { deletePendingPayment, findPendingPayment } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { sleep } from "../../utilities/promises.ts";
import { getPaymentSubject, invalidatePaidData, paymentChange } from "./changes.ts";
import {
  CHECK_INTERVAL_MS,
  deleteAttempt,
  isAttemptPending,
  LATE_PAYMENT_TIMEOUT_MS,
  type PaymentSession,
} from "./payment-session.ts";
import type { PaymentEntity } from "./payment-types.ts";
import { PAYMENT_NOT_SENT_CODE, PAYMENT_ONGOING_CODE } from "./provider-contract.ts";
import { fetchPayableSilently } from "./requests.ts";
import { danger, success, warning } from "./result-handlers/result-handlers.ts";

/** Tells a patient who has left the page before the payment was sent that nothing was charged. */
export function notifyPaymentNotSent(
  { requestContext }: PaymentSession,
  currentRecord: PaymentEntity | undefined,
): void {
  if (!currentRecord || !isPaymentStarted(currentRecord)) requestContext.notify(warning(t("Kiv Payment Left Early")));
}

const getChangeFields = ({ kind, id, userid, key, subjectName, attempt }: PaymentSession) => ({
  subject: getPaymentSubject(key),
  subjectName,
  data: { kind, id, userid, sentAt: attempt },
});

/**
 * Saves the sent payment, so that the app checks it at the next start. Deletes the saved change once the result is
 * known.
 */
export function savePendingPaymentChange(KIV: Kiv, payment: PaymentSession): void {
  if (
    !findPendingPayment(KIV, payment.key, ({ step, startedAt }) => step === "sent" && startedAt === payment.attempt)
  ) {
    untrackChange(KIV, getPaymentSubject(payment.key));
    return;
  }
  const pendingChange = { ...getChangeFields(payment), kind: paymentChange.name, ownerid: KIV.getLoggedUserId() };
  savePendingChange(KIV, { ...pendingChange, state: "sent", sentAt: Date.now() });
}

/**
 * Tells a patient who has left the payment page whether the payment was successful. Without a response, it asks the
 * platform until the result is known or the time is up.
 */
export async function notifyPaymentResult(
  KIV: Kiv,
  payment: PaymentSession,
  response: ResponseEnvelope | undefined,
  sentAt = Date.now(),
): Promise<void> {
  const { requestContext, key, resultHandlers } = payment;
  if (response?.exception === PAYMENT_NOT_SENT_CODE) return notifyPaymentNotSent(payment, undefined);
  // Shows nothing, because the sign-in page explains why nothing was charged.
  if (response && isSessionLost(response)) return;
  const finish = (alert?: AlertOptions) => {
    untrackChange(KIV, getPaymentSubject(key));
    if (alert) requestContext.notify(alert);
  };
  if (response?.result === "OK") return finish(success(response.msg || t("Transaction Ok Title")));
  if (response?.exception === PAYMENT_ONGOING_CODE) return finish(warning(t("Kiv Payment Unfinished")));
  for (;;) {
    // Does not send requests in another user's session.
    const canCheck = KIV.isLoggedIn() && requestContext.isSameUser();
    const currentRecord = canCheck ? await fetchPayableSilently(KIV, payment) : undefined;
    const hasTimedOut = Date.now() - sentAt >= LATE_PAYMENT_TIMEOUT_MS;
    // Another page has already found the payment and told the patient. If the phone was asleep for a long time, the
    // attempt has expired instead, so this case is excluded.
    if (!response && canCheck && !hasTimedOut && !isAttemptPending(KIV, payment)) return finish();
    if (currentRecord && isPaymentStarted(currentRecord)) {
      deletePendingPayment(KIV, key);
      invalidatePaidData(KIV, payment.kind);
      if (resultHandlers.isCancelled(currentRecord)) return finish(warning(t("Kiv Payment Of Cancelled Received")));
      return finish(
        success(t(isPaymentReceived(currentRecord) ? "Transaction Ok Title" : "Kiv Payment Being Confirmed")),
      );
    }
    if (response) return finish(danger(response.msg || t("Transaction Ko Title")));
    if (currentRecord && hasTimedOut) {
      deleteAttempt(KIV, payment);
      return finish(warning(t("Kiv Payment Not Received")));
    }
    if (!canCheck || hasTimedOut) {
      if (canCheck) trackChange(KIV, paymentChange, { ...getChangeFields(payment), isShown: () => false });
      return requestContext.notify(warning(t("Kiv Payment Unknown Text")));
    }
    await sleep(CHECK_INTERVAL_MS);
  }
}
