/*
 * Pays by submitting a form that carries the fields the platform prepared in `cartasi_data`.
 * `completePaymentModel` merges these fields into the payment model. In the phone app the form
 * goes to an in-app window, and the reservations page opens once that window closes.
 */
import { submitInAppBrowser } from "../../../../services/form-posting.ts";
import type { PayableRecord } from "../../payment-types.ts";
import type { ProviderModule } from "../../provider-contract.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../without-card-editor/form-post-view.ts";
import { openPageWhenClosed } from "../without-card-editor/open-page-when-closed.ts";
import "./cartasi.hbs";

interface CartasiPayableRecord extends PayableRecord {
  cartasi_data?: Record<string, string | undefined> | null;
}

/** URL that the provider opens after the payment. The phone app then closes the payment window. */
const CLOSING_URL = "cartasifakeurlclosing://";

class CartasiView extends FormPostView {
  override template = "cartasi";
  protected readonly formId = "cartasiForm";

  protected override submitInPhoneApp(form: HTMLFormElement): void {
    const { KIV } = this;
    openPageWhenClosed(KIV, submitInAppBrowser(KIV, form), () => KIV.changePage("reservations"), CLOSING_URL);
  }
}

export default {
  ProviderView: { View: CartasiView },
  ProviderUtilities: {
    ...FORM_POST_UTILITIES,
    completePaymentModel(_KIV, model, { cartasi_data }: CartasiPayableRecord) {
      // Moves `tcontab` to the key `TCONTAB`. When `cartasi_data` is null or absent, no prepared
      // fields are added and `TCONTAB` is undefined.
      const { tcontab, ...preparedFields } = cartasi_data ?? {};
      // Later entries win: prepared fields replace model fields of the same name, but cannot
      // replace the last two.
      return { ...model, ...preparedFields, TCONTAB: tcontab, modo_gestione_consegna: "mail_tel" };
    },
  },
} satisfies ProviderModule;
