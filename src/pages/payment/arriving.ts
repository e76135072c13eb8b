import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { isPaymentKnown, isPaymentTaken } from "../../records/reservation-status.ts";
import { forgetUnderWay, rememberUnderWay } from "../../services/payments-under-way.ts";
import { Pollinger } from "../../utilities/poller.ts";
import { announcePayment } from "./changes.ts";
import type { PaymentEntity } from "./model.ts";
import { lookUp } from "./requests.ts";
import type { RunningPayment } from "./running-payment.ts";

export function arrive(KIV: Kiv, payment: RunningPayment, msg?: string): void {
  // The page of a request forgets it, once its record tells of the money too.
  if (payment.kind === "request") rememberUnderWay(KIV, payment.key, "paid", payment.attempt);
  else forgetUnderWay(KIV, payment.key);
  announcePayment(KIV, payment.kind);
  payment.ends.paid(msg);
}

/** Leads to the outcome of a payment that the platform has, wherever it came from. */
export function arriveAsFound(KIV: Kiv, payment: RunningPayment, now: PaymentEntity): void {
  if (!payment.ends.isCalledOff(now)) {
    arrive(KIV, payment, isPaymentTaken(now) ? undefined : t("Kiv Payment Being Confirmed"));
    return;
  }
  forgetUnderWay(KIV, payment.key);
  announcePayment(KIV, payment.kind);
  payment.ends.calledOff(now);
}

const INTERVAL = 5000;

/** Asks again and again, without a word to the patient, and leads on once only. */
export function poll(
  KIV: Kiv,
  payment: RunningPayment,
  isEnd: (now: PaymentEntity) => boolean,
  end: (now?: PaymentEntity) => void,
) {
  const poller = Pollinger<PaymentEntity | undefined>({
    pollingFunction: () => lookUp(KIV, payment),
    stopFunction: (now) => {
      if (payment.isOver()) poller.halt();
      return now !== undefined && !payment.isOver() && isEnd(now);
    },
    timeout: INTERVAL,
    maxExecutionTime: KIV.constants.PAYMENT_MAX_MINUTES_TIMEOUT * 60_000,
    stopOnWindowsChange: true,
  });
  poller.run().then(
    (now) => {
      if (!payment.isOver()) end(now);
    },
    () => {
      if (!payment.isOver()) end();
    },
  );
  payment.view.on("destroy", poller.halt);
}

/** The patient has paid at the provider before, perhaps, and the platform will learn of it while the page is open. */
export function watchBehindPage(KIV: Kiv, payment: RunningPayment): void {
  poll(KIV, payment, isPaymentKnown, (now) => {
    if (now && payment.view.progress.advance("found")) arriveAsFound(KIV, payment, now);
  });
}
