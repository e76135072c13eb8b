import { expect, it } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { paymentMethodNames } from "../../../services/payment-methods.ts";
import { findPendingPayment, savePendingPayment } from "../../../services/pending-payments.ts";
import type { PaymentModel } from "../payment-types.ts";
import { createPaymentKiv } from "../testing.ts";
import { parseCheckoutResult } from "./getnet/index.ts";
import { loadProvider } from "./index.ts";
import { findCardBrand } from "./paymill/card-brand.ts";
import {
  createTokenRequest,
  formatTypedExpiry,
  parseAmountToCents,
  parseExpiry,
} from "./paymill/card-token-request.ts";
import type { Paymill } from "./paymill/sdk.ts";
import { getSignedFormName } from "./redsys/index.ts";
import { getQueryFields } from "./without-card-editor/conekta-data.ts";
import { openPageWhenClosed } from "./without-card-editor/open-page-when-closed.ts";

it.each(paymentMethodNames)("loads the view of the payment method %s", async (method) => {
  const KIV = fakeKiv({ retryLoad: async (load: () => Promise<unknown>) => load().catch(() => undefined) });
  expect(await loadProvider(KIV, method)).toHaveProperty("ProviderView");
});

it("every provider's folder belongs to a payment method that the app offers", () => {
  const folders = Object.keys(import.meta.glob("./*/index.ts")).map((path) => path.split("/")[1] ?? "");
  // PayPal is one method with two folders.
  const methods = new Set(folders.map((folder) => folder.replace(/^paypal-.*/, "paypal")));
  expect([...methods].filter((method) => !paymentMethodNames.includes(method))).toEqual([]);
});

it.each([
  ["transbank", "token_ws"],
  ["ingenico", "SHASIGN"],
])("finds the form fields of %s in the record that is paid, or in a separate record", async (method, name) => {
  const KIV = fakeKiv({ retryLoad: async (load: () => Promise<unknown>) => load().catch(() => undefined) });
  const provider = await loadProvider(KIV, method);
  for (const entity of [{ [name]: "signed" }, { [`${method}_data`]: { [name]: "signed" } }])
    expect(
      provider?.ProviderUtilities.completePaymentModel(KIV, {} as PaymentModel, entity, null, "request"),
    ).toHaveProperty(name, "signed");
});

it.each([
  ["12,50", 1250],
  ["19.99", 1999],
  ["0.29", 29],
  [0.1, 10],
])("converts %s to cents", (amount, expected) => expect(parseAmountToCents(amount)).toBe(expected));

it.each([
  ["12/25", ["12", "2025"]],
  ["1/2025", ["1", "2025"]],
  ["09 / 31", ["09", "2031"]],
])("parses the expiry date %s", (enteredExpiry, expected) => expect(parseExpiry(enteredExpiry)).toEqual(expected));

it("adds a slash while the expiry date is typed, and lets the user delete it", () => {
  expect([formatTypedExpiry("12", "1"), formatTypedExpiry("12", "12/"), formatTypedExpiry("1", "")]).toEqual([
    "12/",
    "12",
    "1",
  ]);
});

it.each([
  ["40000", undefined],
  ["400000", { brand: "visa", isComplete: false }],
  ["4000 0000 0000 1000", { brand: "visa", isComplete: true }],
  ["370000000000000", { brand: "amex", isComplete: true }],
  ["676700", { brand: "maestro", isComplete: false }],
])("for the card number %s, returns the brand %j", (number, expected) =>
  expect(findCardBrand(number)).toEqual(expected),
);

const card = { number: "4000", holder: "Petra Lenz", expiry: "09/31", cvc: "" };
const createProvider = (invalidFields: string[]) =>
  ({
    validateCardNumber: () => !invalidFields.includes("number"),
    validateHolder: () => !invalidFields.includes("holder"),
    validateExpiry: () => !invalidFields.includes("expiry"),
    validateCvc: () => !invalidFields.includes("cvc"),
  }) as unknown as Paymill;

it.each([
  [
    "reports an invalid card number before other errors",
    ["number", "holder", "expiry", "cvc"],
    true,
    "Pay Invalid Number",
  ],
  ["reports an invalid name before an invalid expiry date", ["holder", "expiry", "cvc"], true, "Pay Invalid Name"],
  ["reports an invalid expiry date before an invalid security code", ["expiry", "cvc"], true, "Pay Invalid Expire"],
  ["reports an invalid security code if the card needs one", ["cvc"], true, "Pay Invalid Cvc"],
  [
    "sends the security code 000 if the card needs none",
    ["cvc"],
    false,
    { cvc: "000", exp_month: "09", exp_year: "2031", amount_int: 3500 },
  ],
])("%s", (_, invalidFields, isCvcRequired, expected) => {
  const request = createTokenRequest(createProvider(invalidFields), card, {
    amount: "35.00",
    currency: "EUR",
    isCvcRequired,
  });
  if (typeof expected === "string") expect(request).toBe(expected);
  else expect(request).toMatchObject(expected);
});

it.each([
  [
    "stores the patient's first card",
    { isNewCard: false, hasStoredCard: false, refusesStoring: false },
    "with_new_payment_method",
  ],
  [
    "does not store the first card if the patient refuses",
    { isNewCard: false, hasStoredCard: false, refusesStoring: true },
    "without_saving_payment_method",
  ],
  ["uses the stored card", { isNewCard: false, hasStoredCard: true }, "with_saved_payment_method"],
  ["stores another card", { isNewCard: true, hasStoredCard: true, refusesStoring: false }, "with_new_payment_method"],
  [
    "does not store another card if the patient refuses",
    { isNewCard: true, hasStoredCard: true, refusesStoring: true },
    "without_saving_payment_method",
  ],
  [
    "does not store another card if the patient was not asked",
    { isNewCard: true, hasStoredCard: true },
    "without_saving_payment_method",
  ],
])("the signed form %s", (_, choice, formName) => expect(getSignedFormName(choice)).toBe(formName));

it.each([
  ["close", "close"],
  [{ status: "success" }, "success"],
  ["pending", undefined],
  [{ status: "pending" }, undefined],
  [null, undefined],
])("the checkout's message %o contains the result %s", (message, expectedResult) =>
  expect(parseCheckoutResult(message)).toBe(expectedResult),
);

it("converts the query of a redirect URL to form fields", () => {
  expect(getQueryFields("https://pay.example/x?order=1&a=b%26c")).toEqual([
    { name: "order", value: "1" },
    { name: "a", value: "b&c" },
  ]);
  expect(getQueryFields(undefined)).toEqual([]);
});

const createReturnUrl = (result: string) =>
  `https://clinic.example/kiv/index.php?payment_end=${result}%2Frequest%2F8102#payment/request/8102/userid/7/success`;

it.each([
  ["is closed by the patient", "exit", undefined, "provider"],
  ["opens the closing URL", "loadstart", "https://pay.example/?next=closing://end", "provider"],
  ["returns after a payment", "loadstart", createReturnUrl("paid"), "paid"],
  ["returns after a cancellation", "loadstart", createReturnUrl("unpaid"), undefined],
])(
  "opens the next page once, with the payment's result, when the phone app's payment window %s",
  (_, closingEvent, url, expectedStep) => {
    const { KIV } = createPaymentKiv();
    const getStep = () => findPendingPayment(KIV, "request/8102")?.step;
    savePendingPayment(KIV, "request/8102", "provider");
    const listeners: Record<string, (event: { url?: string }) => void> = {};
    const shownSteps: unknown[] = [];
    const inAppWindow = {
      addEventListener: (name: string, listener: (event: { url?: string }) => void) => {
        listeners[name] = listener;
      },
      close: () => listeners.exit?.({}),
    };
    openPageWhenClosed(KIV, inAppWindow, () => shownSteps.push(getStep()), "closing://");
    listeners.loadstart?.({ url: "https://pay.example/" });
    listeners.loadstart?.({});
    expect(shownSteps).toEqual([]);
    listeners[closingEvent]?.({ url });
    // A late event of this window does not change the next attempt.
    savePendingPayment(KIV, "request/8102", "provider");
    listeners.loadstart?.({ url: createReturnUrl("unpaid") });
    expect(shownSteps).toEqual([expectedStep]);
    expect(getStep()).toBe(expectedStep ?? "provider");
  },
);
