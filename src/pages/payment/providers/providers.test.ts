import { expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { paymentMethodNames } from "../../../services/payment-methods.ts";
import { redirectQuery } from "./form-post/conekta-data.ts";
import { returnWhenClosed } from "./form-post/in-app-payment.ts";
import { outcomeOf } from "./getnet/index.ts";
import { loadProvider } from "./index.ts";
import { cardBrand } from "./paymill/card-brand.ts";
import { hundredths, readExpiry, tokenRequest, withSlash } from "./paymill/card-entry.ts";
import type { Paymill } from "./paymill/sdk.ts";
import { chosenWay } from "./redsys/index.ts";

it.each(paymentMethodNames)("has the code of the method that other pages offer: %s", async (method) => {
  const KIV = fakeKiv({ retryLoad: async (load: () => Promise<unknown>) => load().catch(() => undefined) });
  expect(await loadProvider(KIV, method)).toHaveProperty("ProviderView");
});

it("offers every method whose code it has", () => {
  const folders = Object.keys(import.meta.glob("./*/index.ts")).map((path) => path.split("/")[1] ?? "");
  // PayPal is one method with two forms.
  const methods = new Set(folders.map((folder) => folder.replace(/^paypal-.*/, "paypal")));
  expect([...methods].filter((method) => !paymentMethodNames.includes(method))).toEqual([]);
});

it.each([
  ["12,50", 1250],
  ["19.99", 1999],
  ["0.29", 29],
  [0.1, 10],
])("asks for %s in hundredths", (amount, expected) => expect(hundredths(amount)).toBe(expected));

it.each([
  ["12/25", ["12", "2025"]],
  ["1/2025", ["1", "2025"]],
  ["09 / 31", ["09", "2031"]],
])("reads the expiry %s", (typed, expected) => expect(readExpiry(typed)).toEqual(expected));

it("sets the slash of an expiry while it is typed, and lets it be deleted", () => {
  expect([withSlash("12", "1"), withSlash("12", "12/"), withSlash("1", "")]).toEqual(["12/", "12", "1"]);
});

it.each([
  ["40000", undefined],
  ["400000", { brand: "visa", isComplete: false }],
  ["4000 0000 0000 1000", { brand: "visa", isComplete: true }],
  ["370000000000000", { brand: "amex", isComplete: true }],
  ["676700", { brand: "maestro", isComplete: false }],
])("knows the brand of %s", (number, expected) => expect(cardBrand(number)).toEqual(expected));

const card = { number: "4000", holder: "Petra Lenz", expiry: "09/31", cvc: "" };
const provider = (wrong: string[]) =>
  ({
    validateCardNumber: () => !wrong.includes("number"),
    validateHolder: () => !wrong.includes("holder"),
    validateExpiry: () => !wrong.includes("expiry"),
    validateCvc: () => !wrong.includes("cvc"),
  }) as unknown as Paymill;

it.each([
  [["number", "holder", "expiry", "cvc"], true, "Pay Invalid Number"],
  [["holder", "expiry", "cvc"], true, "Pay Invalid Name"],
  [["expiry", "cvc"], true, "Pay Invalid Expire"],
  [["cvc"], true, "Pay Invalid Cvc"],
  [["cvc"], false, { cvc: "000", exp_month: "09", exp_year: "2031", amount_int: 3500 }],
])("with a wrong %s (code needed: %s) says or sends the right thing", (wrong, needsCvc, expected) => {
  const request = tokenRequest(provider(wrong), card, { amount: "35.00", currency: "EUR", needsCvc });
  if (typeof expected === "string") expect(request).toBe(expected);
  else expect(request).toMatchObject(expected);
});

it.each([
  [{ isNewCard: false, hasStoredCard: false, refusesStoring: false }, "with_new_payment_method"],
  [{ isNewCard: false, hasStoredCard: false, refusesStoring: true }, "without_saving_payment_method"],
  [{ isNewCard: false, hasStoredCard: true }, "with_saved_payment_method"],
  [{ isNewCard: true, hasStoredCard: true, refusesStoring: false }, "with_new_payment_method"],
  [{ isNewCard: true, hasStoredCard: true, refusesStoring: true }, "without_saving_payment_method"],
  // Whoever was not asked has not agreed.
  [{ isNewCard: true, hasStoredCard: true }, "without_saving_payment_method"],
])("%o posts the form %s", (choice, way) => expect(chosenWay(choice)).toBe(way));

it.each([
  ["close", "close"],
  [{ status: "success" }, "success"],
  ["pending", undefined],
  [{ status: "pending" }, undefined],
  [null, undefined],
])("reads the checkout's message %o", (message, outcome) => expect(outcomeOf(message)).toBe(outcome));

it("keeps the query of a redirect address", () => {
  expect(redirectQuery("https://pay.example/x?order=1&a=b%26c")).toEqual([
    { name: "order", value: "1" },
    { name: "a", value: "b&c" },
  ]);
  expect(redirectQuery(undefined)).toEqual([]);
});

it("leads back once when a payment page of the phone app is closed, by hand or by its closing address", () => {
  for (const end of ["exit", "loadstart"] as const) {
    const listeners: Record<string, (event: { url?: string }) => void> = {};
    const changePage = vi.fn();
    const opened = {
      addEventListener: (name: string, listener: (event: { url?: string }) => void) => {
        listeners[name] = listener;
      },
      close: () => listeners.exit?.({}),
    };
    returnWhenClosed(fakeKiv({ changePage }), opened, "closing://");
    listeners.loadstart?.({ url: "https://pay.example/" });
    listeners.loadstart?.({});
    expect(changePage).not.toHaveBeenCalled();
    listeners[end]?.({ url: "https://pay.example/?next=closing://end" });
    listeners.exit?.({});
    expect(changePage.mock.calls).toEqual([["reservations"]]);
  }
});
