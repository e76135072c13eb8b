import { constants } from "../../../core/constants.ts";
import { entriesOf, type Id } from "../../../core/envelope.ts";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import { isFree, showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { showChange } from "../../../records/price-change.ts";
import { patientInQuestion } from "../../../records/reservation-patient.ts";
import {
  isOnSiteReservation,
  isRemoteMeetingReservation,
  isReservationResourceVisible,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber, wholeOrZero } from "../../../utilities/numbers.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { readVisit } from "../../../visit/visit.ts";
import type { PaymentEntity, PaymentKind, PaymentModel } from "../model.ts";
import { amountOf, keepsCards } from "../payment-model.ts";
import { refundTerms } from "./refund-terms.ts";

export interface PayOptions {
  /** The patient whose visit, document or payment request it is. */
  userid?: Id | null;
  payment_model: Partial<PaymentModel>;
  /** Absent in the profile's editor of the stored card, and so are the next three. */
  isCompletePayment?: boolean;
  /** The record being paid. */
  model?: PaymentEntity;
  /** The id that the route names. */
  entityId?: Id;
  type?: PaymentKind;
}

/** What every provider's template can draw; a provider adds its own keys. */
export interface PayData extends Partial<PaymentModel> {
  hideSaveMethodCheckbox: boolean;
  /** The patient has come from a booking that demands a stored card. */
  showBackToSummaryButton?: boolean;
  paymentMethodMandatoryFlow?: boolean;
  isCompletePayment?: boolean;
  canRedsysSavePayment?: boolean;
  /** Named to whoever looks after more than one person. */
  patient?: string;
  /** What the button does, with the amount. */
  payLabel?: string;
  /** The payment cannot be put off. */
  payment_required?: true;
  textPaymentTerm?: string;
  enablePaymentTerm?: number;
  paymentConditionText?: string;
}

function surcharges(KIV: Kiv, entity: PaymentEntity) {
  if (isFree(entity.activityPrice) || empty(entity.payment_required) || empty(entity.surcharges)) return undefined;
  return entriesOf(entity.surcharges).map(({ label, type, amount }) => ({
    label,
    amount: showChange(KIV, "+", type, amount),
  }));
}

function discount(KIV: Kiv, entity: PaymentEntity) {
  const { activityPrice, payment_required, couponid, discounted_amount, discounted_type, discounted_label } = entity;
  const isShown = KIV.TM.showDiscountedPrice(
    activityPrice,
    entity.discount,
    payment_required,
    couponid,
    discounted_amount,
  );
  if (!isShown || KIV.isAdminLoggedIn()) return undefined;
  const ownLabel = empty(discounted_label) ? t("Online Payment Discount") : discounted_label;
  return {
    discountAmount: showChange(KIV, "-", discounted_type, discounted_amount),
    discountedLabel: empty(couponid) ? ownLabel : t("Coupon Discount Amount"),
  };
}

/** Whoever pays from the clinic's own booking page has not seen the service by the name that it has here. */
function kez111Label(KIV: Kiv, entity: PaymentEntity): string | undefined {
  if (!KIV.isFromKEZ111()) return undefined;
  if (isOnSiteReservation(entity)) return t("KIV KEZ111 Payment Title Not Remote", [entity.areaTitle]);
  return isRemoteMeetingReservation(entity)
    ? t("KIV KEZ111 Payment Title Remote Meeting")
    : t("KIV KEZ111 Payment Title Remote Base");
}

const visitTime = (KIV: Kiv, { start_date, startTime }: PaymentEntity): string | undefined =>
  start_date ? formatAppointmentTime(KIV, start_date, startTime) : undefined;

function reservationData(KIV: Kiv, entity: PaymentEntity): Record<string, unknown> {
  const { areaTitle, activityPrice, start_date, startTime, resid, online_activityPrice } = entity;
  const additional_surcharges = surcharges(KIV, entity);
  const discounted = discount(KIV, entity);
  return {
    areaTitle,
    activityPrice: showPrice(KIV, activityPrice),
    start_date,
    startTime,
    resid,
    visitTime: visitTime(KIV, entity),
    doctor: isReservationResourceVisible(KIV, entity) ? entity.resourceName : undefined,
    service: serviceName(entity),
    price: showPrice(KIV, amountOf(entity, "reservation")),
    additional_surcharges,
    ...discounted,
    showDiscountSurcharges: Boolean(additional_surcharges || discounted) && !empty(online_activityPrice),
    kez111ReservationLabel: kez111Label(KIV, entity),
    refundTerms: refundTerms(KIV, entity),
  };
}

const byKind: Record<PaymentKind, (KIV: Kiv, entity: PaymentEntity) => Record<string, unknown>> = {
  reservation: reservationData,
  document: (KIV, { price }) => ({ price: showPrice(KIV, price) }),
  request: (KIV, { created, price }) => ({ created, price: showPrice(KIV, price) }),
};

function entityData(KIV: Kiv, entity: PaymentEntity, { payment_model, type }: PayOptions): Partial<PayData> {
  const terms = empty(entity.textPaymentTerm) ? t("Pay Terms Text") : String(entity.textPaymentTerm);
  return {
    isCompletePayment: true,
    ...(payment_model.method === constants.PAYMENT_METHOD_REDSYS && {
      canRedsysSavePayment: keepsCards(KIV) && empty(entity.payment_data?.data_5),
    }),
    ...(wholeNumber(entity.payment_required) === constants.FIELD_COMPULSORY && { payment_required: true }),
    payLabel: t("Pay Now: amount", [showPrice(KIV, payment_model.amount)]),
    textPaymentTerm: safeMarkup(terms).__html,
    enablePaymentTerm: wholeOrZero(entity.enablePaymentTerm),
    paymentConditionText: t("Pay Terms Checkbox"),
    patient: patientInQuestion(KIV, entity),
    ...(type && byKind[type](KIV, entity)),
  };
}

export function templateData(KIV: Kiv, options: PayOptions): PayData {
  const isFromSummary = readVisit(KIV, "selected") !== undefined;
  return {
    ...options.payment_model,
    hideSaveMethodCheckbox:
      !keepsCards(KIV) ||
      (!KIV.getLoggedUser().isUserCertified() && !KIV.config.isExternalUserAllowed(KIV, "payments", "savingMethod")),
    ...(options.isCompletePayment && options.model
      ? entityData(KIV, options.model, options)
      : isFromSummary && { showBackToSummaryButton: true, paymentMethodMandatoryFlow: true }),
  };
}
