import type { Digits, Flag, Id } from "../../core/envelope.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { StoredPayment } from "../../records/user-fields.ts";

/** What a patient can pay: an appointment, a document of the health record, a payment that the clinic asks for. */
export type PaymentKind = "reservation" | "document" | "request";

/** Settings of the clinic's account with the provider; `data_1` is the account, the others differ by method. */
export type PaymentData = Partial<Record<`data_${1 | 2 | 3 | 4 | 5 | 6}`, string>>;

/** What every record that can be paid tells of its payment. */
export interface PaymentBlock {
  payment_method?: string | null;
  payment_data?: PaymentData | null;
  /** "payment_link" for a payment by link. */
  payment_checkout_type?: string;
  /** The provider's payment page. */
  payment_endpoint?: string;
  payment_currency_code?: string;
  /** Where the provider tells the platform. */
  payment_notify_url?: string;
  /** Where the patient returns to. */
  payment_success_return_url?: string;
  payment_cancel_return_url?: string;
  payment_error_return_url?: string;
  payment_status?: Digits | null;
  payment_required?: Digits | null;
  payment_legacy_message?: string | null;
  /** 1: the terms have to be accepted. */
  enablePaymentTerm?: Digits | null;
  /** Markup; empty stands for the app's own text. */
  textPaymentTerm?: string | null;
  user_payment?: StoredPayment | null;
  refund_cancel_policy_fromConfig?: { cancellation_advance: Digits; refund_percent: Digits }[] | null;
}

export interface Surcharge {
  label?: string;
  /** 0 is a percentage, any other a sum. */
  type?: Digits;
  amount?: Digits;
}

interface DocumentFields {
  downloadid?: Id;
  episodeid?: Id | null;
  category_description?: string;
  is_downloadable?: Flag;
}

interface RequestFields {
  payment_requestid?: Id;
  payment_reason?: string;
  paymentid?: Id | null;
  /** Unix seconds. */
  payment_timestamp?: Digits | null;
}

/**
 * The record being paid, as the platform sent it. Which fields are there depends on the kind; a provider reads the
 * record with its own data (`adyen`, `getnet_data` …) by extending this type.
 */
export interface PaymentEntity
  extends PaymentBlock,
    DocumentFields,
    RequestFields,
    Omit<ReservationFields, "payment_method" | "payment_status" | "payment_required"> {
  price?: Digits | null;
  surcharges?: Surcharge[] | null;
  discount?: Digits | null;
  couponid?: Id | null;
  discounted_amount?: Digits | null;
  discounted_type?: Digits | null;
  discounted_label?: string | null;
}

/**
 * One payment, as providers complete it and the platform receives it. It never holds a card's number or code: those
 * are typed into the provider's own fields.
 */
export interface PaymentModel {
  method: string;
  endpoint: string;
  account: string;
  account_type: string;
  currency_code: string;
  amount: Digits;
  subtotal: Digits;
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
  user_payment?: StoredPayment;
  user_paymentid?: Id;
  invoice: string;
  /** What a provider adds. */
  [field: string]: unknown;
}

/** What the profile's page for payment methods hands to a provider that stores a card. */
export type CardModel = Partial<PaymentModel>;
