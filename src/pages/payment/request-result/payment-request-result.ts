/*
 * Shows the result page of a payment request and keeps it current. `payRequestDone` loads the
 * platform's record, `createPaymentRequestView` picks a view from that record, the result in the
 * URL and the payment stored in this browser, and polling repeats this whenever the status
 * changes. The inner functions share `request`, `patient` and `refusal`, so a later refresh starts
 * from what the last one has shown.
 */
import { formatInstanceDate, formatTimeFromTimestamp } from "../../../core/formats/date-helpers.ts";
import { formatWeekdayDayMonthYear } from "../../../core/formats/human-dates.ts";
import { formatPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showErrorPage } from "../../../core/navigation/error-page.ts";
import type { Id } from "../../../core/platform-data.ts";
import { getPatientNameForStaffAndFamilies } from "../../../records/reservation-patient.ts";
import {
  isPaymentReceived,
  isPaymentReceivedOrRefunded,
  isPaymentRefunded,
  isPaymentStarted,
} from "../../../records/reservation-status.ts";
import { pollPayment, savePaymentResultFromUrl } from "../../../services/payment-result.ts";
import { buildPaymentKey, deletePendingPayment, findPendingPayment } from "../../../services/pending-payments.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { takeFinalRefusal } from "../final-refusals.ts";
import type { PayableRecord } from "../payment-types.ts";
import { fetchPayableRecord, fetchPayableRecordSilently, RecordRefusedError } from "../requests.ts";
import { hasPaymentStatusChanged } from "../result-handlers/result-handlers.ts";
import {
  type PaymentRequestDetails,
  ResponseFailed,
  ResponsePending,
  ResponseSuccess,
} from "./payment-request-result-views.ts";

export type PaymentRequestResult = "success" | "failed";

/**
 * `Date` expects milliseconds, but the platform's timestamps are in seconds: 1700000000 becomes
 * 1700000000000. The time formatter takes the seconds unchanged.
 */
const formatDateAndTime = (KIV: Kiv, seconds: number) =>
  `${formatWeekdayDayMonthYear(KIV, formatInstanceDate(KIV, new Date(seconds * 1000)))}, ${formatTimeFromTimestamp(KIV, seconds)}`;

interface PaymentRequestViewOptions {
  pay: () => void;
  /** The patient has started a payment in this browser. */
  isPending?: boolean;
  patient?: string;
  /** Why the payment request can no longer be paid. */
  refusal?: string;
}

/**
 * Creates the page for the result of a payment request. The platform's record has priority over the result in the URL.
 */
export function createPaymentRequestView(
  KIV: Kiv,
  request: PayableRecord | undefined,
  response: PaymentRequestResult,
  { pay, isPending = false, patient = "", refusal }: PaymentRequestViewOptions,
) {
  const verified = request !== undefined && isPaymentReceived(request);
  const hasFailed = response === "failed" || refusal !== undefined;
  // A started payment outweighs a failure in the URL or a refusal, so "failed" together with a
  // started record continues below. Without a record, the result is a failure even if the response
  // is "success". An undefined `refusal` leaves the view's default, which offers another attempt.
  if (!request || (hasFailed && !isPaymentStarted(request))) return new ResponseFailed(pay, refusal);
  if (!isPaymentStarted(request) && !isPending) return new ResponsePending(pay);
  // Reached without a platform status if this browser has a pending payment. The view then gets no
  // `pay` callback, so that the patient does not pay twice.
  if (request.payment_status === null) return new ResponsePending();
  const { payment_reason: item, price, created, paymentid, payment_timestamp } = request;
  // Timestamps may be missing. Without the `empty` checks, null would be formatted as a date in
  // 1970 and undefined as an invalid date.
  const details: PaymentRequestDetails = {
    item,
    patient,
    price: formatPrice(KIV, price),
    created: empty(created) ? "" : formatDateAndTime(KIV, Number(created)),
    paymentid,
    payment_date: empty(payment_timestamp) ? "" : formatDateAndTime(KIV, Number(payment_timestamp)),
    verified,
    refunded: isPaymentRefunded(request),
  };
  return new ResponseSuccess(details);
}

/** Shows the result of a payment request, and updates the page when the payment status changes. */
export async function payRequestDone(KIV: Kiv, id: Id, userid: Id, response: PaymentRequestResult): Promise<void> {
  // Remembered before the first `await`, so that each later step can tell whether the user has
  // moved to another page in the meantime.
  const route = KIV.getCurrentRoute();
  const isPageLeft = () => KIV.getCurrentRoute() !== route;
  const key = buildPaymentKey("request", id);
  savePaymentResultFromUrl(KIV, key);
  let refusal = takeFinalRefusal(key);
  let patient = "";
  const showResult = (request?: PayableRecord) => {
    // Must happen before the view is created, because `isPending` below is read from the same
    // stored payment. A stored step of "unconfirmed" counts like no stored payment, so the pay
    // button remains.
    if (request && isPaymentStarted(request)) deletePendingPayment(KIV, key);
    const view = createPaymentRequestView(KIV, request, response, {
      pay: () => KIV.trigger("payment:payRequest", id, userid),
      isPending: ![undefined, "unconfirmed"].includes(findPendingPayment(KIV, key)?.step),
      patient,
      refusal,
    });
    KIV.mainRegion.show(view, refreshResult);
    return view;
  };
  KIV.TM.blockLoading();
  let request: PayableRecord | undefined;
  try {
    request = await fetchPayableRecord(KIV, "request", id, userid);
    patient = getPatientNameForStaffAndFamilies(KIV, request);
  } catch (error) {
    // Nothing is shown if the user has left or the session has ended, because the page would
    // replace the one that is now open.
    if (isPageLeft() || !KIV.isLoggedIn()) return;
    // Shows an error page, because it is unknown whether the payment was successful.
    if (!(error instanceof RecordRefusedError)) return showErrorPage(KIV, "payment", route ?? "payment");
    // A refusal without a message keeps the remembered reason. If there is none either, `refusal`
    // stays undefined and the failed page offers another attempt.
    refusal = error.message || refusal;
  }
  if (isPageLeft()) return;
  KIV.TM.unblockLoading();
  KIV.trigger("showBack", false);
  showAndPoll(request);

  async function refreshResult(): Promise<boolean> {
    const currentRequest = await fetchPayableRecordSilently(KIV, { kind: "request", id });
    // If no record has been shown yet, the first one that arrives counts as a change and replaces
    // the failed page. The return value tells whether a record was fetched, not whether the page
    // has changed.
    if (currentRequest && !isPageLeft() && (!request || hasPaymentStatusChanged(currentRequest, request)))
      showAndPoll(currentRequest);
    return currentRequest !== undefined;
  }

  /**
   * Shows the request and polls it until its status changes. After some time, polling stops and the page keeps the last
   * status.
   */
  function showAndPoll(currentRequest?: PayableRecord): void {
    // Becomes the record with which `refreshResult` compares the next one.
    request = currentRequest;
    const view = showResult(currentRequest);
    // Polls only while the status can still change the page: not without a record, after a
    // refusal, or once the payment is received or refunded.
    if (!currentRequest || refusal !== undefined || isPaymentReceivedOrRefunded(currentRequest)) return;
    const stopPolling = pollPayment(
      KIV,
      () => fetchPayableRecordSilently(KIV, { kind: "request", id }),
      (newRequest) => newRequest !== undefined && hasPaymentStatusChanged(newRequest, currentRequest),
      (newRequest) => {
        // Starts a new round with the new record as the basis for comparison.
        if (!isPageLeft()) showAndPoll(newRequest);
      },
    );
    // Ends this round together with its view, so that a replaced page does not keep polling beside
    // its successor.
    view.on("destroy", stopPolling);
  }
}
