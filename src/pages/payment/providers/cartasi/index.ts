import { openFormInAppBrowser } from "../../../../services/form-posting.ts";
import { isMobileApp } from "../../../../utilities/browser.ts";
import type { ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { FormPostView, formPostUtilities } from "../form-post/form-post-view.ts";
import { returnWhenClosed } from "../form-post/in-app-payment.ts";
import "./cartasi.hbs";

interface CartasiEntity extends PaymentEntity {
  cartasi_data?: Record<string, string | undefined> | null;
}

/** The pages on which the payment ends in the phone app lead here. */
const CLOSING_ADDRESS = "cartasifakeurlclosing://";

class CartasiView extends FormPostView {
  override template = "cartasi";
  protected readonly formId = "cartasiForm";

  override async submitClicked(): Promise<void> {
    const { KIV, form } = this;
    if (!(await this.mayPay())) return;
    if (!isMobileApp()) this.handOver(form);
    else this.handOver(form, (ready) => returnWhenClosed(KIV, openFormInAppBrowser(KIV, ready), CLOSING_ADDRESS));
  }
}

export default {
  ProviderView: { View: CartasiView },
  ProviderUtilities: {
    ...formPostUtilities,
    completePaymentModel(_KIV, model, { cartasi_data }: CartasiEntity) {
      const { tcontab, ...prepared } = cartasi_data ?? {};
      return { ...model, ...prepared, TCONTAB: tcontab, modo_gestione_consegna: "mail_tel" };
    },
  },
} satisfies ProviderModule;
