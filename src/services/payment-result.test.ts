import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { savePaymentResultFromUrl } from "./payment-result.ts";
import { findPendingPayment, savePendingPayment } from "./pending-payments.ts";

it.each([
  ["marks the pending payment as paid", "paid/reservation/5", true, "paid"],
  ["deletes the pending payment after a cancellation", "unpaid/reservation/5", true, undefined],
  [
    "does not change the pending payment if it contains the result of another one",
    "unpaid/document/5",
    true,
    "provider",
  ],
  // A frame may use another storage after the return, where the payment is missing. It is then saved as pending, not as
  // paid, because anybody can write such a URL.
  ["saves the payment as pending if the browser has no record of it", "paid/reservation/5", false, "provider"],
  [
    "saves nothing after a cancellation if the browser has no record of the payment",
    "unpaid/reservation/5",
    false,
    undefined,
  ],
])("the return URL %s", (_, payment_end, isPaymentPending, expectedState) => {
  const stored = new Map<string, unknown>();
  const querystring: Record<string, string> = { payment_end };
  const KIV = fakeKiv({
    querystring,
    sendMessageToParentFrame: () => {},
    getLoggedUserId: () => "7",
    permanentLocalStorage: {
      get: (name: string) => stored.get(name),
      set: (name: string, value: unknown) => stored.set(name, value),
      unset: (name: string) => stored.delete(name),
    },
  });
  if (isPaymentPending) savePendingPayment(KIV, "reservation/5", "provider");
  savePaymentResultFromUrl(KIV, "reservation/5");
  expect(findPendingPayment(KIV, "reservation/5")?.step).toBe(expectedState);
  // The result is removed from the URL, so that it is not used again after a reload.
  expect(querystring.payment_end).toBe(payment_end.endsWith("document/5") ? payment_end : undefined);
});
