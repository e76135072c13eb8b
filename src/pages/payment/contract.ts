import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { StoredPayment } from "../../records/user-fields.ts";
import type { CardModel, PaymentEntity, PaymentKind, PaymentModel } from "./model.ts";
import type { Pay, PayOptions } from "./view/pay-view.ts";

/** How a payment goes on when the view has raised "form:submit". */
export const WAIT_FOR_PROVIDER = 1;
export const POST_TO_PLATFORM = 2;

/** Code of a payment that wants one more step, such as a code from the bank. */
export const ONGOING = "VELQUIN_PAYMENT_STATUS_ONGOING";

/** Code of a payment that has not reached the platform: what the patient has entered is still good. */
export const NOT_SENT = "NOT_SENT";

/** What was said of a card or another way to pay goes as soon as the patient takes another one. */
export const WAY_TO_PAY = "way-to-pay";

/** What the payment pages ask of a provider. `View` is the provider's own view class. */
export interface ProviderUtilities<View extends Pay = Pay> {
  /** Adds the provider's fields. Without a model the provider has told the patient why, and has left the page. */
  completePaymentModel(
    KIV: Kiv,
    model: PaymentModel,
    entity: PaymentEntity,
    userid: Id | null,
    kind: PaymentKind,
  ): PaymentModel | undefined;
  saveUserPaymentFail(view: View): void;
  saveUserPaymentSuccess(view: View, storedPayment: StoredPayment): void;
  /** Milliseconds that the loading mask stays after the view has been shown. */
  delayPostExternalPayment(): number;
  /** `WAIT_FOR_PROVIDER` asks the platform until it knows of the payment, `POST_TO_PLATFORM` sends it. */
  rightSubmitMethod(KIV: Kiv, data: Record<string, unknown>): 1 | 2 | null;
  completeProfilePaymentModel(model: CardModel, user_payment_info: Record<string, unknown>): CardModel;
  /** After a refusal was told, or silently when the provider has to take another step (`…_STATUS_ONGOING`). */
  actionAfterErrorAlert(view: View, answer: ResponseEnvelope): void;
  /** False when this appointment cannot be paid with the provider's data. */
  checkReservationResponse(entity: PaymentEntity): boolean;
}

export interface ProviderModule<View extends Pay = Pay> {
  ProviderView: { View: new (KIV: Kiv, options: PayOptions) => View };
  ProviderUtilities: ProviderUtilities<View>;
}

/** What most providers answer; each states only where it differs. */
export const defaultUtilities: ProviderUtilities = {
  completePaymentModel: (_KIV, model) => model,
  saveUserPaymentFail: () => {},
  saveUserPaymentSuccess: () => {},
  delayPostExternalPayment: () => 0,
  rightSubmitMethod: () => null,
  completeProfilePaymentModel: (model) => model,
  actionAfterErrorAlert: () => {},
  checkReservationResponse: () => true,
};
