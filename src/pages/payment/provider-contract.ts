import type { Kiv } from "../../core/kiv.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import type { StoredPaymentMethod } from "../../records/user-fields.ts";
import type { CardToStore, PayableRecord, PaymentKind, PaymentModel } from "./payment-types.ts";
import type { Pay, PaymentViewOptions } from "./view/pay-view.ts";

/** Results of `rightSubmitMethod`: what the page does after the view has triggered "form:submit". */
export const WAIT_FOR_PROVIDER = 1;
export const POST_TO_PLATFORM = 2;

/** Error code of a payment that needs another step, such as a code from the bank. */
export const PAYMENT_STEP_REQUIRED_CODE = "VELQUIN_PAYMENT_STATUS_ONGOING";

/**
 * The app's own error code for a payment that the platform has not processed. The entered card data can be used again.
 */
export const PAYMENT_NOT_SENT_CODE = "NOT_SENT";

/** Subject of alerts about the payment method. These alerts disappear when the patient selects another method. */
export const PAYMENT_METHOD_ALERT_SUBJECT = "way-to-pay";

/** Functions that each payment provider implements. `View` is the provider's own view class. */
export interface ProviderUtilities<View extends Pay = Pay> {
  /**
   * Adds the provider's fields. Returns undefined if the payment is impossible. The provider has then shown an alert
   * and opened another page.
   */
  completePaymentModel(
    KIV: Kiv,
    model: PaymentModel,
    entity: PayableRecord,
    userid: Id | null,
    kind: PaymentKind,
  ): PaymentModel | undefined;
  saveUserPaymentFail(view: View): void;
  saveUserPaymentSuccess(view: View, storedPayment: StoredPaymentMethod): void;
  /** Milliseconds for which the loading mask stays after the view is shown. */
  delayPostExternalPayment(): number;
  /**
   * `WAIT_FOR_PROVIDER` polls the platform until it knows of the payment. `POST_TO_PLATFORM` sends the payment to the
   * platform. With null, the page stays usable while the app polls the platform.
   */
  rightSubmitMethod(KIV: Kiv, data: Record<string, unknown>): 1 | 2 | null;
  completeProfilePaymentModel(model: CardToStore, user_payment_info: Record<string, unknown>): CardToStore;
  /**
   * Called after a failed payment, when the patient has seen the error. Also called without an alert if the payment
   * needs another step (`PAYMENT_STEP_REQUIRED_CODE`).
   */
  actionAfterErrorAlert(view: View, response: ResponseEnvelope): void;
  /** Returns false if the provider's data for this appointment are missing. */
  checkReservationResponse(entity: PayableRecord): boolean;
}

export interface ProviderModule<View extends Pay = Pay> {
  ProviderView: { View: new (KIV: Kiv, options: PaymentViewOptions) => View };
  ProviderUtilities: ProviderUtilities<View>;
}

/** Default functions for providers. Each provider overrides only what differs. */
export const DEFAULT_PROVIDER_UTILITIES: ProviderUtilities = {
  completePaymentModel: (_KIV, model) => model,
  saveUserPaymentFail: () => {},
  saveUserPaymentSuccess: () => {},
  delayPostExternalPayment: () => 0,
  rightSubmitMethod: () => null,
  completeProfilePaymentModel: (model) => model,
  actionAfterErrorAlert: () => {},
  checkReservationResponse: () => true,
};
