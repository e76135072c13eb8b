import type { Id, ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { FINISHED_PAYMENT } from "../../../core/navigation/page-change.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import { namingPatient } from "../../../records/reservation-patient.ts";
import { isPaymentReturned, isPaymentSettled } from "../../../records/reservation-status.ts";
import { findUnderWay, forgetUnderWay } from "../../../services/payments-under-way.ts";
import type { ProviderModule } from "../contract.ts";
import type { PaymentEntity } from "../model.ts";

/** Where a payment leads, by what has become of it. Each operation leaves the payment page, unless it says otherwise. */
export interface PaymentEnds {
  /** True when this cannot be paid, or need not be, and the patient has been led to the page that says why. */
  turnsAway(provider: ProviderModule | undefined): boolean;
  /** The platform knows of the money. `msg` is markup. */
  paid(msg?: string): void;
  /** The provider's window has reported how it ended, and the platform knows of no payment. False when the patient stays on the page. */
  reported(end: ProviderEnd): boolean;
  /** False when the refusal leaves room for another attempt on this page. */
  refused(answer: ResponseEnvelope): boolean;
  /** Whether there is no longer anything to pay for. */
  isCalledOff(now: PaymentEntity): boolean;
  calledOff(now: PaymentEntity): void;
  /** Whether the record that the platform now shows ends the wait for a provider. */
  endsWait(now: PaymentEntity): boolean;
  /** After the wait; without a record the time was up. */
  waited(now?: PaymentEntity): void;
}

export type ProviderEnd = "success" | "error" | "close";

export type EndsOf = (KIV: Kiv, entity: PaymentEntity, id: Id, userid: Id | null | undefined) => PaymentEnds;

/** What to say of something that turns out to be paid: thanks to whoever comes back from the provider's page. */
export function paidText(KIV: Kiv, key: string, now: PaymentEntity, alreadyPaid: string): string {
  if (!isPaymentSettled(now)) return t("Kiv Payment Being Confirmed");
  const isUnderWay = findUnderWay(KIV, key) !== undefined;
  if (isUnderWay) forgetUnderWay(KIV, key);
  if (isPaymentReturned(now)) return t("KIV Payment Request Refunded");
  return isUnderWay ? t("Transaction Ok Title") : alreadyPaid;
}

/** A missing state is another one than "to be paid". */
export const hasOtherState = (now: PaymentEntity, before: PaymentEntity): boolean =>
  String(now.payment_status ?? null) !== String(before.payment_status ?? null);

/** Takes the payment page out of the way back: whoever went there again would be led on once more. */
export const closePage = (KIV: Kiv): void => KIV.navigate(FINISHED_PAYMENT, { replace: true });

const PATIENCE = 2000;

/**
 * Leaves the outcome to whoever has opened the page. A browser may keep the page open all the same, because it asks
 * first or may not close it: then the page shows the outcome by itself.
 */
export function handBack(KIV: Kiv, leave: () => void, showHere: () => void): void {
  leave();
  const route = KIV.getCurrentRoute();
  setTimeout(() => {
    if (KIV.getCurrentRoute() === route) showHere();
  }, PATIENCE);
}

/** Gives the page back to whoever has opened it only for this payment; a patient of this app sees the outcome here. */
export function showToOpener(KIV: Kiv, showHere: () => void): void {
  if (KIV.fromMobileApp()) handBack(KIV, () => KIV.backToApp(), showHere);
  else if (KIV.fromBackOffice()) handBack(KIV, () => window.close(), showHere);
  else showHere();
}

export const success = (msg: string): AlertOptions => ({ type: "success", msg });
export const warning = (msg: string): AlertOptions => ({ type: "warning", msg });
export const danger = (msg: string): AlertOptions => ({ type: "danger", msg });

/** Says to staff, who pay for many people, whose payment it was. */
export const named = (KIV: Kiv, entity: PaymentEntity, alert: AlertOptions | null): AlertOptions | null =>
  alert && { ...alert, msg: namingPatient(KIV, entity, alert.msg) };
