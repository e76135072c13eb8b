import { constants } from "../core/constants.ts";

interface PaymentMethod {
  /** "app": the payment opens on the provider's own page. "page": this happens only in a browser (CartaSi). */
  redirectsFrom?: "app" | "page";
  /** Payments by link of this provider may not be refundable. */
  isPaidByLink?: true;
}

/** All payment methods that the app supports, with the properties that other code needs. */
const methods: Record<string, PaymentMethod> = {
  [constants.PAYMENT_METHOD_PAYPAL]: { redirectsFrom: "app" },
  [constants.PAYMENT_METHOD_CARTASI]: { redirectsFrom: "page" },
  [constants.PAYMENT_METHOD_REDSYS]: { redirectsFrom: "app" },
  [constants.PAYMENT_METHOD_INGENICO]: { redirectsFrom: "app" },
  [constants.PAYMENT_METHOD_TRANSBANK]: { redirectsFrom: "app" },
  [constants.PAYMENT_METHOD_CONEKTA]: { redirectsFrom: "app", isPaidByLink: true },
  [constants.PAYMENT_METHOD_CONEKTA_HOSTED]: { redirectsFrom: "app", isPaidByLink: true },
  [constants.PAYMENT_METHOD_CONEKTA_EMBEDDED]: { isPaidByLink: true },
  [constants.PAYMENT_METHOD_PAYMILL]: {},
  [constants.PAYMENT_METHOD_BRAINTREE]: {},
  [constants.PAYMENT_METHOD_BRAINTREE_3D]: {},
  [constants.PAYMENT_METHOD_ADYEN]: {},
  [constants.PAYMENT_METHOD_GETNET]: {},
  [constants.PAYMENT_METHOD_PPPLUS]: {},
};

/** Returns undefined if the app does not support the payment method. */
export const paymentMethod = (name: string | null | undefined): PaymentMethod | undefined =>
  Object.hasOwn(methods, name ?? "") ? methods[name ?? ""] : undefined;

export const paymentMethodNames = Object.keys(methods);
