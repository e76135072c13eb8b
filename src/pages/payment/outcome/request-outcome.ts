import type { Id } from "../../../core/envelope.ts";
import { formatInstanceDate, formatTimeFromTimestamp } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showFailedPage } from "../../../core/navigation/page-problem.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { isConfirmed, isPaid } from "../ends/ends.ts";
import type { PaymentEntity } from "../model.ts";
import { getPayable, RefusedEntity } from "../requests.ts";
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
  const { constants } = KIV;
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

/** Shows how the payment of a request stands; a reload asks again. */
export async function payRequestDone(KIV: Kiv, id: Id, userid: Id, response: RequestResponse): Promise<void> {
  const route = KIV.getCurrentRoute();
  KIV.TM.blockLoading();
  let request: PaymentEntity | undefined;
  try {
    request = await getPayable(KIV, "request", id);
  } catch (failure) {
    if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return;
    // Without an answer nobody knows whether the payment has failed.
    if (!(failure instanceof RefusedEntity)) return showFailedPage(KIV, "payment", route ?? "payment");
  }
  if (KIV.getCurrentRoute() !== route) return;
  KIV.TM.unblockLoading();
  KIV.trigger("showBack", false);
  KIV.mainRegion.show(outcomeView(KIV, request, response, () => KIV.trigger("payment:payRequest", id, userid)));
}
