import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, NumericValue } from "../../core/platform-data.ts";
import { isPaymentStarted } from "../../records/reservation-status.ts";
import { deletePendingPayment, findPendingPayment } from "../../services/pending-payments.ts";
import { sleep } from "../../utilities/promises.ts";
import type { PayableRecord, PaymentKind } from "./payment-types.ts";
import type { ProviderUtilities } from "./provider-contract.ts";
import { fetchPayableRecordSilently } from "./requests.ts";
import type { PaymentResultHandlers } from "./result-handlers/result-handlers.ts";
import type { Pay } from "./view/pay-view.ts";

/** The data of a payment page, and the functions that its payment needs. */
export interface PaymentContext {
  kind: PaymentKind;
  id: Id;
  userid: Id | null | undefined;
  /** Identifies the payment in browser storage. */
  key: string;
  /** The name of the paid item, shown in alerts. */
  subjectName: string;
  view: Pay;
  resultHandlers: PaymentResultHandlers;
  provider: ProviderUtilities;
  /**
   * The amounts that the patient accepts by tapping the pay button. If the platform's amount differs from them, the
   * page opens again before the payment.
   */
  acceptedAmounts: NumericValue[];
  /** Time in milliseconds at which this page started its payment attempt. It identifies the attempt. */
  attemptStartedAt?: number;
  /**
   * Start time of the latest attempt on the provider's page about which the patient has been told. Warnings about this
   * attempt are not repeated.
   */
  notifiedAttemptStartedAt?: number;
  /** Opens the page again with the new amount from the platform. */
  reopenPage(amount: NumericValue): void;
  /** Notifies the patient even after they have left the page. */
  requestContext: RequestContext;
  /** Returns true after the patient has left the page. Late responses must not open another page then. */
  isPageLeft(): boolean;
}

export const isAttemptPending = (KIV: Kiv, { key, attemptStartedAt }: PaymentContext): boolean =>
  findPendingPayment(KIV, key, ({ startedAt }) => startedAt === attemptStartedAt) !== undefined;

/**
 * Deletes this page's payment attempt, but not those of other windows. Call this if the attempt has charged nothing.
 */
export const deletePageAttempt = (KIV: Kiv, { key, attemptStartedAt }: PaymentContext): void =>
  deletePendingPayment(KIV, key, ({ startedAt }) => startedAt === attemptStartedAt);

/** A payment without a response may still succeed within this time, because banks can be slow. */
export const PAYMENT_CONFIRMATION_TIMEOUT_MS = 30_000;
/** If the platform does not respond within this time, the page shows a button to check the payment again. */
export const NO_RESPONSE_TIMEOUT_MS = 12_000;
export const PAYMENT_CHECK_INTERVAL_MS = 3000;

/** Fetches the record before this window charges. Waits if another window is sending a payment for the same record. */
export async function fetchRecordBeforePayment(KIV: Kiv, payment: PaymentContext): Promise<PayableRecord | undefined> {
  for (;;) {
    const currentRecord = await fetchPayableRecordSilently(KIV, payment);
    const pendingAttempt = findPendingPayment(KIV, payment.key);
    const isBeingSent =
      pendingAttempt?.step === "sent" && Date.now() - pendingAttempt.startedAt < PAYMENT_CONFIRMATION_TIMEOUT_MS;
    if (payment.isPageLeft() || (currentRecord && isPaymentStarted(currentRecord)) || !isBeingSent)
      return currentRecord;
    await sleep(PAYMENT_CHECK_INTERVAL_MS);
  }
}
