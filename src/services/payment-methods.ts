import { constants } from "../core/constants.ts";

interface PaymentMethod {
  /** Takes the patient to the provider's own page; CartaSi does so in a browser only. */
  leaves?: "app" | "page";
  /** Money paid by a link of such a provider may not come back. */
  isPaidByLink?: true;
}

/** Every method that the app can take money by, with what the rest of the app must know of it. */
const methods: Record<string, PaymentMethod> = {
  [constants.PAYMENT_METHOD_PAYPAL]: { leaves: "app" },
  [constants.PAYMENT_METHOD_CARTASI]: { leaves: "page" },
  [constants.PAYMENT_METHOD_REDSYS]: { leaves: "app" },
  [constants.PAYMENT_METHOD_INGENICO]: { leaves: "app" },
  [constants.PAYMENT_METHOD_TRANSBANK]: { leaves: "app" },
  [constants.PAYMENT_METHOD_CONEKTA]: { leaves: "app", isPaidByLink: true },
  [constants.PAYMENT_METHOD_CONEKTA_HOSTED]: { leaves: "app", isPaidByLink: true },
  [constants.PAYMENT_METHOD_CONEKTA_EMBEDDED]: { isPaidByLink: true },
  [constants.PAYMENT_METHOD_PAYMILL]: {},
  [constants.PAYMENT_METHOD_BRAINTREE]: {},
  [constants.PAYMENT_METHOD_BRAINTREE_3D]: {},
  [constants.PAYMENT_METHOD_ADYEN]: {},
  [constants.PAYMENT_METHOD_GETNET]: {},
  [constants.PAYMENT_METHOD_PPPLUS]: {},
};

/** Nothing for a method that the app cannot take money by. */
export const paymentMethod = (name: string | null | undefined): PaymentMethod | undefined =>
  Object.hasOwn(methods, name ?? "") ? methods[name ?? ""] : undefined;

export const paymentMethodNames = Object.keys(methods);
