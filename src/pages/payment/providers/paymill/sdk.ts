import type { Kiv } from "../../../../core/kiv.ts";
import { loadMethodScript } from "../../provider-address.ts";

/** What this app uses of the script that checks a card and turns it into a token. */

export interface TokenRequest {
  /** In hundredths. */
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
    /** Read by the script. */
    PAYMILL_PUBLIC_KEY?: string;
    /** Whether a card without a right security code is refused. */
    VALIDATE_CVC?: boolean;
  }
}

export async function paymill(KIV: Kiv): Promise<Paymill> {
  if (!window.paymill) await loadMethodScript(KIV, "paymill");
  if (!window.paymill) throw new Error("The card script did not start");
  return window.paymill;
}
