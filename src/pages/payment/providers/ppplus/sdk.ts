import Cookies from "js-cookie";
import type { Kiv } from "../../../../core/kiv.ts";
import { loadPaymentMethodScript } from "../../payment-method-script.ts";

/** The payment wall: PayPal's frame in which the patient selects a payment method. */
export interface PaymentWall {
  doContinue(): void;
}

type PaymentWallClass = new (options: Record<string, unknown>) => PaymentWall;

declare global {
  interface Window {
    PAYPAL?: { apps?: { PPP?: PaymentWallClass } };
  }
}

const DEFAULT_SCRIPT_URL = "https://www.paypalobjects.com/webstatic/ppplusdcc/ppplusdcc.min.js";

export async function loadPaymentWallClass(KIV: Kiv): Promise<PaymentWallClass> {
  if (!window.PAYPAL?.apps?.PPP) await loadPaymentMethodScript(KIV, "ppplus", DEFAULT_SCRIPT_URL);
  const wall = window.PAYPAL?.apps?.PPP;
  if (!wall) throw new Error("The payment wall did not start");
  return wall;
}

/** Deletes the cookie in which the payment wall stores the patient's name, email and phone number. */
export const deletePayerCookie = (): void => Cookies.remove("paypalplus_session", { path: "" });
