import type { Kiv } from "../../core/kiv.ts";
import { trackSentChange, untrackChange } from "../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { savePendingChange } from "../../core/page/pending-change-storage.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { isSessionLost } from "../../core/requests/response-check.ts";
import { isPaymentReceived, isPaymentStarted } from "../../records/reservation-status.ts";
import { deletePendingPayment, findPendingPayment } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { sleep } from "../../utilities/promises.ts";
import {
  getCancelledAppointmentPaymentText,
  getPaymentChangeSubject,
  invalidatePayableRecords,
  paymentChange,
} from "./changes.ts";
import {
  deletePageAttempt,
  isAttemptPending,
  PAYMENT_CHECK_INTERVAL_MS,
  PAYMENT_CONFIRMATION_TIMEOUT_MS,
  type PaymentContext,
} from "./payment-context.ts";
import type { PayableRecord } from "./payment-types.ts";
import { PAYMENT_NOT_SENT_CODE, PAYMENT_STEP_REQUIRED_CODE } from "./provider-contract.ts";
import { fetchPayableRecordSilently } from "./requests.ts";
import { createDangerAlert, createSuccessAlert, createWarningAlert } from "./result-handlers/result-handlers.ts";

/**
 * Tells a patient who left the page before the payment was sent that nothing was charged. Shows nothing if the record
 * is already paid.
 */
export function notifyPaymentNotSent(
  { requestContext }: PaymentContext,
  currentRecord: PayableRecord | undefined,
): void {
  if (!currentRecord || !isPaymentStarted(currentRecord))
    requestContext.notify(createWarningAlert(t("Kiv Payment Left Early")));
}

const getChangeFields = ({ kind, id, userid, key, subjectName, attemptStartedAt }: PaymentContext) => ({
  subject: getPaymentChangeSubject(key),
  subjectName,
  data: { kind, id, userid, sentAt: attemptStartedAt },
});

/**
 * Saves a payment that was sent and has no known result, so that the app checks the payment at the next start. In all
 * other cases, deletes the saved change.
 */
export function saveOrDeletePaymentChange(KIV: Kiv, payment: PaymentContext): void {
  if (
    !findPendingPayment(
      KIV,
      payment.key,
      ({ step, startedAt }) => step === "sent" && startedAt === payment.attemptStartedAt,
    )
  ) {
    untrackChange(KIV, getPaymentChangeSubject(payment.key));
    return;
  }
  const pendingChange = { ...getChangeFields(payment), kind: paymentChange.name, ownerid: KIV.getLoggedUserId() };
  savePendingChange(KIV, { ...pendingChange, state: "sent", sentAt: Date.now() });
}

/**
 * Tells a patient who has left the payment page whether the payment was successful. Without a response, it asks the
 * platform until the result is known or the time is up.
 */
export async function checkAndNotifyPaymentResult(
  KIV: Kiv,
  payment: PaymentContext,
  response: ResponseEnvelope | undefined,
  sentAt = Date.now(),
): Promise<void> {
  const { requestContext, key, resultHandlers } = payment;
  if (response?.exception === PAYMENT_NOT_SENT_CODE) return notifyPaymentNotSent(payment, undefined);
  // Shows nothing if the session has expired, because the sign-in page explains why nothing was charged.
  if (response && isSessionLost(response)) return;
  const finish = (alert?: AlertOptions) => {
    untrackChange(KIV, getPaymentChangeSubject(key));
    if (alert) requestContext.notify(alert);
  };
  if (response?.result === "OK") return finish(createSuccessAlert(response.msg || t("Transaction Ok Title")));
  if (response?.exception === PAYMENT_STEP_REQUIRED_CODE)
    return finish(createWarningAlert(t("Kiv Payment Unfinished")));
  for (;;) {
    // Checks the payment only while the same user is signed in, because the request must not use another user's
    // session.
    const canCheck = KIV.isLoggedIn() && requestContext.isSameUser();
    const currentRecord = canCheck ? await fetchPayableRecordSilently(KIV, payment) : undefined;
    const hasTimedOut = Date.now() - sentAt >= PAYMENT_CONFIRMATION_TIMEOUT_MS;
    // If the attempt was deleted, another page has already found the payment and told the patient. After a long time
    // this is not certain, because the attempt may have expired while the phone was asleep.
    if (!response && canCheck && !hasTimedOut && !isAttemptPending(KIV, payment)) return finish();
    if (currentRecord && isPaymentStarted(currentRecord)) {
      deletePendingPayment(KIV, key);
      invalidatePayableRecords(KIV, payment.kind);
      if (resultHandlers.isCancelled(currentRecord))
        return finish(createWarningAlert(getCancelledAppointmentPaymentText(currentRecord)));
      return finish(
        createSuccessAlert(
          t(isPaymentReceived(currentRecord) ? "Transaction Ok Title" : "Kiv Payment Being Confirmed"),
        ),
      );
    }
    if (response) return finish(createDangerAlert(response.msg || t("Transaction Ko Title")));
    if (currentRecord && hasTimedOut) {
      deletePageAttempt(KIV, payment);
      const isCancelled = resultHandlers.isCancelled(currentRecord);
      return finish(
        createWarningAlert(
          isCancelled ? getCancelledAppointmentPaymentText(currentRecord) : t("Kiv Payment Not Received"),
        ),
      );
    }
    if (!canCheck || hasTimedOut) {
      if (canCheck) trackSentChange(KIV, paymentChange, { ...getChangeFields(payment), isShown: () => false });
      return requestContext.notify(createWarningAlert(t("Kiv Payment Unknown Text")));
    }
    await sleep(PAYMENT_CHECK_INTERVAL_MS);
  }
}
