/*
 * Renders the three outcomes of a payment request: paid or refunded, failed, and still open. Each
 * view turns its constructor arguments into template data through `data()`, with the icon and
 * title coming from a shared helper. The views neither fetch nor store anything: the caller
 * decides which one to create, and passes a callback that starts another payment where one is
 * possible.
 */
import { faCircleXmark } from "@fortawesome/free-solid-svg-icons";
import type { NumericValue } from "../../../core/platform-data.ts";
import { View } from "../../../framework/index.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import { t } from "../../../translations/translator.ts";
import "../view/pay-view.css";
import "./payment-response-failed.hbs";
import "./payment-response-pending.hbs";
import "./payment-response-success.hbs";
import "./payment-response-frame.hbs";

registerIcons({ "times-circle": faCircleXmark });

export interface PaymentRequestDetails {
  item?: string;
  patient: string;
  price?: NumericValue | null;
  created: string;
  paymentid?: NumericValue | null;
  payment_date: string;
  verified: boolean;
  refunded: boolean;
}

const ICON_CLASSES = {
  success: "qv-icon-check-circle",
  warning: "qv-icon-exclamation-triangle",
  danger: "qv-icon-times-circle",
};

const getIconAndTitle = (alertType: keyof typeof ICON_CLASSES, title: string) => ({
  icon: ICON_CLASSES[alertType],
  title,
});

/** Shows the details of a payment, even while it is still being confirmed. */
export class ResponseSuccess extends View {
  override template = "payment-response-success";

  constructor(private readonly request: PaymentRequestDetails) {
    super();
  }

  override data() {
    // A refund decides the title before `verified` does, and either flag gives the success icon.
    // With `verified` false and `refunded` true, the page has the success icon and the refunded
    // title; with both false, it has the warning icon and the pending title.
    const { verified, refunded } = this.request;
    const title = verified ? t("KIV Payment Request Success") : t("KIV Payment Request Pending");
    return {
      ...getIconAndTitle(
        verified || refunded ? "success" : "warning",
        refunded ? t("KIV Payment Request Refunded") : title,
      ),
      ...this.request,
    };
  }
}

export class ResponseFailed extends View {
  override template = "payment-response-failed";

  /** `reason` explains why another attempt cannot succeed. The page then has no button to pay again. */
  constructor(
    private readonly payAgain: () => void,
    private readonly reason = "",
  ) {
    super();
  }

  override data() {
    // An empty reason counts as no reason, so the template gets either an explanation or a button
    // text, not both.
    const nextStep = this.reason ? { explanation: this.reason } : { button: t("Kiv Payment To Request") };
    return { ...getIconAndTitle("danger", t("KIV Payment Request Failed")), ...nextStep };
  }

  override events() {
    return { "click .js-pay-again": this.payAgain };
  }
}

export class ResponsePending extends View {
  override template = "payment-response-pending";

  /** `pay` is missing if the patient has already started a payment in this browser. The page then has no pay button. */
  constructor(private readonly pay?: () => void) {
    super();
  }

  override data() {
    return this.pay
      ? {
          ...getIconAndTitle("warning", t("Kiv Payment Request Open")),
          explanation: t("Kiv Payment Request Open Text"),
          button: t("Pay Now"),
        }
      : getIconAndTitle("warning", t("KIV Payment Request Pending"));
  }

  override events() {
    // The handler is registered even without `pay`, hence the optional call.
    return { "click .js-pay-again": () => this.pay?.() };
  }
}
