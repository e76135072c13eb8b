import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { savePaymentResultFromUrl } from "./payment-result.ts";
import { findPendingPayment, savePendingPayment } from "./pending-payments.ts";

it.each([
  ["paid", "paid/reservation/5", true, "paid"],
  ["cancelled", "unpaid/reservation/5", true, undefined],
  ["the result of another payment", "unpaid/document/5", true, "provider"],
  // A frame may have lost the pending payment. And anybody can write such a URL.
  ["paid without a pending payment", "paid/reservation/5", false, "provider"],
  ["cancelled without a pending payment", "unpaid/reservation/5", false, undefined],
])(
  "updates the pending payment after a return URL that says: %s",
  (_, payment_end, isPaymentPending, expectedState) => {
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
    // The result in the URL is used only once.
    expect(querystring.payment_end).toBe(payment_end.endsWith("document/5") ? payment_end : undefined);
  },
);
