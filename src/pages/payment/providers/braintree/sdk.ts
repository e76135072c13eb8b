import type { Kiv } from "../../../../core/kiv.ts";
import { loadMethodScript } from "../../provider-address.ts";

/** What this app uses of the card service's scripts. */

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

type Client = { readonly authorization?: unknown };

interface Create<Options, Created> {
  create(options: Options): Promise<Created>;
}

interface CardService {
  client: Create<{ authorization: string }, Client>;
  hostedFields: Create<
    {
      client: Client;
      styles: Record<string, Record<string, string>>;
      fields: Record<FieldName, { selector: string; placeholder: string }>;
    },
    HostedFields
  >;
  threeDSecure: Create<{ client: Client; version: 2 }, ThreeDSecure>;
  dataCollector: Create<{ client: Client; paypal: true }, { deviceData: string }>;
  paypalCheckout: Create<{ client: Client }, PaypalCheckout>;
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
    braintree?: CardService;
    paypal?: { Button: PaypalButton };
  }
}

const METHOD = "braintree";

/**
 * The card service, loaded once. Its parts may come as files of their own: the settings then name them `braintree`,
 * `braintree-fields` and so on, in the order in which they have to arrive.
 */
export async function cardService(KIV: Kiv): Promise<CardService> {
  if (!window.braintree?.hostedFields) {
    const names = Object.keys(KIV.config.getInstanceConfig("paymentScripts") ?? {});
    const parts = names.filter((name) => name.startsWith(`${METHOD}-`) && name !== `${METHOD}-paypal`);
    for (const name of [METHOD, ...parts]) await loadMethodScript(KIV, name);
  }
  if (!window.braintree) throw new Error("The card service did not start");
  return window.braintree;
}

export async function paypalButton(KIV: Kiv): Promise<PaypalButton> {
  if (!window.paypal) await loadMethodScript(KIV, `${METHOD}-paypal`);
  if (!window.paypal) throw new Error("The PayPal button did not start");
  return window.paypal.Button;
}
