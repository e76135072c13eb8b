import type { Kiv } from "../../../../core/kiv.ts";
import type { CardFields } from "./card-fields.ts";
import { cardService, paypalButton } from "./sdk.ts";

interface Choice {
  isTest: boolean;
  onChosen: (nonce: string | undefined, email: string) => void;
}

const style = { size: "responsive", color: "blue", shape: "rect", label: "generic" };

/** Puts the PayPal button into the form; answers what the provider wants to know of the device. */
export async function showPaypalButton(KIV: Kiv, { client }: CardFields, choice: Choice): Promise<string | undefined> {
  const service = await cardService(KIV);
  const [device, checkout, button] = await Promise.all([
    service.dataCollector.create({ client, paypal: true }).catch(() => undefined),
    service.paypalCheckout.create({ client }),
    paypalButton(KIV),
  ]);
  await button.render(
    {
      env: choice.isTest ? "sandbox" : "production",
      style,
      payment: () => checkout.createPayment({ flow: "vault", enableShippingAddress: false }),
      onAuthorize: async (approval) => {
        const { nonce, details } = await checkout.tokenizePayment(approval);
        choice.onChosen(nonce, details?.email ?? "");
      },
      // The patient has closed PayPal's window: the page is as it was.
      onCancel: () => {},
      onError: (error) => KIV.log(`PayPal: ${error}`),
    },
    "#paypal-button",
  );
  return device?.deviceData;
}
