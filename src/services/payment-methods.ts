import { constants } from "../core/constants.ts";

interface PaymentMethod {
  /** When the payment continues on the provider's own page. Undefined means never. */
  opensProviderPage?: "always" | "only in a browser";
  /** Whether the clinic can offer this method as "pay by link". Such payments may not be refundable. */
  supportsPayByLink?: true;
}

/** The payment methods that the app supports. */
const methods: Record<string, PaymentMethod> = {
  [constants.PAYMENT_METHOD_PAYPAL]: { opensProviderPage: "always" },
  [constants.PAYMENT_METHOD_CARTASI]: { opensProviderPage: "only in a browser" },
  [constants.PAYMENT_METHOD_REDSYS]: { opensProviderPage: "always" },
  [constants.PAYMENT_METHOD_INGENICO]: { opensProviderPage: "always" },
  [constants.PAYMENT_METHOD_TRANSBANK]: { opensProviderPage: "always" },
  [constants.PAYMENT_METHOD_CONEKTA]: { opensProviderPage: "always", supportsPayByLink: true },
  [constants.PAYMENT_METHOD_CONEKTA_HOSTED]: { opensProviderPage: "always", supportsPayByLink: true },
  [constants.PAYMENT_METHOD_CONEKTA_EMBEDDED]: { supportsPayByLink: true },
  [constants.PAYMENT_METHOD_PAYMILL]: {},
  [constants.PAYMENT_METHOD_BRAINTREE]: {},
  [constants.PAYMENT_METHOD_BRAINTREE_3D]: {},
  [constants.PAYMENT_METHOD_ADYEN]: {},
  [constants.PAYMENT_METHOD_GETNET]: {},
  [constants.PAYMENT_METHOD_PPPLUS]: {},
};

/** Returns undefined if the app does not support the payment method. */
export const findPaymentMethod = (name: string | null | undefined): PaymentMethod | undefined =>
  Object.hasOwn(methods, name ?? "") ? methods[name ?? ""] : undefined;

export const paymentMethodNames = Object.keys(methods);
