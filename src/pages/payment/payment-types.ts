import type { Flag, Id, NumericValue } from "../../core/platform-data.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { StoredPaymentMethod } from "../../records/user-fields.ts";

/**
 * What a patient can pay for: an appointment, a document of the health record, or a payment request from the clinic.
 */
export type PaymentKind = "reservation" | "document" | "request";

/**
 * The clinic's settings for the provider. `data_1` is the clinic's account or public key, the others depend on the
 * payment method.
 */
export type PaymentProviderSettings = Partial<Record<`data_${1 | 2 | 3 | 4 | 5 | 6}`, string>>;

/** Payment fields that all payable records have. */
export interface PaymentFields {
  payment_method?: string | null;
  payment_data?: PaymentProviderSettings | null;
  /** "payment_link" if the patient pays through a link. */
  payment_checkout_type?: string;
  /** URL of the provider's payment page. */
  payment_endpoint?: string;
  payment_currency_code?: string;
  /** URL at which the provider notifies the platform. */
  payment_notify_url?: string;
  /** URLs to which the provider returns the patient. */
  payment_success_return_url?: string;
  payment_cancel_return_url?: string;
  payment_error_return_url?: string;
  payment_status?: NumericValue | null;
  payment_required?: NumericValue | null;
  payment_legacy_message?: string | null;
  /** 1 if the patient has to accept the payment terms. */
  enablePaymentTerm?: NumericValue | null;
  /** HTML text of the terms. If it is empty, the app shows its own text. */
  textPaymentTerm?: string | null;
  user_payment?: StoredPaymentMethod | null;
  refund_cancel_policy_fromConfig?: { cancellation_advance: NumericValue; refund_percent: NumericValue }[] | null;
}

export interface Surcharge {
  label?: string;
  /** 0 for a percentage, other values for a fixed amount. */
  type?: NumericValue;
  amount?: NumericValue;
}

interface PayableDocumentFields {
  downloadid?: Id;
  episodeid?: Id | null;
  category_description?: string;
  is_downloadable?: Flag;
}

interface PaymentRequestFields {
  payment_requestid?: Id;
  payment_reason?: string;
  paymentid?: Id | null;
  /** Unix seconds. */
  payment_timestamp?: NumericValue | null;
}

/**
 * The record that is being paid, as the platform sends it. The fields depend on the kind of record. Providers extend
 * this type by their own data (`adyen`, `getnet_data` …).
 */
export interface PayableRecord
  extends PaymentFields,
    PayableDocumentFields,
    PaymentRequestFields,
    Omit<ReservationFields, "payment_method" | "payment_status" | "payment_required"> {
  price?: NumericValue | null;
  surcharges?: Surcharge[] | null;
  discount?: NumericValue | null;
  couponid?: Id | null;
  discounted_amount?: NumericValue | null;
  discounted_type?: NumericValue | null;
  discounted_label?: string | null;
}

/**
 * The data of one payment. The provider completes them, and the platform receives them. They never contain a card
 * number or security code, because only the provider receives these.
 */
export interface PaymentModel {
  method: string;
  endpoint: string;
  account: string;
  account_type: string;
  currency_code: string;
  amount: NumericValue;
  subtotal: NumericValue;
  item_name: string;
  first_name: string;
  last_name: string;
  email: string;
  address1: string;
  zip: string;
  city: string;
  custom: string;
  notify_url: string;
  return: string;
  cancel_return: string;
  error_return: string;
  lc: string;
  cbt: string;
  night_phone_a: string;
  template: string;
  timestamp: string;
  hash: string;
  business?: string;
  user_payment?: StoredPaymentMethod;
  user_paymentid?: Id;
  invoice: string;
  /** Additional fields of the provider. */
  [field: string]: unknown;
}

/** The data that the platform needs to store a card. They come from the profile or a payment page. */
export type CardToStore = Partial<PaymentModel>;
