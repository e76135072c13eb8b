/*
 * Shows the result of a payment request and keeps it current while the page is open.
 * `payRequestDone` loads the record, and `outcomeView` weighs it against the result in the
 * address, a stored refusal and the attempt stored in this browser. Each record with a new state
 * passes through `follow`, which shows it and waits for the next change until the payment is
 * settled. The nested functions share `request`, `patient` and `refusal`, which belong to a single
 * call.
 */
import type { Id } from "../../../core/envelope.ts";
import { formatInstanceDate, formatTimeFromTimestamp } from "../../../core/formats/date-helpers.ts";
import { formatFullDay } from "../../../core/formats/human-dates.ts";
import { showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showFailedPage } from "../../../core/navigation/page-problem.ts";
import { patientInQuestion } from "../../../records/reservation-patient.ts";
import {
  isPaymentKnown,
  isPaymentReturned,
  isPaymentSettled,
  isPaymentTaken,
} from "../../../records/reservation-status.ts";
import { awaitPayment, takeProviderEnd } from "../../../services/late-payment.ts";
import { findUnderWay, forgetUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { hasOtherState } from "../ends/ends.ts";
import { takeFinalRefusal } from "../final-refusals.ts";
import type { PaymentEntity } from "../model.ts";
import { getPayable, lookUp, RefusedEntity } from "../requests.ts";
import { type PaidRequest, ResponseFailed, ResponsePending, ResponseSuccess } from "./views.ts";

export type RequestResponse = "success" | "failed";

/**
 * The platform counts in seconds and `Date` in milliseconds, so 1700000000 becomes 1700000000000.
 */
const dateAndTime = (KIV: Kiv, seconds: number) =>
  `${formatFullDay(KIV, formatInstanceDate(KIV, new Date(seconds * 1000)))}, ${formatTimeFromTimestamp(KIV, seconds)}`;

interface KnownHere {
  pay: () => void;
  /** The patient has begun to pay in this browser. */
  isUnderWay?: boolean;
  patient?: string;
  /** Why the request can no longer be paid. */
  refusal?: string;
}

/** What the platform knows of the payment wins over what the address says of it. */
export function outcomeView(
  KIV: Kiv,
  request: PaymentEntity | undefined,
  response: RequestResponse,
  { pay, isUnderWay = false, patient = "", refusal }: KnownHere,
) {
  const verified = request !== undefined && isPaymentTaken(request);
  const hasFailed = response === "failed" || refusal !== undefined;
  // Without a record the result is a failure, even if the address says "success". With a record,
  // "failed" or a refusal counts only while the platform knows of no payment.
  if (!request || (hasFailed && !isPaymentKnown(request))) return new ResponseFailed(pay, refusal);
  // Passes `pay` on only if no attempt is under way in this browser, so that a second payment is
  // not offered while the first may still arrive.
  if (!isPaymentKnown(request) && !isUnderWay) return new ResponsePending(pay);
  if (request.payment_status === null) return new ResponsePending();
  const { payment_reason: item, price, created, paymentid, payment_timestamp } = request;
  // Empty times become empty text, because `Number(null)` is 0 and would show a date around the
  // start of 1970.
  const details: PaidRequest = {
    item,
    patient,
    price: showPrice(KIV, price),
    created: empty(created) ? "" : dateAndTime(KIV, Number(created)),
    paymentid,
    payment_date: empty(payment_timestamp) ? "" : dateAndTime(KIV, Number(payment_timestamp)),
    verified,
    refunded: isPaymentReturned(request),
  };
  return new ResponseSuccess(details);
}

/** Shows how the payment of a request stands, and its confirmation as soon as it comes. */
export async function payRequestDone(KIV: Kiv, id: Id, userid: Id, response: RequestResponse): Promise<void> {
  const route = KIV.getCurrentRoute();
  const isLeft = () => KIV.getCurrentRoute() !== route;
  const key = paymentKey("request", id);
  takeProviderEnd(KIV, key);
  // Reading the reason deletes it, so it is kept here for each later call of `show`.
  let refusal = takeFinalRefusal(key);
  let patient = "";
  const show = (request?: PaymentEntity) => {
    // Once the platform knows of the payment, the record alone decides, and the stored attempt is
    // no longer needed.
    if (request && isPaymentKnown(request)) forgetUnderWay(KIV, key);
    // An attempt marked "unheard" counts as if there were none.
    const view = outcomeView(KIV, request, response, {
      pay: () => KIV.trigger("payment:payRequest", id, userid),
      isUnderWay: ![undefined, "unheard"].includes(findUnderWay(KIV, key)?.by),
      patient,
      refusal,
    });
    KIV.mainRegion.show(view, reread);
    return view;
  };
  KIV.TM.blockLoading();
  let request: PaymentEntity | undefined;
  try {
    request = await getPayable(KIV, "request", id, userid);
    patient = patientInQuestion(KIV, request);
  } catch (failure) {
    if (isLeft() || !KIV.isLoggedIn()) return;
    // Without an answer nobody knows whether the payment has failed.
    if (!(failure instanceof RefusedEntity)) return showFailedPage(KIV, "payment", route ?? "payment");
    // The clinic's message replaces the stored reason, unless it is empty.
    refusal = failure.message || refusal;
  }
  if (isLeft()) return;
  KIV.TM.unblockLoading();
  KIV.trigger("showBack", false);
  follow(request);

  // Returns whether the platform answered, not whether anything changed. The view is rebuilt only
  // for a different state.
  async function reread(): Promise<boolean> {
    const now = await lookUp(KIV, { kind: "request", id });
    if (now && !isLeft() && (!request || hasOtherState(now, request))) follow(now);
    return now !== undefined;
  }

  /** The page changes with the record, also from "not paid yet"; after a while it goes on saying what was known last. */
  function follow(known?: PaymentEntity): void {
    request = known;
    const view = show(known);
    if (!known || refusal !== undefined || isPaymentSettled(known)) return;
    // Compares with the record of this call. When the state changes, `follow` shows the new record
    // and starts a new wait for it.
    const end = awaitPayment(
      KIV,
      () => lookUp(KIV, { kind: "request", id }),
      (now) => now !== undefined && hasOtherState(now, known),
      (now) => {
        if (!isLeft()) follow(now);
      },
    );
    // Ends the wait together with its view, so that waits do not pile up when a newer record
    // replaces the view.
    view.on("destroy", end);
  }
}
