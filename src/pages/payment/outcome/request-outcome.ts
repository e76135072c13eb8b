import { constants } from "../../../core/constants.ts";
import type { Id } from "../../../core/envelope.ts";
import { formatInstanceDate, formatTimeFromTimestamp } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showFailedPage } from "../../../core/navigation/page-problem.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { Pollinger } from "../../../utilities/poller.ts";
import { isConfirmed, isPaid } from "../ends/ends.ts";
import type { PaymentEntity } from "../model.ts";
import { getPayable, lookUp, RefusedEntity } from "../requests.ts";
import { type PaidRequest, ResponseFailed, ResponsePending, ResponseSuccess } from "./views.ts";

export type RequestResponse = "success" | "failed";

const dateAndTime = (KIV: Kiv, seconds: number) =>
  `${formatInstanceDate(KIV, new Date(seconds * 1000))} - ${formatTimeFromTimestamp(KIV, seconds)}`;

/** What the platform knows of the payment wins over what the address says of it. */
export function outcomeView(
  KIV: Kiv,
  request: PaymentEntity | undefined,
  response: RequestResponse,
  payAgain: () => void,
) {
  const status = wholeNumber(request?.payment_status);
  const isOneOf = (...states: number[]) => states.includes(status);
  const verified = request !== undefined && isConfirmed(request);
  if (!request || (response === "failed" && !isPaid(request))) return new ResponseFailed(payAgain);
  if (Number.isNaN(status)) return new ResponsePending();
  const { payment_reason: item, price, created, paymentid, payment_timestamp } = request;
  const details: PaidRequest = {
    item,
    price,
    created,
    paymentid,
    payment_date: empty(payment_timestamp) ? "" : dateAndTime(KIV, Number(payment_timestamp)),
    verified,
    refunded: isOneOf(constants.RES_REFUNDED_PAYMENT, constants.RES_SUBMITTED_REFUND),
  };
  return new ResponseSuccess(KIV, details);
}

/** Confirmed or given back: nothing that a patient would wait for. */
const isSettled = ({ payment_status }: PaymentEntity): boolean =>
  wholeNumber(payment_status) > constants.RES_SUBMITTED_PAYMENT;

/** Shows how the payment of a request stands, and its confirmation as soon as it comes. */
export async function payRequestDone(KIV: Kiv, id: Id, userid: Id, response: RequestResponse): Promise<void> {
  const route = KIV.getCurrentRoute();
  const isLeft = () => KIV.getCurrentRoute() !== route;
  const show = (request?: PaymentEntity) => {
    const view = outcomeView(KIV, request, response, () => KIV.trigger("payment:payRequest", id, userid));
    KIV.mainRegion.show(view);
    return view;
  };
  KIV.TM.blockLoading();
  let request: PaymentEntity | undefined;
  try {
    request = await getPayable(KIV, "request", id);
  } catch (failure) {
    if (isLeft() || !KIV.isLoggedIn()) return;
    // Without an answer nobody knows whether the payment has failed.
    if (!(failure instanceof RefusedEntity)) return showFailedPage(KIV, "payment", route ?? "payment");
  }
  if (isLeft()) return;
  KIV.TM.unblockLoading();
  KIV.trigger("showBack", false);
  const view = show(request);
  if (view instanceof ResponseFailed || (request && isSettled(request))) return;

  const poller = Pollinger({
    pollingFunction: () => lookUp(KIV, "request", id),
    stopFunction: (now) => now !== undefined && isSettled(now),
    timeout: 5000,
    maxExecutionTime: constants.PAYMENT_MAX_MINUTES_TIMEOUT * 60_000,
    stopOnWindowsChange: true,
  });
  view.on("destroy", poller.halt);
  // After that time the page goes on saying that the payment is not confirmed.
  const confirmed = await poller.run().catch(() => undefined);
  if (confirmed && !isLeft()) show(confirmed);
}
