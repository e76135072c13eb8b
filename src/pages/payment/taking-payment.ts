import type { Digits } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { pageAround } from "../../core/navigation/parent-frame.ts";
import { t } from "../../phrases/translator.ts";
import { isPaymentKnown, isPaymentTaken } from "../../records/reservation-status.ts";
import {
  alone,
  findUnderWay,
  forgetUnderWay,
  isLeftToProvider,
  rememberUnderWay,
  type UnderWay,
} from "../../services/payments-under-way.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pause } from "../../utilities/pending.ts";
import { noteSent, tellElsewhere, tellNotBegun } from "./after-leaving.ts";
import { arrive, arriveAsFound, poll, watchBehindPage } from "./arriving.ts";
import { announcePayment } from "./changes.ts";
import { NOT_SENT, ONGOING, WAY_TO_PAY } from "./contract.ts";
import type { ProviderEnd } from "./ends/ends.ts";
import type { PaymentEntity } from "./model.ts";
import { amountOf } from "./payment-model.ts";
import { lookUp, postPayment } from "./requests.ts";
import { forgetAttempt, GRACE, PATIENCE, PAUSE, type RunningPayment, statusBefore } from "./running-payment.ts";

/** The page gives way to a mask, which must not leave anybody wondering what becomes of the money. */
function wait(KIV: Kiv, msg: string): void {
  KIV.TM.blockLoading();
  KIV.execute("KIV:alert", { type: "info", msg });
}

const isSameAmount = (one: Digits, other: Digits) => String(one) === String(other) || Number(one) === Number(other);

/**
 * A page may stand open for long: another window has paid, the clinic has cancelled the appointment or changed its
 * price. True when nothing may be charged from this page, and the patient is led to what holds now.
 */
function isOutdated(KIV: Kiv, payment: RunningPayment, now: PaymentEntity): boolean {
  const { kind, ends, view, amounts, reopen } = payment;
  const amount = amountOf(now, kind);
  const isPriceKnown = empty(amount) || amounts.some((known) => isSameAmount(known, amount));
  if (!isPaymentKnown(now) && !ends.isCalledOff(now) && isPriceKnown) return false;
  view.progress.advance("leave");
  if (isPaymentKnown(now)) {
    arriveAsFound(KIV, payment, now);
  } else if (ends.isCalledOff(now)) {
    announcePayment(KIV, payment.kind);
    ends.calledOff(now);
  } else {
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Price Changed") });
    reopen(amount);
  }
  return true;
}

/** Another window has paid at the provider's, or is there: whoever wants to go there too is told so, once. */
function isAtProviderElsewhere(KIV: Kiv, payment: RunningPayment): boolean {
  if (findUnderWay(KIV, payment.key)?.by === "paid") {
    payment.view.progress.advance("leave");
    return payment.ends.reported("success");
  }
  const other = findUnderWay(KIV, payment.key, isLeftToProvider);
  if (!other || other.at <= (payment.knownAttempt ?? 0)) return false;
  tellOfProvider(KIV, payment, other);
  return true;
}

/** The patient may have paid there, and the platform will learn of it while the page is open. */
export function tellOfProvider(KIV: Kiv, payment: RunningPayment, { at }: UnderWay): void {
  payment.knownAttempt = at;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Left For Provider") });
  watchBehindPage(KIV, payment);
}

/** The provider begins to take the money by itself. */
export function leaveToProvider(KIV: Kiv, payment: RunningPayment, before?: number): void {
  payment.attempt = rememberUnderWay(KIV, payment.key, "provider", before);
  payment.knownAttempt = payment.attempt;
  KIV.localStorage.set("paymentLeft", { route: KIV.getCurrentRoute(), around: pageAround(KIV) });
}

/** Whether there is still something to pay, asked before a provider may begin. */
export async function isStillDue(KIV: Kiv, payment: RunningPayment): Promise<boolean> {
  const now = payment.isOver() ? undefined : await statusBefore(KIV, payment);
  if (payment.isOver()) {
    tellNotBegun(payment, now);
    return false;
  }
  if (!now) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Begun") });
    return false;
  }
  return !isOutdated(KIV, payment, now) && !isAtProviderElsewhere(KIV, payment);
}

/** For a page on which nobody has begun to pay. What was typed stays: pressed, the button asks the same. */
export async function rereadPayment(KIV: Kiv, payment: RunningPayment): Promise<boolean> {
  const { view } = payment;
  const fields = () => view.findAll<HTMLInputElement>("input:not([type=checkbox], [type=radio])");
  const isTyped = () => fields().some(({ value, defaultValue }) => value !== defaultValue);
  const isAtRest = () => !payment.isOver() && view.progress.step === "form" && !isTyped();
  if (!isAtRest()) return true;
  const now = await lookUp(KIV, payment);
  if (now && isAtRest()) isOutdated(KIV, payment, now);
  return now !== undefined;
}

/** Has the platform charge, once. */
export async function sendPayment(KIV: Kiv, payment: RunningPayment, data: Record<string, unknown>): Promise<void> {
  const { view, key } = payment;
  if (payment.isOver() || !view.progress.advance("post")) return;
  wait(KIV, t("Kiv Payment Being Sent"));
  // Without an answer for this person the sending never ends, and must not hold up whoever pays next.
  await alone(key, () => new Promise<void>((end, fail) => sendAlone(KIV, payment, data, end).then(end, fail)));
}

async function sendAlone(
  KIV: Kiv,
  payment: RunningPayment,
  data: Record<string, unknown>,
  onWithheld: () => void,
): Promise<void> {
  const { kind, id, view, ends, provider, key } = payment;
  const { progress } = view;
  // A card may be entered for minutes, and another window may have paid in them. A further step belongs to a payment
  // that the platform already knows as begun: only what is surely paid holds it up.
  const isFurtherStep = !empty(data.payment_ongoing);
  const before = await (isFurtherStep ? lookUp : statusBefore)(KIV, payment);
  if (payment.isOver()) {
    tellNotBegun(payment, before);
    return;
  }
  if (isFurtherStep) {
    if (before && isPaymentTaken(before)) {
      progress.advance("found");
      arriveAsFound(KIV, payment, before);
      return;
    }
  } else if (before && isOutdated(KIV, payment, before)) {
    return;
  } else if (!before || isAtProviderElsewhere(KIV, payment)) {
    // Whoever has paid there is led to the outcome.
    if (!progress.advance("refused")) return;
    KIV.TM.unblockLoading();
    if (!before) KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Begun") });
    provider.actionAfterErrorAlert(view, { result: "ERROR", exception: NOT_SENT });
    return;
  }
  payment.attempt = rememberUnderWay(KIV, key, "sent", isFurtherStep ? payment.attempt : undefined);
  // A phone that ends the app starts it on another page.
  if (isMobileApp()) noteSent(KIV, payment);
  const answer = await postPayment(KIV, kind, id, data, payment.outcome, onWithheld);
  // What comes after the patient has left still tells the next visit whether there is something to find out.
  if (answer?.exception === ONGOING) leaveToProvider(KIV, payment, payment.attempt);
  else if (answer?.result === "OK") forgetUnderWay(KIV, key);
  else if (answer) forgetAttempt(KIV, payment);
  announcePayment(KIV, payment.kind);
  if (payment.isOver()) {
    // Whoever opens the payment once more must not have to wait for this.
    void tellElsewhere(KIV, payment, answer);
    return;
  }
  if (!KIV.isLoggedIn()) return;
  if (!answer) {
    progress.advance("silence");
    await findOut(KIV, payment);
    return;
  }
  noteSent(KIV, payment);
  if (answer.result === "OK") {
    progress.advance("accepted");
    arrive(KIV, payment, answer.msg);
    return;
  }
  if (answer.exception === ONGOING) {
    progress.advance("ongoing");
    KIV.execute("KIV:clearAlert");
    KIV.TM.unblockLoading();
    provider.actionAfterErrorAlert(view, answer);
    return;
  }
  // A second attempt is refused when the first one has charged without saying so. What the platform calls submitted
  // after a further step may be the very payment that was refused.
  const now = await lookUp(KIV, payment);
  if (payment.isOver()) {
    void tellElsewhere(KIV, payment, answer);
    return;
  }
  if (now && (isFurtherStep ? isPaymentTaken(now) : isPaymentKnown(now))) {
    progress.advance("found");
    arriveAsFound(KIV, payment, now);
  } else if (ends.refused(answer)) {
    progress.advance("leave");
  } else {
    progress.advance("refused");
    KIV.TM.unblockLoading();
    KIV.execute("KIV:alert", { type: "danger", msg: answer.msg || t("Transaction Ko Title"), matter: WAY_TO_PAY });
    provider.actionAfterErrorAlert(view, answer);
  }
}

/**
 * Finds out what has become of a payment without an answer. As long as the platform cannot tell, the page offers to
 * look again, and not to pay.
 */
export async function findOut(KIV: Kiv, payment: RunningPayment, sentAt = Date.now()): Promise<void> {
  const { view, provider } = payment;
  view.askToLookAgain(undefined);
  wait(KIV, t("Kiv Payment Being Looked Up"));
  for (;;) {
    const now = await lookUp(KIV, payment);
    if (payment.isOver()) return tellElsewhere(KIV, payment, undefined, sentAt);
    if (now && isPaymentKnown(now)) {
      view.progress.advance("found");
      arriveAsFound(KIV, payment, now);
      return;
    }
    if (Date.now() - sentAt >= (now ? GRACE : PATIENCE)) {
      KIV.TM.unblockLoading();
      if (now) break;
      KIV.execute("KIV:clearAlert");
      return view.askToLookAgain(() => findOut(KIV, payment, sentAt));
    }
    await pause(PAUSE);
    if (payment.isOver()) return tellElsewhere(KIV, payment, undefined, sentAt);
  }
  forgetAttempt(KIV, payment);
  view.progress.advance("missing");
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Not Received") });
  // The same card once more: the provider charges what it has made of a card only once.
  provider.actionAfterErrorAlert(view, { result: "ERROR", exception: NOT_SENT });
  watchBehindPage(KIV, payment);
}

/** The provider charges by itself: the page waits until the platform has heard of it. */
export function waitForProvider(KIV: Kiv, payment: RunningPayment): void {
  const { view, ends, key } = payment;
  if (payment.isOver() || !view.progress.advance("wait")) return;
  leaveToProvider(KIV, payment);
  poll(KIV, payment, ends.endsWait, (now) => {
    // Whoever has closed the provider's window may have paid in it all the same.
    const leadsOn = view.progress.advance("end") || (now && isPaymentKnown(now) && view.progress.advance("found"));
    if (!leadsOn) return;
    if (now && isPaymentKnown(now)) forgetUnderWay(KIV, key);
    announcePayment(KIV, payment.kind);
    ends.waited(now);
  });
}

/** The provider's window has said how it ended. What has become of the money is for the platform to say. */
export async function takeReport(KIV: Kiv, payment: RunningPayment, end: ProviderEnd): Promise<void> {
  const { view, ends, kind, key } = payment;
  const { progress } = view;
  if (payment.isOver() || !progress.advance("report")) return;
  // The platform may hear of it later than the patient.
  if (end === "success") rememberUnderWay(KIV, key, "paid", payment.attempt);
  KIV.TM.blockLoading();
  const now = await lookUp(KIV, payment);
  if (payment.isOver()) return;
  if (!now && end !== "success") {
    await findOut(KIV, payment);
    return;
  }
  KIV.TM.unblockLoading();
  if (now && isPaymentKnown(now)) {
    progress.advance("found");
    arriveAsFound(KIV, payment, now);
    return;
  }
  if (end === "success") announcePayment(KIV, payment.kind);
  else forgetAttempt(KIV, payment);
  progress.advance(end === "close" && kind === "request" ? "close" : "end");
  if (!ends.reported(end)) KIV.TM.show(view.find("#paymentConditionContainer"));
}
