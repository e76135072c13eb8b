/*
 * Loads the provider's script and starts its card form with the caller's options. `showCardForm`
 * resolves as soon as the form has been started; the token or an error arrives later through the
 * callbacks.
 */
import type { Kiv } from "../../../../core/kiv.ts";
import { loadPaymentMethodScript } from "../../payment-method-script.ts";

interface CardFormOptions {
  config: { targetIFrame: string; publicKey: string; locale: "es" | "en" };
  callbacks: {
    onCreateTokenSucceeded(token: { id: string }): void;
    onCreateTokenError(error: unknown): void;
    onGetInfoSuccess(info: unknown): void;
  };
  allowTokenization: true;
}

declare global {
  interface Window {
    /** The provider's card form. It renders itself into a frame and returns a token of the card. */
    ConektaCheckoutComponents?: { Card(options: CardFormOptions): void };
  }
}

export const SCRIPT_ID = "js-conektaEmbeddedIframeScript";
const DEFAULT_SCRIPT_URL = "https://pay.conekta.com/v1.0/js/conekta-checkout.min.js";

export async function showCardForm(KIV: Kiv, options: CardFormOptions): Promise<void> {
  await loadPaymentMethodScript(KIV, "conekta", DEFAULT_SCRIPT_URL, { id: SCRIPT_ID, type: "module" });
  // The script can load without defining its global. Throwing here lets the caller handle that
  // like a failed load.
  if (!window.ConektaCheckoutComponents) throw new Error("The card form did not start");
  window.ConektaCheckoutComponents.Card(options);
}
