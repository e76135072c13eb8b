import type { ResponseEnvelope } from "../../../../core/platform-data.ts";
import { addHiddenFormToPage } from "../../../../services/form-posting.ts";
import { t } from "../../../../translations/translator.ts";
import { isMobileApp } from "../../../../utilities/browser.ts";
import { isSafeExternalUrl } from "../../payment-method-script.ts";
import type { PayableRecord } from "../../payment-types.ts";
import {
  DEFAULT_PROVIDER_UTILITIES,
  PAYMENT_STEP_REQUIRED_CODE,
  POST_TO_PLATFORM,
  type ProviderModule,
} from "../../provider-contract.ts";
import { getQueryFields } from "../without-card-editor/conekta-data.ts";
import { openPageWhenClosed } from "../without-card-editor/open-page-when-closed.ts";
import { ProviderScriptView } from "../without-card-editor/provider-script-view.ts";
import { createDropIn, type DropIn, type DropInState } from "./sdk.ts";
import "./adyen.hbs";

interface AdyenPayableRecord extends PayableRecord {
  /** Configuration for the provider's script, passed on unchanged. */
  adyen?: unknown;
}

interface NextAction {
  type?: string;
  url?: string;
  method?: string;
  data?: Record<string, unknown>;
}

const CLOSING_URL = "externalpaymentcloseurlfromapp://";
const CARD_METHOD = "scheme";

/** Returns data about the browser. Banks use them to check that the card holder is the one who pays. */
const getBrowserFields = () => ({
  javaEnabled: navigator.javaEnabled?.() ?? false,
  colorDepth: screen.colorDepth,
  screenHeight: screen.height,
  screenWidth: screen.width,
  userAgent: navigator.userAgent,
  timeZoneOffset: new Date().getTimezoneOffset(),
});

/** Opens a URL in the page that contains the app's frame. The provider's script would open the URL inside the frame. */
function openInParentPage(page: string, { method = "GET", data = {} }: NextAction = {}): void {
  const isLink = method.toUpperCase() === "GET";
  const query = isLink ? getQueryFields(page).map(({ name, value }): [string, unknown] => [name, value]) : [];
  const form = addHiddenFormToPage("adyenRedirect", page, [...query, ...Object.entries(data)]);
  form.method = isLink ? "get" : "post";
  form.target = "_parent";
  HTMLFormElement.prototype.submit.call(form);
  form.remove();
}

class AdyenView extends ProviderScriptView {
  override template = "adyen";
  private dropIn: DropIn | undefined;
  /**
   * Tells the platform whether the patient pays by card (0) or by another method (1). Also sent with each further step
   * of the payment, such as a confirmation by the bank.
   */
  private external_payment = 0;

  protected async open(): Promise<void> {
    const { KIV } = this;
    KIV.TM.show([this.find("#ayden_loader"), this.find("#ayden_container")].flatMap((part) => part ?? []));
    const { adyen }: AdyenPayableRecord = this.options.model ?? {};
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
    this.external_payment = data.paymentMethod?.type === CARD_METHOD ? 0 : 1;
    this.send({ payment_data: data, ...getBrowserFields() });
  }

  private send(data: Record<string, unknown>): void {
    if (this.isDestroyed) return;
    this.trigger("form:submit", { external_payment: this.external_payment, ...data, ...this.paymentModel });
  }

  /** Continues a payment that needs another step. After any other error, shows the form for another attempt. */
  handleDropinError({ exception, return: value }: ResponseEnvelope): void {
    if (exception !== PAYMENT_STEP_REQUIRED_CODE) {
      this.dropIn?.setStatus("ready");
      return;
    }
    const { KIV } = this;
    const action = (value as { results?: NextAction } | undefined)?.results;
    const page = action?.type === "redirect" && isSafeExternalUrl(KIV, action.url) ? action.url : undefined;
    if (page && isMobileApp()) {
      const inAppWindow = KIV.bridge.inAppBrowser.open(page, "_blank", "location=no");
      openPageWhenClosed(KIV, inAppWindow, () => KIV.changePage("reservations"), CLOSING_URL);
    } else if (page && window.parent !== window) {
      openInParentPage(page, action);
    } else {
      this.dropIn?.handleAction(action);
    }
  }
}

export default {
  ProviderView: { View: AdyenView },
  ProviderUtilities: {
    ...DEFAULT_PROVIDER_UTILITIES,
    rightSubmitMethod: () => POST_TO_PLATFORM,
    actionAfterErrorAlert: (view, response) => view.handleDropinError(response),
  },
} satisfies ProviderModule<AdyenView>;
