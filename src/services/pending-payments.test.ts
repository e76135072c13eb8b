/*
 * Checks how saved payment attempts are chosen, replaced, deleted and expired. `createBrowser`
 * gives each test a store backed by a Map, which all calls within that test share, and a helper
 * that saves attempts in a given order. The clock is faked, since the start time of an attempt
 * serves both as its identity and as the base of its age.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import {
  deletePendingPayment,
  deleteProviderAttempts,
  findPendingPayment,
  isPossiblyPaidAtProvider,
  type PaymentAttempt,
  savePendingPayment,
  savePendingPaymentResult,
} from "./pending-payments.ts";

const PAYMENT_KEY = "reservation/5";
const MINUTE_MS = 60_000;

function createBrowser() {
  const stored = new Map<string, unknown>();
  const permanentLocalStorage = {
    get: (name: string) => stored.get(name),
    set: (name: string, value: unknown) => stored.set(name, value),
    unset: (name: string) => stored.delete(name),
  };
  const KIV = fakeKiv({ getLoggedUserId: () => "7", permanentLocalStorage });
  /** Saves an attempt for each step. Advances the clock, because the start time identifies an attempt. */
  const saveAttempts = (...steps: PaymentAttempt["step"][]) =>
    steps.map((step) => {
      vi.advanceTimersByTime(1000);
      return savePendingPayment(KIV, PAYMENT_KEY, step);
    });
  return { KIV, stored, saveAttempts, getStep: () => findPendingPayment(KIV, PAYMENT_KEY)?.step };
}

// Fake timers also control `Date.now()`, which the code under test reads for start times and ages.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// A cancellation removes the latest attempt with the step "provider" or "app", not the latest
// attempt overall. With "provider" and then "paid", the first attempt is removed and "paid" stays.
it.each<[string, remainingStep: PaymentAttempt["step"] | undefined, steps: PaymentAttempt["step"][]]>([
  ["deletes the only attempt", undefined, ["provider"]],
  ["keeps an earlier attempt that is still open at the provider", "provider", ["provider", "provider"]],
  ["keeps an earlier attempt that was paid", "paid", ["paid", "provider"]],
  ["keeps a later attempt that was paid", "paid", ["provider", "paid"]],
  ["keeps an earlier attempt that was sent to the platform", "sent", ["sent", "provider"]],
])("a cancellation reported by the provider %s", (_, remainingStep, steps) => {
  const { KIV, saveAttempts, getStep } = createBrowser();
  saveAttempts(...steps);
  savePendingPaymentResult(KIV, PAYMENT_KEY, false);
  expect(getStep()).toBe(remainingStep);
});

it("deletes the attempts of a cancelled payment, except those reported as paid", () => {
  const { KIV, saveAttempts, getStep } = createBrowser();
  saveAttempts("provider", "provider");
  deleteProviderAttempts(KIV, PAYMENT_KEY);
  expect(getStep()).toBeUndefined();
  saveAttempts("paid", "provider");
  deleteProviderAttempts(KIV, PAYMENT_KEY);
  expect(getStep()).toBe("paid");
});

it("replaces the previous step of the same attempt", () => {
  const { KIV, saveAttempts, getStep } = createBrowser();
  const [firstStart] = saveAttempts("provider", "sent");
  // Without this second the new attempt would have the same start time as "sent", and the deletion
  // by start time below would remove both.
  vi.advanceTimersByTime(1000);
  const nextStart = savePendingPayment(KIV, PAYMENT_KEY, "provider", firstStart);
  expect([getStep(), findPendingPayment(KIV, PAYMENT_KEY, isPossiblyPaidAtProvider)?.startedAt]).toEqual([
    "sent",
    nextStart,
  ]);
  deletePendingPayment(KIV, PAYMENT_KEY, ({ startedAt }) => startedAt === nextStart);
  expect([getStep(), findPendingPayment(KIV, PAYMENT_KEY, isPossiblyPaidAtProvider)]).toEqual(["sent", undefined]);
  deletePendingPayment(KIV, PAYMENT_KEY);
  expect(getStep()).toBeUndefined();
});

it("keeps an attempt that was reported as paid until it is deleted, and lets others expire", () => {
  const { KIV, stored, saveAttempts, getStep } = createBrowser();
  saveAttempts("provider");
  savePendingPaymentResult(KIV, PAYMENT_KEY, true);
  savePendingPayment(KIV, "document/6", "provider");
  vi.advanceTimersByTime(29 * MINUTE_MS);
  expect(getStep()).toBe("paid");
  // A paid attempt stays stored at any age, but is returned as "unconfirmed" from 30 minutes after
  // its start.
  vi.advanceTimersByTime(24 * 60 * MINUTE_MS);
  expect([getStep(), findPendingPayment(KIV, "document/6")]).toEqual(["unconfirmed", undefined]);
  deletePendingPayment(KIV, PAYMENT_KEY);
  // The deletion writes back only attempts that have not expired, so the old document attempt
  // disappears here too, and the storage entry is removed.
  expect(stored.size).toBe(0);
});
