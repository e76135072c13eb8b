import type { Kiv } from "../../../../core/kiv.ts";
import { loadExternalScript, loadPaymentMethodScript } from "../../payment-method-script.ts";

/** The functions of the provider's scripts that the app uses. */

type FieldName = "number" | "cvv" | "expirationDate";

export interface FieldsState {
  fields: Record<
    FieldName,
    { isValid: boolean; isEmpty: boolean; isFocused: boolean; isPotentiallyValid: boolean; container: HTMLElement }
  >;
}

export interface HostedFields {
  on(
    event: "validityChange" | "focus" | "blur",
    listener: (event: FieldsState & { emittedBy: FieldName }) => void,
  ): void;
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
    /** Called before the bank asks the card holder. `next` continues the check. */
    onLookupComplete: (data: { requiresUserAuthentication?: boolean }, next: () => void) => void;
  }): Promise<{ nonce?: string; liabilityShifted?: boolean }>;
  /** Makes the running check fail. */
  cancelVerifyCard(): Promise<unknown>;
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
    braintree?: Partial<BraintreeSdk>;
    /** The script with which `ThreeDSecure` shows the bank's question. The provider loads the script itself. */
    Cardinal?: unknown;
    paypal?: { Button: PaypalButton };
  }
}

const DEFAULT_SCRIPTS_URL = "https://js.braintreegateway.com/web/3.144.0/js/";
/** An old version, because newer ones have no `paypal.Button`. */
const DEFAULT_PAYPAL_BUTTON_URL = "https://www.paypalobjects.com/api/checkout.js";

const SCRIPT_FILES: Record<keyof BraintreeSdk, string> = {
  client: "client.min.js",
  hostedFields: "hosted-fields.min.js",
  threeDSecure: "three-d-secure.min.js",
  dataCollector: "data-collector.min.js",
  paypalCheckout: "paypal-checkout.min.js",
};

/**
 * Loads a part of the provider's script, unless it is already loaded. All parts must have the same version, so the
 * clinic's settings contain only the URL of their folder.
 */
export async function loadBraintreePart<Name extends keyof BraintreeSdk>(
  KIV: Kiv,
  name: Name,
): Promise<BraintreeSdk[Name]> {
  const folderUrl = KIV.config.getInstanceConfig("paymentScripts")?.braintree?.src ?? DEFAULT_SCRIPTS_URL;
  if (!window.braintree?.[name]) await loadExternalScript(KIV, `${folderUrl}${SCRIPT_FILES[name]}`);
  const part = window.braintree?.[name];
  if (!part) throw new Error(`The card service did not start: ${name}`);
  return part;
}

export async function loadPaypalButton(KIV: Kiv): Promise<PaypalButton> {
  if (!window.paypal) await loadPaymentMethodScript(KIV, "braintree-paypal", DEFAULT_PAYPAL_BUTTON_URL);
  if (!window.paypal) throw new Error("The PayPal button did not start");
  return window.paypal.Button;
}
