import type { Digits, Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { isPaymentKnown } from "../../records/reservation-status.ts";
import { findUnderWay, forgetUnderWay } from "../../services/payments-under-way.ts";
import { pause } from "../../utilities/pending.ts";
import type { ProviderUtilities } from "./contract.ts";
import type { PaymentEnds } from "./ends/ends.ts";
import type { PaymentEntity, PaymentKind } from "./model.ts";
import { lookUp } from "./requests.ts";
import type { Pay } from "./view/pay-view.ts";

/** One opened payment page, with all that follows from its button. */
export interface RunningPayment {
  kind: PaymentKind;
  id: Id;
  userid: Id | null | undefined;
  /** Names the payment in the browser's storage. */
  key: string;
  /** What the patient knows it by. */
  about: string;
  view: Pay;
  ends: PaymentEnds;
  provider: ProviderUtilities;
  /** The amounts to which the patient has said yes, by pressing the button below them. */
  amounts: Digits[];
  /** This page's own attempt, by its moment. */
  attempt?: number;
  /** When the patient last went to the provider, as far as this page knows and has said. */
  knownAttempt?: number;
  /** Shows the page anew, with the amount that the platform has named. */
  reopen(amount: Digits): void;
  /** Finds the patient also after they have left the page. */
  outcome: Outcome;
  /** The patient has left the page: nothing that comes later may lead anywhere. */
  isOver(): boolean;
}

export const isAttemptOpen = (KIV: Kiv, { key, attempt }: RunningPayment): boolean =>
  findUnderWay(KIV, key, ({ at }) => at === attempt) !== undefined;

/** Nothing was charged by it. Another window may have paid all the same. */
export const forgetAttempt = (KIV: Kiv, { key, attempt }: RunningPayment): void =>
  forgetUnderWay(KIV, key, ({ at }) => at === attempt);

/** Milliseconds for which a request that has lost its sender may still be carried out; banks take their time. */
export const GRACE = 30_000;
/** After so many nobody should have to wait any longer without a word for a platform that does not answer. */
export const PATIENCE = 12_000;
export const PAUSE = 3000;

/** The state before this window may charge. What another one has sent and not followed up is waited for. */
export async function statusBefore(KIV: Kiv, payment: RunningPayment): Promise<PaymentEntity | undefined> {
  for (;;) {
    const now = await lookUp(KIV, payment);
    const other = findUnderWay(KIV, payment.key);
    const isBeingSent = other?.by === "sent" && Date.now() - other.at < GRACE;
    if (payment.isOver() || (now && isPaymentKnown(now)) || !isBeingSent) return now;
    await pause(PAUSE);
  }
}
