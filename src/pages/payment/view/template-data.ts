/*
 * Builds the object that the payment templates read. getPaymentTemplateData starts from the
 * payment model and lays over it either the data of the record being paid or, without one, two
 * flags for storing a card in the middle of a booking. For a record, the terms, the button text
 * and the flags come first, then the fields of its kind, looked up in a table by type. Later
 * spreads win over earlier ones, so their order is part of the result. The prices of the record
 * are turned into formatted text here.
 */
import { constants } from "../../../core/constants.ts";
import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import { formatPrice, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getNestedItems, type Id } from "../../../core/platform-data.ts";
import { sanitizeHtml } from "../../../kit/sanitize-html.ts";
import { formatDiscountOrSurcharge } from "../../../records/discount-or-surcharge.ts";
import { getPatientNameForStaffAndFamilies } from "../../../records/reservation-patient.ts";
import {
  isOnSiteReservation,
  isRemoteMeetingReservation,
  isReservationResourceVisible,
} from "../../../records/reservation-status.ts";
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger, toIntegerOrZero } from "../../../utilities/numbers.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { canStoreCards, getPayableAmount } from "../payment-model.ts";
import type { PayableRecord, PaymentKind, PaymentModel } from "../payment-types.ts";
import { getRefundTerms } from "./refund-terms.ts";

export interface PaymentViewOptions {
  /** The patient to whom the appointment, document or payment request belongs. */
  userid?: Id | null;
  payment_model: Partial<PaymentModel>;
  /**
   * True on a payment page. In the profile, where the user edits the stored card, this field and the next three are
   * undefined.
   */
  isCompletePayment?: boolean;
  /** The record that is being paid. */
  model?: PayableRecord;
  /** The id in the page's route. */
  entityId?: Id;
  type?: PaymentKind;
}

/** The data that all providers' templates can use. Each provider adds its own fields. */
export interface PaymentTemplateData extends Partial<PaymentModel> {
  /**
   * Set on both paths, with a record and without one.
   */
  hideSaveMethodCheckbox: boolean;
  /** The patient is booking an appointment that requires a stored card. */
  showBackToSummaryButton?: boolean;
  /**
   * Set together with showBackToSummaryButton, and only when no record is being paid.
   */
  paymentMethodMandatoryFlow?: boolean;
  isCompletePayment?: boolean;
  canRedsysSavePayment?: boolean;
  /** The patient's name, for users who manage several patients. */
  patient?: string;
  /** The text of the pay button, with the amount. */
  payLabel?: string;
  /** The payment cannot be postponed. */
  payment_required?: true;
  textPaymentTerm?: string;
  enablePaymentTerm?: number;
  paymentConditionText?: string;
}

function formatSurcharges(KIV: Kiv, entity: PayableRecord) {
  // These cases give undefined rather than an empty list, because getReservationTemplateData tests
  // the result for truthiness and an empty array would count as something to show.
  if (isZeroOrMissingPrice(entity.activityPrice) || empty(entity.payment_required) || empty(entity.surcharges))
    return undefined;
  return getNestedItems(entity.surcharges).map(({ label, type, amount }) => ({
    label,
    amount: formatDiscountOrSurcharge(KIV, "+", type, amount),
  }));
}

function formatDiscount(KIV: Kiv, entity: PayableRecord) {
  const { activityPrice, payment_required, couponid, discounted_amount, discounted_type, discounted_label } = entity;
  const isShown = KIV.TM.showDiscountedPrice(
    activityPrice,
    entity.discount,
    payment_required,
    couponid,
    discounted_amount,
  );
  // Spreading undefined adds nothing, so the template data then lacks both discount keys
  // altogether.
  if (!isShown || KIV.isAdminLoggedIn()) return undefined;
  // Used only while couponid is empty: with a coupon, the coupon's label wins even over a
  // discounted_label that is filled in.
  const defaultLabel = empty(discounted_label) ? t("Online Payment Discount") : discounted_label;
  return {
    discountAmount: formatDiscountOrSurcharge(KIV, "-", discounted_type, discounted_amount),
    discountedLabel: empty(couponid) ? defaultLabel : t("Coupon Discount Amount"),
  };
}

/**
 * Returns the appointment's label for patients who come from the clinic's own booking page, which uses other names for
 * the services. Returns undefined for everybody else.
 */
function getKez111ReservationLabel(KIV: Kiv, entity: PayableRecord): string | undefined {
  if (!KIV.isFromKEZ111()) return undefined;
  // The on-site label is the only one that names the area. Whatever is neither on site nor a
  // remote meeting falls through to the last label.
  if (isOnSiteReservation(entity)) return t("KIV KEZ111 Payment Title Not Remote", [entity.areaTitle]);
  return isRemoteMeetingReservation(entity)
    ? t("KIV KEZ111 Payment Title Remote Meeting")
    : t("KIV KEZ111 Payment Title Remote Base");
}

const formatReservationTime = (KIV: Kiv, { start_date, startTime }: PayableRecord): string | undefined =>
  start_date ? formatAppointmentDateTime(KIV, start_date, startTime) : undefined;

function getReservationTemplateData(KIV: Kiv, entity: PayableRecord): Record<string, unknown> {
  const { areaTitle, activityPrice, start_date, startTime, resid, online_activityPrice } = entity;
  // Both results serve twice: as fields of the template and to decide showDiscountSurcharges,
  // which also needs an online_activityPrice that is not empty.
  const additional_surcharges = formatSurcharges(KIV, entity);
  const discounted = formatDiscount(KIV, entity);
  return {
    areaTitle,
    activityPrice: formatPrice(KIV, activityPrice),
    start_date,
    startTime,
    resid,
    visitTime: formatReservationTime(KIV, entity),
    doctor: isReservationResourceVisible(KIV, entity) ? entity.resourceName : undefined,
    service: getServiceName(entity),
    price: formatPrice(KIV, getPayableAmount(entity, "reservation")),
    additional_surcharges,
    ...discounted,
    showDiscountSurcharges: Boolean(additional_surcharges || discounted) && !empty(online_activityPrice),
    kez111ReservationLabel: getKez111ReservationLabel(KIV, entity),
    refundTerms: getRefundTerms(KIV, entity),
  };
}

/**
 * Typed as a Record over PaymentKind, so that a new kind does not compile until it has a getter
 * here.
 */
const TEMPLATE_DATA_GETTERS: Record<PaymentKind, (KIV: Kiv, entity: PayableRecord) => Record<string, unknown>> = {
  reservation: getReservationTemplateData,
  document: (KIV, { price }) => ({ price: formatPrice(KIV, price) }),
  request: (KIV, { created, price }) => ({ created, price: formatPrice(KIV, price) }),
};

function getRecordTemplateData(
  KIV: Kiv,
  entity: PayableRecord,
  { payment_model, type }: PaymentViewOptions,
  canStoreCard: boolean,
): Partial<PaymentTemplateData> {
  // The record's own terms replace the default phrase. Either text goes through sanitizeHtml
  // below, since it is handed on as HTML.
  const terms = empty(entity.textPaymentTerm) ? t("Pay Terms Text") : String(entity.textPaymentTerm);
  // The conditional spreads leave a key out when their condition fails, instead of setting it to
  // false. canRedsysSavePayment can still be false: with that method it is present, but needs both
  // a card that may be stored and an empty data_5. The fields of the kind come last and would
  // replace a key of the same name.
  return {
    isCompletePayment: true,
    ...(payment_model.method === constants.PAYMENT_METHOD_REDSYS && {
      canRedsysSavePayment: canStoreCard && empty(entity.payment_data?.data_5),
    }),
    ...(toInteger(entity.payment_required) === constants.FIELD_COMPULSORY && { payment_required: true }),
    payLabel: t("Pay Now: amount", [formatPrice(KIV, payment_model.amount)]),
    textPaymentTerm: sanitizeHtml(terms).__html,
    enablePaymentTerm: toIntegerOrZero(entity.enablePaymentTerm),
    paymentConditionText: t("Pay Terms Checkbox"),
    patient: getPatientNameForStaffAndFamilies(KIV, entity),
    ...(type && TEMPLATE_DATA_GETTERS[type](KIV, entity)),
  };
}

export function getPaymentTemplateData(KIV: Kiv, options: PaymentViewOptions): PaymentTemplateData {
  const isDuringBooking = getBookingDraft(KIV, "interruptedBookingSlot") !== undefined;
  // canStoreCards is needed in either case. Beyond it, the user must be certified or the setting
  // for external users must allow saving.
  const canStoreCard =
    canStoreCards(KIV) &&
    (KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "payments", "savingMethod"));
  // If either isCompletePayment or the model is missing, the second branch applies. Spreading
  // false adds nothing, so outside a booking the result is just the payment model and
  // hideSaveMethodCheckbox.
  return {
    ...options.payment_model,
    hideSaveMethodCheckbox: !canStoreCard,
    ...(options.isCompletePayment && options.model
      ? getRecordTemplateData(KIV, options.model, options, canStoreCard)
      : isDuringBooking && { showBackToSummaryButton: true, paymentMethodMandatoryFlow: true }),
  };
}
