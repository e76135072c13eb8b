import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/change-tracker.ts";
import { invalidateData } from "../../core/page/request-context.ts";
import type { Id } from "../../core/platform-data.ts";
import {
  isPaymentReceived,
  isPaymentRefunded,
  isPaymentStarted,
  isReservationCancelled,
} from "../../records/reservation-status.ts";
import { buildPaymentKey, deletePendingPayment } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { PAYMENT_CONFIRMATION_TIMEOUT_MS } from "./payment-context.ts";
import type { PayableRecord, PaymentKind } from "./payment-types.ts";
import { fetchPayableRecordSilently } from "./requests.ts";

interface SentPaymentData {
  kind: PaymentKind;
  id: Id;
  userid?: Id | null | undefined;
  sentAt?: number | undefined;
}

export const getPaymentChangeSubject = (key: string): string => `payment:${key}`;

/** Makes the app fetch documents again after the payment of a document, and appointments after any other payment. */
export const invalidatePayableRecords = (KIV: Kiv, kind: PaymentKind): void =>
  invalidateData(KIV, kind === "document" ? "documents" : "appointments");

/** Returns the text about the payment of a cancelled or missed appointment. */
export function getCancelledAppointmentPaymentText(record: PayableRecord): string {
  if (!isPaymentStarted(record)) return t("Kiv Reservation Cancelled Payment Denied");
  return t(isPaymentRefunded(record) ? "Kiv Payment Of Cancelled Refunded" : "Kiv Payment Of Cancelled Received");
}

/**
 * Kind of change for the change tracker, used after the patient has left the payment page. While the page is open,
 * the page checks the payment instead, because the next step depends on the provider.
 */
export const paymentChange: ChangeKind<SentPaymentData, PayableRecord> = {
  name: "paymentChange",
  async check(KIV, payment) {
    const currentRecord = await fetchPayableRecordSilently(KIV, payment);
    const isMade = currentRecord && isPaymentStarted(currentRecord);
    const mayStillArrive = !isMade && Date.now() - (payment.sentAt ?? 0) < PAYMENT_CONFIRMATION_TIMEOUT_MS;
    return mayStillArrive ? undefined : currentRecord && { isMade, currentRecord };
  },
  getAlert(_KIV, { kind }, { state, currentRecord = {} }) {
    if (kind === "reservation" && isReservationCancelled(currentRecord))
      return { type: "warning", msg: getCancelledAppointmentPaymentText(currentRecord) };
    if (state === "notMade") return { msg: t("Kiv Payment Not Received") };
    if (state !== "made") return { msg: t("Kiv Payment Unknown Text") };
    return { msg: t(isPaymentReceived(currentRecord) ? "Transaction Ok Title" : "Kiv Payment Being Confirmed") };
  },
  onMade(KIV, { kind, id }) {
    deletePendingPayment(KIV, buildPaymentKey(kind, id));
    invalidatePayableRecords(KIV, kind);
  },
};
