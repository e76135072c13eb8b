import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { keepEntry } from "../../core/page/change-states.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { forgetChange, watchChange } from "../../core/page/ledger.ts";
import { isSessionLost } from "../../core/requests/answer-check.ts";
import { t } from "../../phrases/translator.ts";
import { isPaymentKnown, isPaymentTaken } from "../../records/reservation-status.ts";
import { findUnderWay, forgetUnderWay } from "../../services/payments-under-way.ts";
import { pause } from "../../utilities/pending.ts";
import { announcePayment, paymentMatter, sentPayment } from "./changes.ts";
import { NOT_SENT, ONGOING } from "./contract.ts";
import { danger, success, warning } from "./ends/ends.ts";
import type { PaymentEntity } from "./model.ts";
import { lookUp } from "./requests.ts";
import { forgetAttempt, GRACE, isAttemptOpen, PAUSE, type RunningPayment } from "./running-payment.ts";

/** The patient has pressed the button and left before anything was sent. */
export function tellNotBegun({ outcome }: RunningPayment, now: PaymentEntity | undefined): void {
  if (!now || !isPaymentKnown(now)) outcome.tell(warning(t("Kiv Payment Left Early")));
}

const inLedger = ({ kind, id, userid, key, about, attempt }: RunningPayment) => ({
  matter: paymentMatter(key),
  about,
  data: { kind, id, userid, sentAt: attempt },
});

/** Written down for the next start of the app, which may come before anybody knows; taken back once it is known. */
export function noteSent(KIV: Kiv, payment: RunningPayment): void {
  if (!findUnderWay(KIV, payment.key, ({ by, at }) => by === "sent" && at === payment.attempt)) {
    forgetChange(KIV, paymentMatter(payment.key));
    return;
  }
  const entry = { ...inLedger(payment), kind: sentPayment.name, ownerid: KIV.getLoggedUserId() };
  keepEntry(KIV, { ...entry, state: "sent", at: Date.now() });
}

/** Says to a patient who has gone on what has become of the money; without an answer the platform is asked for it. */
export async function tellElsewhere(
  KIV: Kiv,
  payment: RunningPayment,
  answer: ResponseEnvelope | undefined,
  sentAt = Date.now(),
): Promise<void> {
  const { outcome, key, ends } = payment;
  if (answer?.exception === NOT_SENT) return tellNotBegun(payment, undefined);
  // The sign-in page says why nothing was charged.
  if (answer && isSessionLost(answer)) return;
  const tell = (alert?: AlertOptions) => {
    forgetChange(KIV, paymentMatter(key));
    if (alert) outcome.tell(alert);
  };
  if (answer?.result === "OK") return tell(success(answer.msg || t("Transaction Ok Title")));
  if (answer?.exception === ONGOING) return tell(warning(t("Kiv Payment Unfinished")));
  for (;;) {
    // Nobody else's session may ask.
    const isAsked = KIV.isLoggedIn() && outcome.isOurs();
    const now = isAsked ? await lookUp(KIV, payment) : undefined;
    const isLate = Date.now() - sentAt >= GRACE;
    // The payment's or the appointment's own page has found it, and has said so. A phone that has slept for long has
    // forgotten the attempt by itself.
    if (!answer && isAsked && !isLate && !isAttemptOpen(KIV, payment)) return tell();
    if (now && isPaymentKnown(now)) {
      forgetUnderWay(KIV, key);
      announcePayment(KIV, payment.kind);
      if (ends.isCalledOff(now)) return tell(warning(t("Kiv Payment Of Cancelled Received")));
      return tell(success(t(isPaymentTaken(now) ? "Transaction Ok Title" : "Kiv Payment Being Confirmed")));
    }
    if (answer) return tell(danger(answer.msg || t("Transaction Ko Title")));
    if (now && isLate) {
      forgetAttempt(KIV, payment);
      return tell(warning(t("Kiv Payment Not Received")));
    }
    if (!isAsked || isLate) {
      if (isAsked) watchChange(KIV, sentPayment, { ...inLedger(payment), isShown: () => false });
      return outcome.tell(warning(t("Kiv Payment Unknown Text")));
    }
    await pause(PAUSE);
  }
}
