import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { getSharedStore } from "../core/session/browser-session.ts";
import { runWithWindowLock } from "../utilities/window-lock.ts";

/**
 * An attempt to pay that the clinic has not confirmed yet. All windows of this browser share these attempts. An attempt
 * contains no card data. It is deleted when the clinic has confirmed the payment, or when the payment has failed or was
 * cancelled.
 */
export interface PaymentAttempt {
  /**
   * The latest step of the attempt.
   * - "sent": the app has sent the payment to the platform.
   * - "provider": the payment continues at the payment provider.
   * - "app": the phone app has opened the payment in a browser.
   * - "paid": the provider has reported the payment, but the clinic does not know about it yet.
   * - "unconfirmed": `findPendingPayment` returns this instead of "paid" if the clinic still does not know about the
   * payment after 30 minutes.
   */
  step: "sent" | "provider" | "app" | "paid" | "unconfirmed";
  ownerid: Id | undefined;
  /** Start of the attempt in milliseconds, which also identifies the attempt. */
  startedAt: number;
}

const PENDING_PAYMENTS_STORAGE_KEY = "payments_under_way";
const ATTEMPT_MAX_AGE_MS = 30 * 60_000;

export type PendingPayments = Record<string, PaymentAttempt[]>;
type PaymentAttemptFilter = (attempt: PaymentAttempt) => boolean;

export const buildPaymentKey = (kind: "reservation" | "document" | "request", id: Id): string => `${kind}/${id}`;

const isRecentAttempt: PaymentAttemptFilter = ({ startedAt }) => Date.now() - startedAt < ATTEMPT_MAX_AGE_MS;

function getPendingPayments(KIV: Kiv): PendingPayments {
  const all = Object.entries(getSharedStore(KIV).get(PENDING_PAYMENTS_STORAGE_KEY) ?? {}).map(
    ([key, attempts]) =>
      [key, attempts.filter((attempt) => attempt.step === "paid" || isRecentAttempt(attempt))] as const,
  );
  return Object.fromEntries(all.filter(([, attempts]) => attempts.length > 0));
}

function updateStoredAttempts(
  KIV: Kiv,
  key: string,
  updateAttempts: (attempts: PaymentAttempt[]) => PaymentAttempt[],
): void {
  const { [key]: previousAttempts = [], ...others } = getPendingPayments(KIV);
  const newAttempts = updateAttempts(previousAttempts);
  const newPayments = newAttempts.length > 0 ? { ...others, [key]: newAttempts } : others;
  if (Object.keys(newPayments).length > 0) getSharedStore(KIV).set(PENDING_PAYMENTS_STORAGE_KEY, newPayments);
  else getSharedStore(KIV).unset(PENDING_PAYMENTS_STORAGE_KEY);
}

/**
 * Saves an attempt and returns its start time, which identifies it. If this is the next step of an attempt,
 * `previousStart` is the start time of the previous step, which is deleted.
 */
export function savePendingPayment(
  KIV: Kiv,
  key: string,
  step: PaymentAttempt["step"],
  previousStart?: number,
): number {
  const attempt: PaymentAttempt = { step, ownerid: KIV.getLoggedUserId(), startedAt: Date.now() };
  updateStoredAttempts(KIV, key, (attempts) => [
    ...attempts.filter(({ startedAt }) => startedAt !== previousStart),
    attempt,
  ]);
  return attempt.startedAt;
}

/**
 * Deletes the payment's attempts, or only those for which `isOver` returns true. Call this when their result is known.
 */
export const deletePendingPayment = (KIV: Kiv, key: string, isOver: PaymentAttemptFilter = () => true): void =>
  updateStoredAttempts(KIV, key, (attempts) => attempts.filter((attempt) => !isOver(attempt)));

/**
 * Returns the user's most important attempt: first "paid", so that the patient does not pay twice, then "sent", which
 * the app can check, and otherwise the latest.
 */
export function findPendingPayment(
  KIV: Kiv,
  key: string,
  isIncluded: PaymentAttemptFilter = () => true,
): PaymentAttempt | undefined {
  const userid = String(KIV.getLoggedUserId());
  const attempts = (getPendingPayments(KIV)[key] ?? [])
    .filter(({ ownerid }) => String(ownerid) === userid)
    .map(
      (attempt): PaymentAttempt =>
        attempt.step === "paid" && !isRecentAttempt(attempt) ? { ...attempt, step: "unconfirmed" } : attempt,
    )
    .filter(isIncluded);
  const findLatest = (step: PaymentAttempt["step"]) => attempts.findLast((attempt) => attempt.step === step);
  return findLatest("paid") ?? findLatest("sent") ?? attempts.at(-1);
}

const isStartedAtProvider: PaymentAttemptFilter = ({ step }) => step === "provider" || step === "app";

export const isPossiblyPaidAtProvider: PaymentAttemptFilter = ({ step }) =>
  step === "provider" || step === "unconfirmed";

/**
 * Saves the result that the provider has reported: paid or cancelled. Ignores the result if no payment was started in
 * this browser, because anybody can write a link with such a result.
 */
export function savePendingPaymentResult(KIV: Kiv, key: string, isPaid: boolean): void {
  updateStoredAttempts(KIV, key, (attempts) => {
    const finishedAttempt = attempts.findLast(isStartedAtProvider);
    const others = attempts.filter((attempt) => attempt !== finishedAttempt);
    return finishedAttempt && isPaid ? [...others, { ...finishedAttempt, step: "paid" }] : others;
  });
}

/**
 * Deletes the attempts that have not got further than the provider's page. Call this when the patient has cancelled or
 * postponed the payment. Keeps attempts that were sent to the platform or reported as paid.
 */
export const deleteProviderAttempts = (KIV: Kiv, key: string): void =>
  deletePendingPayment(KIV, key, isStartedAtProvider);

/**
 * Returns the key of the document payment that the phone app has opened last. Use this after a cancelled payment,
 * because the link back to the app then does not contain the document's id.
 */
export const findLatestDocumentPaymentKey = (KIV: Kiv): string | undefined =>
  Object.entries(getPendingPayments(KIV))
    .flatMap(([key, attempts]) => attempts.map(({ step, startedAt }) => ({ key, step, startedAt })))
    .filter(({ key, step }) => step === "app" && key.startsWith("document/"))
    .sort((firstAttempt, secondAttempt) => secondAttempt.startedAt - firstAttempt.startedAt)[0]?.key;

/** Runs a payment while no other window of the browser runs a payment with the same key. */
export const runPaymentWithWindowLock = <Value>(key: string, run: () => Promise<Value>): Promise<Value> =>
  runWithWindowLock(`payment/${key}`, run);
