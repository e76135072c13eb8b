import type { Kiv } from "../../../../core/kiv.ts";
import { loadPaymentMethodScript } from "../../payment-method-script.ts";

/** The functions of the provider's scripts that the app uses. */

type FieldName = "number" | "cvv" | "expirationDate";

export interface FieldsState {
  fields: Record<FieldName, { isValid: boolean; isPotentiallyValid: boolean; container: HTMLElement }>;
}

export interface HostedFields {
  on(event: "validityChange", listener: (event: FieldsState & { emittedBy: FieldName }) => void): void;
  getState(): FieldsState;
  tokenize(): Promise<{ nonce: string; details?: { bin?: string; cardType?: string; lastFour?: string } }>;
  clear(field: FieldName): void;
  setAttribute(change: { field: FieldName; attribute: "placeholder"; value: string }): void;
  teardown(): Promise<void>;
}

export interface ThreeDSecure {
  verifyCard(card: {
    amount: string;
    nonce: string;
    bin: string;
    onLookupComplete: (data: unknown, next: () => void) => void;
  }): Promise<{ nonce?: string; liabilityShifted?: boolean }>;
  teardown(): Promise<void>;
}

interface PaypalCheckout {
  createPayment(options: { flow: "vault"; enableShippingAddress: false }): Promise<unknown>;
  tokenizePayment(approval: unknown): Promise<{ nonce?: string; details?: { email?: string } }>;
}

type BraintreeClient = { readonly authorization?: unknown };

interface ComponentFactory<Options, Instance> {
  create(options: Options): Promise<Instance>;
}

interface BraintreeSdk {
  client: ComponentFactory<{ authorization: string }, BraintreeClient>;
  hostedFields: ComponentFactory<
    {
      client: BraintreeClient;
      styles: Record<string, Record<string, string>>;
      fields: Record<FieldName, { selector: string; placeholder: string }>;
    },
    HostedFields
  >;
  threeDSecure: ComponentFactory<{ client: BraintreeClient; version: 2 }, ThreeDSecure>;
  dataCollector: ComponentFactory<{ client: BraintreeClient; paypal: true }, { deviceData: string }>;
  paypalCheckout: ComponentFactory<{ client: BraintreeClient }, PaypalCheckout>;
}

interface PaypalButton {
  render(
    options: {
      env: "production" | "sandbox";
      style: Record<"size" | "color" | "shape" | "label", string>;
      payment: () => Promise<unknown>;
      onAuthorize: (approval: unknown) => Promise<void>;
      onCancel: () => void;
      onError: (error: unknown) => void;
    },
    selector: string,
  ): unknown;
}

declare global {
  interface Window {
    braintree?: BraintreeSdk;
    paypal?: { Button: PaypalButton };
  }
}

const BRAINTREE_SCRIPT_NAME = "braintree";

/**
 * Loads the provider's scripts once. If there are several, the settings list them as `braintree`, `braintree-fields`
 * and so on, in loading order.
 */
export async function loadBraintreeSdk(KIV: Kiv): Promise<BraintreeSdk> {
  if (!window.braintree?.hostedFields) {
    const scriptNames = Object.keys(KIV.config.getInstanceConfig("paymentScripts") ?? {});
    const partNames = scriptNames.filter(
      (name) => name.startsWith(`${BRAINTREE_SCRIPT_NAME}-`) && name !== `${BRAINTREE_SCRIPT_NAME}-paypal`,
    );
    for (const name of [BRAINTREE_SCRIPT_NAME, ...partNames]) await loadPaymentMethodScript(KIV, name);
  }
  if (!window.braintree) throw new Error("The card service did not start");
  return window.braintree;
}

export async function loadPaypalButton(KIV: Kiv): Promise<PaypalButton> {
  if (!window.paypal) await loadPaymentMethodScript(KIV, `${BRAINTREE_SCRIPT_NAME}-paypal`);
  if (!window.paypal) throw new Error("The PayPal button did not start");
  return window.paypal.Button;
}
