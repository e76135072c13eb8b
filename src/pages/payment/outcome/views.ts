/*
 * Three result screens of a payment: one for a paid, refunded or still unconfirmed request, one
 * for a failed payment, and one for a payment that is still open. Each combines a template with
 * data that starts from a shared pair of icon and title. They fetch nothing and decide only from
 * their constructor arguments, so the caller must know the outcome first. A new attempt also
 * starts in the caller, through the callback that the button's click runs.
 */
import { faCircleXmark } from "@fortawesome/free-solid-svg-icons";
import type { Digits } from "../../../core/envelope.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { registerIcons } from "../../../shell/icons.ts";
import "../view/pay-view.css";
import "./payment-response-failed.hbs";
import "./payment-response-pending.hbs";
import "./payment-response-success.hbs";
import "./response-frame.hbs";

// The `danger` look below refers to this icon, so the registration runs as soon as the module
// loads.
registerIcons({ "times-circle": faCircleXmark });

export interface PaidRequest {
  item?: string;
  patient: string;
  price?: Digits | null;
  created: string;
  paymentid?: Digits | null;
  payment_date: string;
  verified: boolean;
  refunded: boolean;
}

const looks = {
  success: "qv-icon-check-circle",
  warning: "qv-icon-exclamation-triangle",
  danger: "qv-icon-times-circle",
};

const frame = (look: keyof typeof looks, title: string) => ({ icon: looks[look], title });

/** The payment with its details, also while it is being confirmed. */
export class ResponseSuccess extends View {
  override template = "payment-response-success";

  constructor(private readonly request: PaidRequest) {
    super();
  }

  override data() {
    const { verified, refunded } = this.request;
    const title = verified ? t("KIV Payment Request Success") : t("KIV Payment Request Pending");
    // A refund outranks the confirmation: with `refunded` true and `verified` false, the patient
    // sees the success icon and the refund title. The request is spread last, so a new request
    // field called `icon` or `title` would replace the one from `frame`.
    return {
      ...frame(verified || refunded ? "success" : "warning", refunded ? t("KIV Payment Request Refunded") : title),
      ...this.request,
    };
  }
}

export class ResponseFailed extends View {
  override template = "payment-response-failed";

  /** `reason` is why no other attempt can mend it. */
  constructor(
    private readonly payAgain: () => void,
    private readonly reason = "",
  ) {
    super();
  }

  override data() {
    // A reason takes the place of the button, so the template gets either `about` or `button`. The
    // default empty reason counts as none and gives the button.
    const next = this.reason ? { about: this.reason } : { button: t("Kiv Payment To Request") };
    return { ...frame("danger", t("KIV Payment Request Failed")), ...next };
  }

  override events() {
    return { "click .js-pay-again": this.payAgain };
  }
}

export class ResponsePending extends View {
  override template = "payment-response-pending";

  /** Without `pay` the patient has paid as far as this browser knows, and must not be asked to do it again. */
  constructor(private readonly pay?: () => void) {
    super();
  }

  override data() {
    return this.pay
      ? {
          ...frame("warning", t("Kiv Payment Request Open")),
          about: t("Kiv Payment Request Open Text"),
          button: t("Pay Now"),
        }
      : frame("warning", t("KIV Payment Request Pending"));
  }

  override events() {
    // `pay` may be undefined, and a click then does nothing.
    return { "click .js-pay-again": () => this.pay?.() };
  }
}
