import type { Kiv } from "../../core/kiv.ts";
import { getParentPageUrl } from "../../core/navigation/parent-frame.ts";
import type { NumericValue } from "../../core/platform-data.ts";
import { isPaymentReceived, isPaymentStarted } from "../../records/reservation-status.ts";
import {
  deletePendingPayment,
  findPendingPayment,
  isPossiblyPaidAtProvider,
  type PaymentAttempt,
  runPaymentWithWindowLock,
  savePendingPayment,
} from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { sleep } from "../../utilities/promises.ts";
import { invalidatePayableRecords } from "./changes.ts";
import {
  completePayment,
  completePaymentWhenFound,
  handlePaymentFoundOnPlatform,
  pollPaymentRecord,
} from "./complete-payment.ts";
import {
  checkAndNotifyPaymentResult,
  notifyPaymentNotSent,
  saveOrDeletePaymentChange,
} from "./notify-after-leaving.ts";
import {
  deletePageAttempt,
  fetchRecordBeforePayment,
  NO_RESPONSE_TIMEOUT_MS,
  PAYMENT_CHECK_INTERVAL_MS,
  PAYMENT_CONFIRMATION_TIMEOUT_MS,
  type PaymentContext,
} from "./payment-context.ts";
import { getPayableAmount } from "./payment-model.ts";
import type { PayableRecord } from "./payment-types.ts";
import {
  PAYMENT_METHOD_ALERT_SUBJECT,
  PAYMENT_NOT_SENT_CODE,
  PAYMENT_STEP_REQUIRED_CODE,
} from "./provider-contract.ts";
import { fetchPayableRecordSilently, postPayment } from "./requests.ts";
import type { ProviderResult } from "./result-handlers/result-handlers.ts";

function showLoadingMaskWithMessage(KIV: Kiv, msg: string): void {
  KIV.TM.blockLoading();
  KIV.execute("KIV:alert", { type: "info", msg });
}

const isSameAmount = (firstAmount: NumericValue, secondAmount: NumericValue) =>
  String(firstAmount) === String(secondAmount) || Number(firstAmount) === Number(secondAmount);

/**
 * Returns true if nothing may be charged from this page, because the record was paid, cancelled or changed its price
 * since the page was opened. The patient then sees the page for the current status.
 */
function redirectIfOutdated(KIV: Kiv, payment: PaymentContext, currentRecord: PayableRecord): boolean {
  const { kind, resultHandlers, view, acceptedAmounts, reopenPage } = payment;
  const amount = getPayableAmount(currentRecord, kind);
  const isPriceAccepted =
    empty(amount) || acceptedAmounts.some((acceptedAmount) => isSameAmount(acceptedAmount, amount));
  if (!isPaymentStarted(currentRecord) && !resultHandlers.isCancelled(currentRecord) && isPriceAccepted) return false;
  view.progress.advance("leave");
  if (isPaymentStarted(currentRecord)) {
    handlePaymentFoundOnPlatform(KIV, payment, currentRecord);
  } else if (resultHandlers.isCancelled(currentRecord)) {
    invalidatePayableRecords(KIV, payment.kind);
    resultHandlers.onCancelled(currentRecord);
  } else {
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Price Changed") });
    reopenPage(amount);
  }
  return true;
}

/**
 * Checks whether the patient has paid at the provider in another window. Returns true after opening the result page of
 * a successful payment, or after warning the patient that they may already have paid. The warning is shown once for
 * each attempt. Afterwards the function returns false, so that the patient can pay here.
 */
function handlePaymentInOtherWindow(KIV: Kiv, payment: PaymentContext): boolean {
  if (findPendingPayment(KIV, payment.key)?.step === "paid") {
    payment.view.progress.advance("leave");
    return payment.resultHandlers.onProviderResult("success");
  }
  const otherAttempt = findPendingPayment(KIV, payment.key, isPossiblyPaidAtProvider);
  if (!otherAttempt || otherAttempt.startedAt <= (payment.notifiedAttemptStartedAt ?? 0)) return false;
  warnAndPollProviderAttempt(KIV, payment, otherAttempt);
  return true;
}

/** Warns the patient that they may already have paid at the provider, and polls the platform for that payment. */
export function warnAndPollProviderAttempt(KIV: Kiv, payment: PaymentContext, { startedAt }: PaymentAttempt): void {
  payment.notifiedAttemptStartedAt = startedAt;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Left For Provider") });
  completePaymentWhenFound(KIV, payment);
}

/** Saves that the patient is paying on the provider's page, so that the app can check the payment later. */
export function saveProviderAttempt(KIV: Kiv, payment: PaymentContext, previousAttempt?: number): void {
  payment.attemptStartedAt = savePendingPayment(KIV, payment.key, "provider", previousAttempt);
  payment.notifiedAttemptStartedAt = payment.attemptStartedAt;
  KIV.localStorage.set("providerPayment", { route: KIV.getCurrentRoute(), parentPageUrl: getParentPageUrl(KIV) });
}

/**
 * Returns whether the record can still be paid. Otherwise shows an alert or opens another page. Call this before a
 * provider starts.
 */
export async function checkStillPayable(KIV: Kiv, payment: PaymentContext): Promise<boolean> {
  const currentRecord = payment.isPageLeft() ? undefined : await fetchRecordBeforePayment(KIV, payment);
  if (payment.isPageLeft()) {
    notifyPaymentNotSent(payment, currentRecord);
    return false;
  }
  if (!currentRecord) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Begun") });
    return false;
  }
  return !redirectIfOutdated(KIV, payment, currentRecord) && !handlePaymentInOtherWindow(KIV, payment);
}

/**
 * Fetches the record again, and opens another page if the record can no longer be paid or its price has changed. Does
 * nothing if the patient has started to pay or typed anything, because the pay button checks the record too. Returns
 * false if the request fails.
 */
export async function refreshPaymentOrRedirect(KIV: Kiv, payment: PaymentContext): Promise<boolean> {
  const { view } = payment;
  const fields = () => view.findAll<HTMLInputElement>("input:not([type=checkbox], [type=radio])");
  const hasTypedText = () => fields().some(({ value, defaultValue }) => value !== defaultValue);
  const isUntouched = () => !payment.isPageLeft() && view.progress.step === "form" && !hasTypedText();
  if (!isUntouched()) return true;
  const currentRecord = await fetchPayableRecordSilently(KIV, payment);
  if (currentRecord && isUntouched()) redirectIfOutdated(KIV, payment, currentRecord);
  return currentRecord !== undefined;
}

/** Sends the payment to the platform. Only one window can do this at a time, so that the patient is charged once. */
export async function sendPayment(KIV: Kiv, payment: PaymentContext, data: Record<string, unknown>): Promise<void> {
  const { view, key } = payment;
  if (payment.isPageLeft() || !view.progress.advance("post")) return;
  showLoadingMaskWithMessage(KIV, t("Kiv Payment Being Sent"));
  // Also releases the lock if the response is discarded because the user has changed. Otherwise the next user could not
  // pay.
  await runPaymentWithWindowLock(
    key,
    () =>
      new Promise<void>((resolve, reject) => checkAndSendPayment(KIV, payment, data, resolve).then(resolve, reject)),
  );
}

async function checkAndSendPayment(
  KIV: Kiv,
  payment: PaymentContext,
  data: Record<string, unknown>,
  onResponseDiscarded: () => void,
): Promise<void> {
  const { kind, id, view, resultHandlers, provider, key } = payment;
  const { progress } = view;
  // Checks the record again, because another window may have paid while the patient was entering the card. A request
  // that continues a payment, for example after a bank code, is skipped only if the payment was received, because the
  // platform already reports such a payment as started.
  const isFurtherStep = !empty(data.payment_ongoing);
  const previousRecord = await (isFurtherStep ? fetchPayableRecordSilently : fetchRecordBeforePayment)(KIV, payment);
  if (payment.isPageLeft()) {
    notifyPaymentNotSent(payment, previousRecord);
    return;
  }
  if (isFurtherStep) {
    if (previousRecord && isPaymentReceived(previousRecord)) {
      progress.advance("found");
      handlePaymentFoundOnPlatform(KIV, payment, previousRecord);
      return;
    }
  } else if (previousRecord && redirectIfOutdated(KIV, payment, previousRecord)) {
    return;
  } else if (!previousRecord || handlePaymentInOtherWindow(KIV, payment)) {
    // Stops if the patient has already paid in another window, because the result page is then open.
    if (!progress.advance("refused")) return;
    KIV.TM.unblockLoading();
    if (!previousRecord) KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Begun") });
    provider.actionAfterErrorAlert(view, { result: "ERROR", exception: PAYMENT_NOT_SENT_CODE });
    return;
  }
  payment.attemptStartedAt = savePendingPayment(KIV, key, "sent", isFurtherStep ? payment.attemptStartedAt : undefined);
  // Saves the payment for the next start, because a phone may close the app and open it on another page.
  if (isMobileApp()) saveOrDeletePaymentChange(KIV, payment);
  const response = await postPayment(KIV, kind, id, data, payment.requestContext, onResponseDiscarded);
  // Updates the saved attempt even after the patient has left the page, so that the next payment page knows whether to
  // check it.
  if (response?.exception === PAYMENT_STEP_REQUIRED_CODE) saveProviderAttempt(KIV, payment, payment.attemptStartedAt);
  else if (response?.result === "OK") deletePendingPayment(KIV, key);
  else if (response) deletePageAttempt(KIV, payment);
  invalidatePayableRecords(KIV, payment.kind);
  if (payment.isPageLeft()) {
    // Notifies the patient in the background, so that the patient can open the payment again immediately.
    void checkAndNotifyPaymentResult(KIV, payment, response);
    return;
  }
  if (!KIV.isLoggedIn()) return;
  if (!response) {
    progress.advance("silence");
    await checkUnknownPayment(KIV, payment);
    return;
  }
  saveOrDeletePaymentChange(KIV, payment);
  if (response.result === "OK") {
    progress.advance("accepted");
    completePayment(KIV, payment, response.msg);
    return;
  }
  if (response.exception === PAYMENT_STEP_REQUIRED_CODE) {
    progress.advance("ongoing");
    KIV.execute("KIV:clearAlert");
    KIV.TM.unblockLoading();
    provider.actionAfterErrorAlert(view, response);
    return;
  }
  // Checks the record after a refusal, because an earlier attempt without a response may have charged the patient. If
  // this request has continued a payment, only a received payment counts, because a started one may be the refused
  // payment.
  const currentRecord = await fetchPayableRecordSilently(KIV, payment);
  if (payment.isPageLeft()) {
    void checkAndNotifyPaymentResult(KIV, payment, response);
    return;
  }
  if (currentRecord && (isFurtherStep ? isPaymentReceived(currentRecord) : isPaymentStarted(currentRecord))) {
    progress.advance("found");
    handlePaymentFoundOnPlatform(KIV, payment, currentRecord);
  } else if (resultHandlers.onRefused(response)) {
    progress.advance("leave");
  } else {
    progress.advance("refused");
    KIV.TM.unblockLoading();
    KIV.execute("KIV:alert", {
      type: "danger",
      msg: response.msg || t("Transaction Ko Title"),
      subject: PAYMENT_METHOD_ALERT_SUBJECT,
    });
    provider.actionAfterErrorAlert(view, response);
  }
}

/**
 * Checks the result of a payment without a response. While the result is unknown, the page offers to check again, but
 * not to pay.
 */
export async function checkUnknownPayment(KIV: Kiv, payment: PaymentContext, sentAt = Date.now()): Promise<void> {
  const { view, provider } = payment;
  view.toggleCheckAgainNotice(undefined);
  showLoadingMaskWithMessage(KIV, t("Kiv Payment Being Looked Up"));
  for (;;) {
    const currentRecord = await fetchPayableRecordSilently(KIV, payment);
    if (payment.isPageLeft()) return checkAndNotifyPaymentResult(KIV, payment, undefined, sentAt);
    if (currentRecord && isPaymentStarted(currentRecord)) {
      view.progress.advance("found");
      handlePaymentFoundOnPlatform(KIV, payment, currentRecord);
      return;
    }
    if (Date.now() - sentAt >= (currentRecord ? PAYMENT_CONFIRMATION_TIMEOUT_MS : NO_RESPONSE_TIMEOUT_MS)) {
      KIV.TM.unblockLoading();
      if (currentRecord) break;
      KIV.execute("KIV:clearAlert");
      return view.toggleCheckAgainNotice(() => checkUnknownPayment(KIV, payment, sentAt));
    }
    await sleep(PAYMENT_CHECK_INTERVAL_MS);
    if (payment.isPageLeft()) return checkAndNotifyPaymentResult(KIV, payment, undefined, sentAt);
  }
  deletePageAttempt(KIV, payment);
  view.progress.advance("missing");
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Not Received") });
  // Tells the provider's code that the payment was not sent, so that a card form keeps the entered card.
  provider.actionAfterErrorAlert(view, { result: "ERROR", exception: PAYMENT_NOT_SENT_CODE });
  completePaymentWhenFound(KIV, payment);
}

/** Polls the platform until the provider has reported the payment or the time is up, and then opens the next page. */
export function waitForPaymentAtProvider(KIV: Kiv, payment: PaymentContext): void {
  const { view, resultHandlers, key } = payment;
  if (payment.isPageLeft() || !view.progress.advance("wait")) return;
  saveProviderAttempt(KIV, payment);
  pollPaymentRecord(KIV, payment, resultHandlers.shouldStopWaiting, (currentRecord) => {
    // If the patient has closed the provider's window, the wait is already over. The payment is still completed if the
    // platform has received it, because the patient may have paid before closing the window.
    const isFinished =
      view.progress.advance("end") ||
      (currentRecord && isPaymentStarted(currentRecord) && view.progress.advance("found"));
    if (!isFinished) return;
    if (currentRecord && isPaymentStarted(currentRecord)) deletePendingPayment(KIV, key);
    invalidatePayableRecords(KIV, payment.kind);
    resultHandlers.onWaitFinished(currentRecord);
  });
}

/** Handles the result that the provider's window reports. The platform decides whether the payment was successful. */
export async function handleProviderResult(KIV: Kiv, payment: PaymentContext, result: ProviderResult): Promise<void> {
  const { view, resultHandlers, kind, key } = payment;
  const { progress } = view;
  if (payment.isPageLeft() || !progress.advance("report")) return;
  // Saves the payment as paid, because the patient may return before the provider notifies the platform.
  if (result === "success") savePendingPayment(KIV, key, "paid", payment.attemptStartedAt);
  KIV.TM.blockLoading();
  const currentRecord = await fetchPayableRecordSilently(KIV, payment);
  if (payment.isPageLeft()) return;
  if (!currentRecord && result !== "success") {
    await checkUnknownPayment(KIV, payment);
    return;
  }
  KIV.TM.unblockLoading();
  if (currentRecord && isPaymentStarted(currentRecord)) {
    progress.advance("found");
    handlePaymentFoundOnPlatform(KIV, payment, currentRecord);
    return;
  }
  if (result === "success") invalidatePayableRecords(KIV, payment.kind);
  else deletePageAttempt(KIV, payment);
  progress.advance(result === "close" && kind === "request" ? "close" : "end");
  if (!resultHandlers.onProviderResult(result)) KIV.TM.show(view.find("#paymentConditionContainer"));
}
