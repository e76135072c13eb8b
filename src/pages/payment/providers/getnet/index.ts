import type { ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { isProviderAddress, loadProviderScript } from "../../provider-address.ts";
import { isBillingFormShown } from "../../view/billing.ts";
import { fetchAgain } from "../form-post/fetch-again.ts";
import { formPostUtilities } from "../form-post/form-post-view.ts";
import { ScriptView } from "../form-post/script-view.ts";
import "./getnet.hbs";

type GetnetData = Record<string, string | number | null | undefined>;

interface GetnetEntity extends PaymentEntity {
  getnet_data?: GetnetData | null;
}

const LOADER_ID = "qv-js-getnet-sdk";
const CHECKOUT_ID = "getnet-checkout";
const OPENING_BUTTON = "js-getnet-continue";

const OUTCOMES = ["success", "error", "close"] as const;
type Outcome = (typeof OUTCOMES)[number];

/** What the loader reads from its own element, as `data-getnet-…` with dashes. */
const ATTRIBUTES =
  "sellerid token amount customerid orderid payment_methods_disabled customer_first_name customer_last_name customer_document_type customer_document_number customer_email customer_phone_number customer_address_street customer_address_street_number customer_address_neighborhood customer_address_city customer_address_state customer_address_zipcode customer_country disable_shipping_address items url_callback shipping_address installments pre_authorization_credit delayed".split(
    " ",
  );

/** The end that the checkout reports, as a text or in a record; nothing for any other message. */
export function outcomeOf(data: unknown): Outcome | undefined {
  const status = typeof data === "object" && data !== null && "status" in data ? data.status : data;
  return OUTCOMES.find((outcome) => outcome === status);
}

/** The checkout opens over the page, settles with the platform by itself, and tells the page how it has ended. */
class GetNetView extends ScriptView {
  override template = "getnet";
  private stopListening = () => {};

  protected async open(): Promise<void> {
    const { KIV } = this;
    const model = isBillingFormShown(KIV) ? (await fetchAgain(KIV, this.options))?.payment_model : this.paymentModel;
    if (this.isDestroyed) return;
    if (model) await this.loadGetnetSDK((model.getnet_data ?? {}) as GetnetData);
    else this.showPage();
  }

  private async loadGetnetSDK(data: GetnetData): Promise<void> {
    this.clearAway();
    const address = String(data.src ?? "");
    if (!isProviderAddress(this.KIV, address)) {
      this.trigger("form:iframe:submit", "error");
      return;
    }
    const listener = ({ origin, data: message }: MessageEvent) => {
      const outcome = origin === address.replace("/loader.js", "") ? outcomeOf(message) : undefined;
      if (outcome) this.end(outcome);
    };
    window.addEventListener("message", listener);
    this.stopListening = () => window.removeEventListener("message", listener);
    const attributes = Object.fromEntries(
      ATTRIBUTES.map((name) => [`data-getnet-${name.replaceAll("_", "-")}`, String(data[name] ?? "")]),
    );
    await loadProviderScript(this.KIV, address, {
      id: LOADER_ID,
      "data-getnet-button-class": OPENING_BUTTON,
      ...attributes,
    });
    if (this.isDestroyed) return;
    this.trigger("payment:handOver");
    this.find(`.${OPENING_BUTTON}`)?.click();
  }

  private end(outcome: Outcome): void {
    // The checkout has fixed the page behind it.
    document.body.style.position = "relative";
    this.clearAway();
    this.showPage();
    this.trigger("form:iframe:submit", outcome);
  }

  /** One checkout has one end: nothing of an earlier one may speak again. */
  private clearAway(): void {
    this.stopListening();
    for (const id of [LOADER_ID, CHECKOUT_ID]) document.getElementById(id)?.remove();
    // A copy of the button carries no listener of the loader that is gone.
    const button = this.find(`.${OPENING_BUTTON}`);
    button?.replaceWith(button.cloneNode(true));
  }

  protected override close(): void {
    this.clearAway();
  }

  override onDestroy(): void {
    this.clearAway();
  }
}

export default {
  ProviderView: { View: GetNetView },
  ProviderUtilities: {
    ...formPostUtilities,
    completePaymentModel: (_KIV, model, { getnet_data }: GetnetEntity) => ({ ...model, getnet_data }),
  },
} satisfies ProviderModule;
