/*
 * Seeds two maps of unpaid and paid bills, one for payment requests and one for documents. Short
 * rows pass through defineBills, which fills in the remaining fields and keys each bill by its id.
 * Dates are reckoned from the clinic's own clock.
 */
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { DAY_SECONDS } from "../kernel/time.ts";

/**
 * The price and payment status of a document that must be paid before the patient can open it, or of a payment request
 * from the clinic.
 */
export interface Bill {
  id: string;
  userid: string;
  title: string;
  price: string;
  method: string;
  /** Unix seconds, like `payment_timestamp`. */
  created: number;
  /**
   * The seeds use 0 for a bill without a payment and 2 together with a payment_timestamp.
   */
  payment_status: number | null;
  payment_timestamp: number;
  expired: boolean;
}

/**
 * The optional last element of a row is spread last, so it overrides the defaults: bill 8107 is
 * created three days ago like the others, but paid two days ago.
 */
const defineBills =
  (...seed: [id: string, title: string, price: string, method: string, more?: Partial<Bill>][]) =>
  (clinic: Clinic) =>
    new Map(
      seed.map(([id, title, price, method, otherFields]) => [
        id,
        {
          id,
          title,
          price,
          method,
          userid: "1017",
          created: clinic.unixSeconds() - 3 * DAY_SECONDS,
          payment_status: 0,
          payment_timestamp: 0,
          expired: false,
          ...otherFields,
        } as Bill,
      ]),
    );

export const paymentRequests: (clinic: Clinic) => Map<string, Bill> = defineClinicState((clinic) =>
  defineBills(
    ["8101", "Copy of your X-ray pictures", "18.00", "braintree"],
    ["8102", "Medical certificate", "25.00", "redsys"],
    ["8103", "Missed appointment", "30.00", "conektaEmbedded"],
    ["8104", "Travel vaccination kit", "12.50", "getnet"],
    ["8105", "Insurance report", "40.00", "ppplus"],
    ["8106", "Parking card", "5.00", "paypal-pro"],
    [
      "8107",
      "Health certificate for school",
      "15.00",
      "braintree",
      { payment_status: 2, payment_timestamp: clinic.unixSeconds() - 2 * DAY_SECONDS },
    ],
    ["8108", "Last year's report", "15.00", "braintree", { expired: true }],
  )(clinic),
);

/**
 * Bill 9208 belongs to person 1001 instead of the default 1017.
 */
export const documentBills: (clinic: Clinic) => Map<string, Bill> = defineClinicState(
  defineBills(
    ["8201", "Blood test report", "9.50", "braintree-3d"],
    ["8202", "Second opinion", "60.00", "adyen"],
    ["9208", "Sleep report", "12.00", "paymill", { userid: "1001" }],
  ),
);
