import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { takeProviderEnd } from "../../../services/late-payment.ts";
import { forgetUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { pause } from "../../../utilities/pending.ts";
import { findPrepaid, lookUpPrepaid, type PaymentOutcome, type Prepaid } from "../../../visit/prepaid.ts";
import "./availabilities-kiosk.hbs";
import "./kiosk.css";

const PAUSE = 2000;

class KioskLanding extends View {
  override template = "availabilities-kiosk";
  private readonly prepaid: Prepaid | undefined;
  private payment: PaymentOutcome;

  constructor(
    private readonly KIV: Kiv,
    private readonly isRequest: boolean,
  ) {
    super();
    this.prepaid = findPrepaid(KIV);
    this.payment = this.prepaid ? "unknown" : "paid";
  }

  override data() {
    const deadline = this.prepaid?.deadline;
    const isOpen = this.payment === "unpaid" || this.payment === "unknown";
    return {
      isRequest: this.isRequest,
      isDone: this.payment === "paid",
      isWarning: this.payment === "unpaid" || this.payment === "cancelled",
      title: {
        paid: "",
        begun: t("Kiosk Payment Begun"),
        unpaid: t("Kiosk Unpaid"),
        cancelled: t("Kiosk Cancelled"),
        unknown: t("Kiosk Reserved"),
      }[this.payment],
      advice: [
        this.payment === "unpaid" && t("Kiosk Pay From Home"),
        isOpen && deadline !== undefined && t("Kiosk Payment Deadline", [deadline]),
      ]
        .filter(Boolean)
        .join(" "),
    };
  }

  override onShow(): void {
    this.KIV.trigger("showBack", false);
    void this.followPayment();
  }

  /** The patient may have put the payment off, and the clinic may hear of a payment while they read. */
  private async followPayment(): Promise<void> {
    if (this.isRequest || !this.prepaid) return;
    while (!this.isDestroyed && this.payment !== "paid" && this.payment !== "cancelled") {
      const now = await lookUpPrepaid(this.KIV, this.prepaid);
      if (this.isDestroyed) return;
      if (now !== this.payment) {
        this.payment = now;
        this.render();
      }
      await pause(PAUSE);
    }
  }
}

/** The last page of a booking, or of a request to the clinic, on a device that one person after another uses. */
export function showKioskLanding(KIV: Kiv, done?: string | null): void {
  KIV.TM.unblockLoading();
  // A copied address tells nobody on a device of their own that something is booked, and signs nobody out there.
  if (!KIV.isKioskKiv()) {
    KIV.changePage("search", null, { replace: true });
    return;
  }
  takeProviderEnd(KIV);
  // Called off at the provider's, or put off.
  if (done === "unpaid") {
    for (const id of findPrepaid(KIV)?.ids ?? []) forgetUnderWay(KIV, paymentKey("reservation", id));
  }
  KIV.mainRegion.show(new KioskLanding(KIV, done === "request"));
}
