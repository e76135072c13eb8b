import type { Kiv } from "../../../core/kiv.ts";
import { FINISHED_PAYMENT_ROUTE } from "../../../core/navigation/page-change.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { Id, ResponseEnvelope } from "../../../core/platform-data.ts";
import { addPatientToStaffMsg } from "../../../records/reservation-patient.ts";
import { isPaymentReceivedOrRefunded, isPaymentRefunded } from "../../../records/reservation-status.ts";
import { deletePendingPayment, findPendingPayment } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import type { PayableRecord } from "../payment-types.ts";
import type { ProviderModule } from "../provider-contract.ts";

/**
 * Functions that open the next page after a payment, one for each result. They leave the payment page, unless their
 * comment says otherwise.
 */
export interface PaymentResultHandlers {
  /** Returns true if the record cannot or need not be paid. The patient then sees a page that explains why. */
  redirectIfNotPayable(provider: ProviderModule | undefined): boolean;
  /** Called when the platform has received the payment. `msg` may contain HTML. */
  onPaid(msg?: string): void;
  /**
   * Called when the provider has reported its result, but the app has not found the payment on the platform. Returns
   * false if the patient stays on the payment page.
   */
  onProviderResult(result: ProviderResult): boolean;
  /** Returns false if the patient can try again on this page. */
  onRefused(response: ResponseEnvelope): boolean;
  /** Returns whether the record was cancelled, so that there is nothing to pay. */
  isCancelled(currentRecord: PayableRecord): boolean;
  onCancelled(currentRecord: PayableRecord): void;
  /** Returns true if the record shows that polling can stop. */
  shouldStopWaiting(currentRecord: PayableRecord): boolean;
  /** Called after the wait for the provider. The record is missing if the time is up. */
  onWaitFinished(currentRecord?: PayableRecord): void;
}

export type ProviderResult = "success" | "error" | "close";

export type CreateResultHandlers = (
  KIV: Kiv,
  entity: PayableRecord,
  id: Id,
  userid: Id | null | undefined,
) => PaymentResultHandlers;

/**
 * Returns the text for a payment that the platform already has. If the payment is confirmed, also deletes the pending
 * attempt. A patient who returns from the provider's page sees a confirmation instead of "already paid".
 */
export function deletePendingPaymentAndGetPaidText(
  KIV: Kiv,
  key: string,
  currentRecord: PayableRecord,
  alreadyPaid: string,
): string {
  if (!isPaymentReceivedOrRefunded(currentRecord)) return t("Kiv Payment Being Confirmed");
  const isPending = findPendingPayment(KIV, key) !== undefined;
  if (isPending) deletePendingPayment(KIV, key);
  if (isPaymentRefunded(currentRecord)) return t("KIV Payment Request Refunded");
  return isPending ? t("Transaction Ok Title") : alreadyPaid;
}

/** Compares the payment status of two records. A missing status differs from "to be paid" (0). */
export const hasPaymentStatusChanged = (currentRecord: PayableRecord, previousRecord: PayableRecord): boolean =>
  String(currentRecord.payment_status ?? null) !== String(previousRecord.payment_status ?? null);

/**
 * Removes the payment page from the browser history. Otherwise the back button would open the payment page, which would
 * redirect the user to the result again.
 */
export const removePaymentPageFromHistory = (KIV: Kiv): void => KIV.navigate(FINISHED_PAYMENT_ROUTE, { replace: true });

const SHOW_RESULT_IN_APP_DELAY_MS = 2000;

/**
 * Returns to the app or window that has opened this page. If the browser does not close the page, the page shows the
 * result itself.
 */
export function returnToOpener(KIV: Kiv, returnToCaller: () => void, showInApp: () => void): void {
  returnToCaller();
  const route = KIV.getCurrentRoute();
  setTimeout(() => {
    if (KIV.getCurrentRoute() === route) showInApp();
  }, SHOW_RESULT_IN_APP_DELAY_MS);
}

/**
 * Returns to the phone app or window that has opened this page for the payment. If there is none, shows the result in
 * this app.
 */
export function returnToOpenerOrShowResult(KIV: Kiv, showInApp: () => void): void {
  if (KIV.fromMobileApp()) returnToOpener(KIV, () => KIV.backToApp(), showInApp);
  else if (KIV.fromBackOffice()) returnToOpener(KIV, () => window.close(), showInApp);
  else showInApp();
}

export const createSuccessAlert = (msg: string): AlertOptions => ({ type: "success", msg });
export const createWarningAlert = (msg: string): AlertOptions => ({ type: "warning", msg });
export const createDangerAlert = (msg: string): AlertOptions => ({ type: "danger", msg });

/** Adds the patient's name for staff, because they pay for many patients. */
export const addPatientNameToAlert = (
  KIV: Kiv,
  entity: PayableRecord,
  alert: AlertOptions | null,
): AlertOptions | null => alert && { ...alert, msg: addPatientToStaffMsg(KIV, entity, alert.msg) };
