import type { Kiv } from "../../../../core/kiv.ts";
import { loadMethodScript } from "../../provider-address.ts";

/** The payment wall: a frame of PayPal in which the payer chooses how to pay. */
export interface PaymentWall {
  doContinue(): void;
}

type WallConstructor = new (options: Record<string, unknown>) => PaymentWall;

declare global {
  interface Window {
    PAYPAL?: { apps?: { PPP?: WallConstructor } };
  }
}

const PUBLISHED = "https://www.paypalobjects.com/webstatic/ppplusdcc/ppplusdcc.min.js";

export async function paymentWall(KIV: Kiv): Promise<WallConstructor> {
  if (!window.PAYPAL?.apps?.PPP) await loadMethodScript(KIV, "ppplus", PUBLISHED);
  const wall = window.PAYPAL?.apps?.PPP;
  if (!wall) throw new Error("The payment wall did not start");
  return wall;
}
