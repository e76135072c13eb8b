import type { ResponseEnvelope } from "../../../../core/envelope.ts";
import { t } from "../../../../phrases/translator.ts";
import { createHiddenForm } from "../../../../services/form-posting.ts";
import { isMobileApp } from "../../../../utilities/browser.ts";
import { defaultUtilities, ONGOING, POST_TO_PLATFORM, type ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { isProviderAddress } from "../../provider-address.ts";
import { redirectQuery } from "../form-post/conekta-data.ts";
import { returnWhenClosed } from "../form-post/in-app-payment.ts";
import { ScriptView } from "../form-post/script-view.ts";
import { createDropIn, type DropIn, type DropInState } from "./sdk.ts";
import "./adyen.hbs";

interface AdyenEntity extends PaymentEntity {
  /** For the provider's script, as it is. */
  adyen?: unknown;
}

interface Action {
  type?: string;
  url?: string;
  method?: string;
  data?: Record<string, unknown>;
}

const CLOSING_ADDRESS = "externalpaymentcloseurlfromapp://";
const CARD = "scheme";

/** Banks judge by these whether the holder of a card is the one who pays. */
const browserFields = () => ({
  javaEnabled: navigator.javaEnabled?.() ?? false,
  colorDepth: screen.colorDepth,
  screenHeight: screen.height,
  screenWidth: screen.width,
  userAgent: navigator.userAgent,
  timeZoneOffset: new Date().getTimezoneOffset(),
});

/** From a frame the provider's own script would open the wallet's page, and the clinic's after it, inside the frame. */
function leaveFrame(page: string, { method = "GET", data = {} }: Action = {}): void {
  const isLink = method.toUpperCase() === "GET";
  const query = isLink ? redirectQuery(page).map(({ name, value }): [string, unknown] => [name, value]) : [];
  const form = createHiddenForm("adyenRedirect", page, [...query, ...Object.entries(data)]);
  form.method = isLink ? "get" : "post";
  form.target = "_parent";
  HTMLFormElement.prototype.submit.call(form);
  form.remove();
}

class AdyenView extends ScriptView {
  override template = "adyen";
  private dropIn: DropIn | undefined;
  /** 1 for everything but a card; the details that follow belong to the same choice. */
  private external_payment = 0;

  protected async open(): Promise<void> {
    const { KIV } = this;
    KIV.TM.show([this.find("#ayden_loader"), this.find("#ayden_container")].flatMap((part) => part ?? []));
    const { adyen }: AdyenEntity = this.options.model ?? {};
    this.external_payment = 0;
    this.dropIn = await createDropIn(KIV, adyen, {
      paymentMethodsConfiguration: {
        card: {
          hasHolderName: true,
          holderNameRequired: true,
          enableStoreDetails: false,
          name: t("Kiv Card Credit Or Debit"),
        },
      },
      onSubmit: (state) => this.submit(state),
      onAdditionalDetails: ({ data }) => this.send({ payment_data: data, payment_ongoing: 1 }),
      onValidateMerchant: () => {},
    });
    if (this.isDestroyed) return;
    KIV.TM.hide(this.find("#ayden_loader"));
    this.dropIn.mount("#dropin");
  }

  protected override close(): void {
    this.KIV.TM.hide(this.findAll("#ayden_loader, #ayden_container"));
  }

  private submit({ data }: DropInState): void {
    this.external_payment = data.paymentMethod?.type === CARD ? 0 : 1;
    this.send({ payment_data: data, ...browserFields() });
  }

  private send(data: Record<string, unknown>): void {
    if (this.isDestroyed) return;
    this.trigger("form:submit", { external_payment: this.external_payment, ...data, ...this.paymentModel });
  }

  /** The payment has begun and wants another step; any other refusal leaves the form for another attempt. */
  handleDropinError({ exception, return: value }: ResponseEnvelope): void {
    if (exception !== ONGOING) return;
    const { KIV } = this;
    const action = (value as { results?: Action } | undefined)?.results;
    const page = action?.type === "redirect" && isProviderAddress(KIV, action.url) ? action.url : undefined;
    if (page && isMobileApp()) {
      const opened = KIV.bridge.inAppBrowser.open(page, "_blank", "location=no");
      returnWhenClosed(KIV, opened, CLOSING_ADDRESS);
    } else if (page && window.parent !== window) {
      leaveFrame(page, action);
    } else {
      this.dropIn?.handleAction(action);
    }
  }
}

export default {
  ProviderView: { View: AdyenView },
  ProviderUtilities: {
    ...defaultUtilities,
    rightSubmitMethod: () => POST_TO_PLATFORM,
    actionAfterErrorAlert: (view, answer) => view.handleDropinError(answer),
  },
} satisfies ProviderModule<AdyenView>;
