import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, NumericValue } from "../../core/platform-data.ts";
import { isPaymentStarted } from "../../records/reservation-status.ts";
import { deletePendingPayment, findPendingPayment } from "../../services/pending-payments.ts";
import { sleep } from "../../utilities/promises.ts";
import type { PaymentEntity, PaymentKind } from "./payment-types.ts";
import type { ProviderUtilities } from "./provider-contract.ts";
import { fetchPayableSilently } from "./requests.ts";
import type { PaymentResultHandlers } from "./result-handlers/result-handlers.ts";
import type { Pay } from "./view/pay-view.ts";

/** An open payment page and everything that its payment needs. */
export interface PaymentSession {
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
  /** The amounts that the patient has accepted by tapping the pay button. */
  acceptedAmounts: NumericValue[];
  /** Time at which this page started its payment attempt. It identifies the attempt. */
  attempt?: number;
  /** Time of the latest attempt at the provider about which the patient has been told. */
  notifiedAttempt?: number;
  /** Opens the page again with the new amount from the platform. */
  reopenPage(amount: NumericValue): void;
  /** Notifies the patient even after they have left the page. */
  requestContext: RequestContext;
  /** Returns true after the patient has left the page. Late responses must not open another page then. */
  isPageLeft(): boolean;
}

export const isAttemptPending = (KIV: Kiv, { key, attempt }: PaymentSession): boolean =>
  findPendingPayment(KIV, key, ({ startedAt }) => startedAt === attempt) !== undefined;

/** Deletes this page's attempt, because it has charged nothing. Attempts of other windows stay. */
export const deleteAttempt = (KIV: Kiv, { key, attempt }: PaymentSession): void =>
  deletePendingPayment(KIV, key, ({ startedAt }) => startedAt === attempt);

/** A payment without a response may still succeed within this time, because banks can be slow. */
export const LATE_PAYMENT_TIMEOUT_MS = 30_000;
/** If the platform does not respond within this time, the page tells the patient. */
export const NO_RESPONSE_TIMEOUT_MS = 12_000;
export const CHECK_INTERVAL_MS = 3000;

/** Fetches the record before this window charges. Waits if another window is sending a payment for the same record. */
export async function fetchRecordBeforePayment(KIV: Kiv, payment: PaymentSession): Promise<PaymentEntity | undefined> {
  for (;;) {
    const currentRecord = await fetchPayableSilently(KIV, payment);
    const pendingAttempt = findPendingPayment(KIV, payment.key);
    const isBeingSent =
      pendingAttempt?.step === "sent" && Date.now() - pendingAttempt.startedAt < LATE_PAYMENT_TIMEOUT_MS;
    if (payment.isPageLeft() || (currentRecord && isPaymentStarted(currentRecord)) || !isBeingSent)
      return currentRecord;
    await sleep(CHECK_INTERVAL_MS);
  }
}
