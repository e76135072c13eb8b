import type { Kiv } from "../../../../core/kiv.ts";
import { loadMethodScript } from "../../provider-address.ts";

interface CardForm {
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
    /** What this app uses of the provider's card form, which draws itself into a frame and gives a token for the card. */
    ConektaCheckoutComponents?: { Card(form: CardForm): void };
  }
}

export const SCRIPT_ID = "js-conektaEmbeddedIframeScript";
const PUBLISHED = "https://pay.conekta.com/v1.0/js/conekta-checkout.min.js";

export async function showCardForm(KIV: Kiv, form: CardForm): Promise<void> {
  await loadMethodScript(KIV, "conekta", PUBLISHED, { id: SCRIPT_ID, type: "module" });
  if (!window.ConektaCheckoutComponents) throw new Error("The card form did not start");
  window.ConektaCheckoutComponents.Card(form);
}
