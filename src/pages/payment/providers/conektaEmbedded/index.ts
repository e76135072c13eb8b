import { t } from "../../../../phrases/translator.ts";
import { isReservationCancelled } from "../../../../records/reservation-status.ts";
import { lockBodyScroll, unlockBodyScroll } from "../../../../utilities/body-scroll.ts";
import { showModalInView } from "../../../../utilities/seen-part.ts";
import { POST_TO_PLATFORM, type ProviderModule } from "../../contract.ts";
import { closePage } from "../../ends/ends.ts";
import { goOnFromAppointment } from "../../kiosk.ts";
import { lookUp } from "../../requests.ts";
import { callingApp, returnToAppFromReservationPayment } from "../../return-addresses.ts";
import { type ConektaEntity, conektaFields, hasConektaData, redirectQuery } from "../form-post/conekta-data.ts";
import { FormPostView, formPostUtilities } from "../form-post/form-post-view.ts";
import { SCRIPT_ID, showCardForm } from "./sdk.ts";
import "../form-post/conekta-redirect.hbs";
import "./conekta-embedded.css";
import "./conekta-embedded.hbs";

/** The card is typed into the provider's form, which opens over the page and gives a token for the card. */
class ConektaView extends FormPostView {
  override template = "conekta-embedded";
  protected readonly formId = "conektaForm";

  override serializeData() {
    return {
      ...super.serializeData(),
      isPaymentByLink: this.isPaymentByLink,
      redirectQuery: redirectQuery(this.paymentModel.redirect_url),
    };
  }

  override events() {
    return { "click .js-close-iframe": () => this.closeIframe(), ...super.events() };
  }

  override onRender(): void {
    super.onRender();
    // Also when the patient closes it with the keyboard.
    this.frame?.addEventListener("close", unlockBodyScroll);
  }

  override onShow(): void {
    this.KIV.trigger("hideBottomBar", true);
  }

  override onDestroy(): void {
    this.closeIframe();
    document.getElementById(SCRIPT_ID)?.remove();
  }

  override async submitClicked(): Promise<void> {
    const { KIV } = this;
    if (!(await this.mayPay())) return;
    if (this.isPaymentByLink) {
      this.handOver(this.form);
      return;
    }
    // The form that was opened before is still there.
    if (!document.getElementById(SCRIPT_ID)) {
      KIV.TM.blockLoading();
      const isShown = await this.loadCardForm();
      if (this.isDestroyed) return;
      KIV.TM.unblockLoading();
      if (!isShown) {
        KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Loaded") });
        return;
      }
    }
    lockBodyScroll();
    if (this.frame) showModalInView(this.frame);
  }

  closeIframe(): void {
    this.frame?.close();
    unlockBodyScroll();
  }

  private get frame(): HTMLDialogElement | null {
    return this.find<HTMLDialogElement>("#conekta-embedded-iframe-container");
  }

  private get isPaymentByLink(): boolean {
    return this.options.model?.payment_checkout_type === "payment_link";
  }

  private async loadCardForm(): Promise<boolean> {
    const { KIV } = this;
    const language = KIV.checkUserLanguage() || KIV.config.get("lang");
    try {
      await showCardForm(KIV, {
        config: {
          targetIFrame: "#conekta-embedded-iframe",
          publicKey: String(this.paymentModel.public_key ?? ""),
          locale: language === "es" ? "es" : "en",
        },
        callbacks: {
          onCreateTokenSucceeded: ({ id }) => this.pay(id),
          onCreateTokenError: () => {
            if (this.isDestroyed) return;
            this.closeIframe();
            KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Card Not Read") });
          },
          onGetInfoSuccess: () => {},
        },
        allowTokenization: true,
      });
      return true;
    } catch (error) {
      KIV.log(`card form: ${error}`);
      document.getElementById(SCRIPT_ID)?.remove();
      return false;
    }
  }

  private async pay(token_id: string): Promise<void> {
    const { KIV, options } = this;
    // The form may give a token twice; only the one of the open window is wanted.
    if (this.isDestroyed || !this.frame?.open) return;
    this.closeIframe();
    if (options.type === "reservation") {
      KIV.TM.blockLoading();
      const { type: kind, model, userid } = options;
      const now = await lookUp(KIV, { kind, id: model?.resid ?? "", userid });
      if (this.isDestroyed) return;
      // An appointment that may be cancelled must not be charged.
      if (!now || isReservationCancelled(now)) {
        this.stop(t(now ? "Ongoing Refund Due To Reservation Cancellation" : "Payment Error"));
        return;
      }
    }
    this.trigger("form:submit", { ...this.paymentModel, token_id });
  }

  /** Leads back to the appointment without charging. */
  private stop(msg: string): void {
    const { KIV, options, progress } = this;
    const resid = options.model?.resid ?? "";
    progress.advance("end");
    if (callingApp(KIV, "reservation")) {
      returnToAppFromReservationPayment(KIV, "error", "warning", msg, resid, options.userid);
    } else {
      closePage(KIV);
      const alert = { type: "warning", msg } as const;
      goOnFromAppointment(KIV, resid, alert, () => KIV.goToPrintReservation(resid, options.userid ?? undefined, alert));
    }
  }
}

export default {
  ProviderView: { View: ConektaView },
  ProviderUtilities: {
    ...formPostUtilities,
    completePaymentModel: (_KIV, model, entity: ConektaEntity) => ({ ...model, ...conektaFields(entity) }),
    rightSubmitMethod: () => POST_TO_PLATFORM,
    actionAfterErrorAlert: (view) => view.closeIframe(),
    checkReservationResponse: hasConektaData,
  },
} satisfies ProviderModule<ConektaView>;
