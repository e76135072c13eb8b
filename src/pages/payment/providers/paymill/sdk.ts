import type { Kiv } from "../../../../core/kiv.ts";
import { loadPaymentMethodScript } from "../../payment-method-script.ts";

/** The functions of the provider's script that the app uses. The script checks a card and returns a token. */

export interface TokenRequest {
  /** Amount in cents. */
  amount_int: number;
  currency: string;
  number: string;
  exp_month: string;
  exp_year: string;
  cvc: string;
  cardholder: string;
}

export interface CardToken {
  token?: string;
  brand?: string;
  last4Digits?: string;
}

export interface Paymill {
  validateCardNumber(number: string): boolean;
  validateHolder(name: string): boolean;
  validateExpiry(month: string, year: string): boolean;
  validateCvc(cvc: string): boolean;
  createToken(request: TokenRequest, callback: (error?: { apierror?: string } | null, card?: CardToken) => void): void;
}

declare global {
  interface Window {
    paymill?: Paymill;
    /** The clinic's key, read by the provider's script. */
    PAYMILL_PUBLIC_KEY?: string;
    /** Whether the card's security code is required. */
    VALIDATE_CVC?: boolean;
  }
}

const DEFAULT_SCRIPT_URL = "https://bridge.paymill.com/";

export async function loadPaymillSdk(KIV: Kiv): Promise<Paymill> {
  if (!window.paymill) await loadPaymentMethodScript(KIV, "paymill", DEFAULT_SCRIPT_URL);
  if (!window.paymill) throw new Error("The card script did not start");
  return window.paymill;
}
