import type { Kiv } from "../../../../core/kiv.ts";
import type { CardFields } from "./card-fields.ts";
import { loadBraintreePart, loadPaypalButton } from "./sdk.ts";

interface PaypalButtonOptions {
  isTest: boolean;
  onAccountSelected: (nonce: string | undefined, email: string) => void;
}

const style = { size: "responsive", color: "blue", shape: "rect", label: "generic" };

/** Adds the PayPal button to the form. Returns the device data that the provider needs for its fraud check. */
export async function showPaypalButton(
  KIV: Kiv,
  { client }: CardFields,
  options: PaypalButtonOptions,
): Promise<string | undefined> {
  const [deviceCollector, checkout, button] = await Promise.all([
    loadBraintreePart(KIV, "dataCollector")
      .then((dataCollectorFactory) => dataCollectorFactory.create({ client, paypal: true }))
      .catch(() => undefined),
    loadBraintreePart(KIV, "paypalCheckout").then((paypalCheckoutFactory) => paypalCheckoutFactory.create({ client })),
    loadPaypalButton(KIV),
  ]);
  await button.render(
    {
      env: options.isTest ? "sandbox" : "production",
      style,
      payment: () => checkout.createPayment({ flow: "vault", enableShippingAddress: false }),
      onAuthorize: async (approval) => {
        const { nonce, details } = await checkout.tokenizePayment(approval);
        options.onAccountSelected(nonce, details?.email ?? "");
      },
      // Does nothing, because the page is unchanged after the patient has closed the PayPal window.
      onCancel: () => {},
      onError: (error) => KIV.log(`PayPal: ${error}`),
    },
    "#paypal-button",
  );
  return deviceCollector?.deviceData;
}
