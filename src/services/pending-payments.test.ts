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

const KEY = "reservation/5";
const MINUTE = 60_000;

function createBrowser() {
  const stored = new Map<string, unknown>();
  const permanentLocalStorage = {
    get: (name: string) => stored.get(name),
    set: (name: string, value: unknown) => stored.set(name, value),
    unset: (name: string) => stored.delete(name),
  };
  const KIV = fakeKiv({ getLoggedUserId: () => "7", permanentLocalStorage });
  /** Saves one attempt after another. */
  const begin = (...ways: PaymentAttempt["step"][]) =>
    ways.map((by) => {
      vi.advanceTimersByTime(1000);
      return savePendingPayment(KIV, KEY, by);
    });
  return { KIV, stored, begin, by: () => findPendingPayment(KIV, KEY)?.step };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each<[left: PaymentAttempt["step"] | undefined, begun: PaymentAttempt["step"][]]>([
  [undefined, ["provider"]],
  ["provider", ["provider", "provider"]],
  ["paid", ["paid", "provider"]],
  ["paid", ["provider", "paid"]],
  ["sent", ["sent", "provider"]],
])("cancelling the last attempt leaves %s of %j", (left, begun) => {
  const { KIV, begin: saveAttempts, by } = createBrowser();
  saveAttempts(...begun);
  savePendingPaymentResult(KIV, KEY, false);
  expect(by()).toBe(left);
});

it("deletes the attempts of a cancelled payment, except those reported as paid", () => {
  const { KIV, begin, by } = createBrowser();
  begin("provider", "provider");
  deleteProviderAttempts(KIV, KEY);
  expect(by()).toBeUndefined();
  begin("paid", "provider");
  deleteProviderAttempts(KIV, KEY);
  expect(by()).toBe("paid");
});

it("replaces the previous step of the same attempt", () => {
  const { KIV, begin, by } = createBrowser();
  const [first] = begin("provider", "sent");
  vi.advanceTimersByTime(1000);
  const next = savePendingPayment(KIV, KEY, "provider", first);
  expect([by(), findPendingPayment(KIV, KEY, isPossiblyPaidAtProvider)?.startedAt]).toEqual(["sent", next]);
  deletePendingPayment(KIV, KEY, ({ startedAt }) => startedAt === next);
  expect([by(), findPendingPayment(KIV, KEY, isPossiblyPaidAtProvider)]).toEqual(["sent", undefined]);
  deletePendingPayment(KIV, KEY);
  expect(by()).toBeUndefined();
});

it("keeps an attempt that was reported as paid until the clinic knows, and lets others expire", () => {
  const { KIV, stored, begin, by } = createBrowser();
  begin("provider");
  savePendingPaymentResult(KIV, KEY, true);
  savePendingPayment(KIV, "document/6", "provider");
  vi.advanceTimersByTime(29 * MINUTE);
  expect(by()).toBe("paid");
  vi.advanceTimersByTime(24 * 60 * MINUTE);
  expect([by(), findPendingPayment(KIV, "document/6")]).toEqual(["unheard", undefined]);
  deletePendingPayment(KIV, KEY);
  expect(stored.size).toBe(0);
});
