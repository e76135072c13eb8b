/*
 * Takes a card payment through the provider's embedded form. The pay button loads the form, opens
 * it in a dialog, and the token that the form returns is submitted together with the payment
 * model. The script element with `SCRIPT_ID` also serves as the mark that the form is loaded, so
 * it is removed after a failed load and when the view is destroyed. For a reservation, the record
 * is fetched again before the token is submitted. A payment by link skips the dialog and the
 * token.
 */
import { isReservationCancelled } from "../../../../records/reservation-status.ts";
import { t } from "../../../../translations/translator.ts";
import { lockBodyScroll, unlockBodyScroll } from "../../../../utilities/body-scroll.ts";
import { showModalInVisibleArea } from "../../../../utilities/visible-area.ts";
import { openKioskEndOrDefaultPage } from "../../kiosk-end-page.ts";
import { POST_TO_PLATFORM, type ProviderModule } from "../../provider-contract.ts";
import { fetchPayableRecordSilently } from "../../requests.ts";
import { removePaymentPageFromHistory } from "../../result-handlers/result-handlers.ts";
import { findPhoneAppScheme, returnToAppFromReservationPayment } from "../../return-urls.ts";
import {
  type ConektaPayableRecord,
  getConektaFields,
  getQueryFields,
  hasConektaData,
} from "../without-card-editor/conekta-data.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../without-card-editor/form-post-view.ts";
import { SCRIPT_ID, showCardForm } from "./sdk.ts";
import "../without-card-editor/conekta-redirect.hbs";
import "./conekta-embedded.css";
import "./conekta-embedded.hbs";

/**
 * Payment by card in the provider's form, which opens above the page and returns a token of the card. For a payment by
 * link, opens the provider's own page instead.
 */
class ConektaEmbeddedView extends FormPostView {
  override template = "conekta-embedded";
  protected readonly formId = "conektaForm";

  override serializeData() {
    return {
      ...super.serializeData(),
      isPaymentByLink: this.isPaymentByLink,
      redirectQuery: getQueryFields(this.paymentModel.redirect_url),
    };
  }

  override events() {
    // The inherited events are spread last, so an inherited handler for the same key would replace
    // this one.
    return { "click .js-close-iframe": () => this.closeIframe(), ...super.events() };
  }

  override onRender(): void {
    super.onRender();
    // Unlocks scrolling here too, because the Escape key closes the dialog without calling `closeIframe`.
    this.frame?.addEventListener("close", unlockBodyScroll);
  }

  override onShow(): void {
    this.KIV.trigger("hideBottomBar", true);
  }

  override onDestroy(): void {
    this.closeIframe();
    // Makes the next view load the form again, with its own frame and callbacks. If the element
    // stayed, `submitClicked` would take the form for loaded and open a dialog into which nothing
    // was rendered.
    document.getElementById(SCRIPT_ID)?.remove();
  }

  override async submitClicked(): Promise<void> {
    const { KIV } = this;
    if (!(await this.prepareForPayment())) return;
    if (this.isPaymentByLink) {
      this.openProviderPage(this.form);
      return;
    }
    // Loads the provider's form only once.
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
    // Locks scrolling only after a successful load, so a failed load leaves the page scrollable.
    lockBodyScroll();
    if (this.frame) showModalInVisibleArea(this.frame);
  }

  /**
   * Also runs when the dialog is already closed, for example from `onDestroy`; `close` then does
   * nothing. Closing an open dialog unlocks scrolling twice, here and in the `close` listener, so
   * unlocking must tolerate repeated calls.
   */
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

  /**
   * Returns false instead of rejecting when the form cannot be started, so the caller can unblock
   * the page and show the alert.
   */
  private async loadCardForm(): Promise<boolean> {
    const { KIV } = this;
    // The user's language comes before the configured one. Only "es" gives the Spanish form; "fr"
    // or a missing language gives "en".
    const language = KIV.checkUserLanguage() || KIV.config.get("lang");
    try {
      await showCardForm(KIV, {
        config: {
          targetIFrame: "#conekta-embedded-iframe",
          publicKey: String(this.paymentModel.public_key ?? ""),
          locale: language === "es" ? "es" : "en",
        },
        callbacks: {
          // Runs long after `loadCardForm` has returned, when the provider has read the card.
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
      // Lets the next press of the button try again, because `submitClicked` skips loading while
      // this element exists.
      document.getElementById(SCRIPT_ID)?.remove();
      return false;
    }
  }

  private async pay(token_id: string): Promise<void> {
    const { KIV, options } = this;
    // Ignores a second token for the same card, and tokens that arrive after the dialog was closed.
    if (this.isDestroyed || !this.frame?.open) return;
    // Must stay before the first `await`: closing the dialog is what makes the check above ignore
    // a second token while the record is being fetched.
    this.closeIframe();
    if (options.type === "reservation") {
      KIV.TM.blockLoading();
      const { type: kind, model, userid } = options;
      const currentRecord = await fetchPayableRecordSilently(KIV, { kind, id: model?.resid ?? "", userid });
      if (this.isDestroyed) return;
      // Does not charge the card if the appointment is cancelled or its status is unknown.
      if (!currentRecord || isReservationCancelled(currentRecord)) {
        // A record that was found but is cancelled gives the text about the refund; no record
        // gives the general error.
        this.stop(t(currentRecord ? "Ongoing Refund Due To Reservation Cancellation" : "Payment Error"));
        return;
      }
    }
    // `token_id` comes last, so it replaces any field of that name in the model.
    this.trigger("form:submit", { ...this.paymentModel, token_id });
  }

  /** Returns to the appointment or to the phone app without charging the card. */
  private stop(msg: string): void {
    const { KIV, options, progress } = this;
    const resid = options.model?.resid ?? "";
    progress.advance("end");
    // With a phone app scheme, the app receives the result; otherwise the message is shown on the
    // kiosk's end page or with the reservation.
    if (findPhoneAppScheme(KIV, "reservation")) {
      returnToAppFromReservationPayment(KIV, "error", "warning", msg, resid, options.userid);
    } else {
      removePaymentPageFromHistory(KIV);
      const alert = { type: "warning", msg } as const;
      openKioskEndOrDefaultPage(KIV, resid, alert, () =>
        KIV.goToPrintReservation(resid, options.userid ?? undefined, alert),
      );
    }
  }
}

export default {
  ProviderView: { View: ConektaEmbeddedView },
  ProviderUtilities: {
    ...FORM_POST_UTILITIES,
    completePaymentModel: (_KIV, model, entity: ConektaPayableRecord) => ({ ...model, ...getConektaFields(entity) }),
    rightSubmitMethod: () => POST_TO_PLATFORM,
    actionAfterErrorAlert: (view) => view.closeIframe(),
    checkReservationResponse: hasConektaData,
  },
} satisfies ProviderModule<ConektaEmbeddedView>;
