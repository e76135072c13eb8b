/*
 * Checks the price rows and the payment rows of an appointment, with one table of cases for each.
 * A case holds the fields of an appointment and the lines expected for it. The rows are flattened
 * to strings first, so that one comparison covers their labels, amounts and order. The price cases
 * build on a few shared sets of fields, whose amounts fit the list price of 50 that the test adds.
 */
import { expect, test } from "vitest";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { getPaymentDetailRows, getReservationPriceRows } from "./price-rows.ts";

/**
 * The labels expected below are text keys such as "KIV Price Start", not translated sentences.
 */
const { KIV } = fakeKivWithPageHelpers({ config: { getCurrencySymbol: () => "€" } });
const formatRow = ({ label, values }: { label: string; values: string[] }) => `${label}: ${values.join(", ")}`;

/**
 * The list price of 50 plus the fee of 5 makes 55. Type 1 is expected as an amount in the currency
 * and type "0" further down as a percentage; 10% of 50 is 5 as well, so both cases end at 55.
 */
const withSurcharge = { online_activityPrice: 55, surcharges: [{ label: "Fee", type: 1, amount: 5 }] };
/**
 * 20% off 50 leaves 40. With discounted_type 1, as in the last case, the same 20 is expected as an
 * amount of money.
 */
const withDiscount = { discount: 1, discounted_type: 0, discounted_amount: 20, price_end: 40 };
/**
 * The order matters: the 40 of withDiscount and the 55 of withSurcharge are both replaced by 45,
 * which is 50 - 10 + 5.
 */
const withCoupon = { ...withDiscount, ...withSurcharge, couponid: 3, online_activityPrice: 45, price_end: 45 };

// The cases with a coupon and a surcharge differ mainly in how the price is paid. Where the coupon
// counts, it has its own row and the total is 45; where it does not, that row is missing and the
// total is 50 + 5 = 55. Amounts may be numbers or strings, and "42.00" is expected as 42. The
// symbol is followed by a no-break space, which an ordinary space in an expected line would not
// match.
test.each<[string, ReservationFields, string[]]>([
  ["a plain price", {}, []],
  ["a surcharge", withSurcharge, ["Fee: +€\u00a05", "Total: price: €\u00a055"]],
  [
    "a surcharge from a list with a removed entry",
    { ...withSurcharge, surcharges: { 1: withSurcharge.surcharges[0] } as unknown as typeof withSurcharge.surcharges },
    ["Fee: +€\u00a05", "Total: price: €\u00a055"],
  ],
  ["a surcharge without an online price", { ...withSurcharge, online_activityPrice: "" }, []],
  [
    "a surcharge in percent",
    { online_activityPrice: 55, surcharges: [{ label: "Fee", type: "0", amount: 10 }] },
    ["Fee: +10%", "Total: price: €\u00a055"],
  ],
  [
    "a discount that was paid",
    { ...withDiscount, payment_status: 2 },
    ["Online Payment Discount: -20%", "Total: price: €\u00a040"],
  ],
  [
    "a discount of unknown size",
    { ...withDiscount, discounted_amount: null, payment_status: 2 },
    ["Total: price: €\u00a040"],
  ],
  [
    "a coupon",
    { ...withDiscount, payment_status: 5, couponid: 3 },
    ["Coupon Discount Amount: -20%", "Total: price: €\u00a040"],
  ],
  [
    "a discount while the payment is being confirmed",
    { ...withDiscount, online_activityPrice: 40, payment_status: 1 },
    ["Online Payment Discount: -20%", "Total: price: €\u00a040"],
  ],
  ["a coupon that counts only online, below surcharges", withCoupon, ["Fee: +€\u00a05", "Total: price: €\u00a055"]],
  [
    "a coupon and a surcharge, to be paid in advance",
    { ...withCoupon, payment_required: 2 },
    ["Coupon Discount Amount: -20%", "Fee: +€\u00a05", "Total: price: €\u00a045"],
  ],
  [
    "a coupon and a surcharge, while the payment is being confirmed",
    { ...withCoupon, payment_status: 1 },
    ["Coupon Discount Amount: -20%", "Fee: +€\u00a05", "Total: price: €\u00a045"],
  ],
  [
    "a coupon and a surcharge, if the front desk has deducted the coupon",
    { ...withCoupon, payment_status: 2, payment_mode: 5 },
    ["Coupon Discount Amount: -20%", "Fee: +€\u00a05", "Total: price: €\u00a045"],
  ],
  [
    "a coupon and a surcharge, if the front desk has charged the full price",
    { ...withCoupon, price_end: 55, payment_status: 2, payment_mode: 5 },
    ["Fee: +€\u00a05", "Total: price: €\u00a055"],
  ],
  [
    "a different price that was paid at the front desk",
    { price_end: "42.00", payment_status: 2, payment_mode: 5 },
    ["Total: price: €\u00a042"],
  ],
  [
    "a coupon for a price that must be paid in advance",
    { ...withDiscount, couponid: 3, online_activityPrice: "40.00", payment_required: 2 },
    ["Coupon Discount Amount: -20%", "Total: price: €\u00a040"],
  ],
  ["a coupon that leaves cents, for paying online only", { ...withCoupon, surcharges: [], price_end: "0.50" }, []],
  [
    "a discount of the full price",
    { ...withDiscount, price_end: 0, discounted_type: 1 },
    ["Online Payment Discount: -€\u00a020", "Total: price: €\u00a00"],
  ],
])("lists what the price consists of: %s", (_case, reservation, rows) => {
  // The list price comes first in each case, so the table names only the rows after it.
  expect(getReservationPriceRows(KIV, { activityPrice: 50, ...reservation }).map(formatRow)).toEqual([
    "KIV Price Start: €\u00a050",
    ...rows,
  ]);
});

/**
 * The date has the day first: 3/2/2026 is expected as 3 February.
 */
const paidFields = { paymentid: "P1", payment_info_date: "3/2/2026", payment_status: 3 };
/**
 * The details are JSON text with one entry under the payment's id, the same P1 as in paymentid
 * above.
 */
const createPaymentInfo = (entry: object) => JSON.stringify({ P1: entry });

// The cash case keeps the confirmed status and readable details, so its id alone has to empty the
// list. The text "{" is broken JSON, which must give no rows instead of an error.
test.each<[string, ReservationFields, string[]]>([
  [
    "the number of the invoice, its instalments and the transaction",
    { ...paidFields, payment_info: createPaymentInfo({ info: { invoiceid: 7, installments: 3 } }) },
    [
      "KIV Print Reservation Invoice ID: 7",
      "KIV Print Reservation Installments: 3",
      "Transaction: P1, Tuesday Abbr 3 February 2026",
    ],
  ],
  [
    "only the transaction of a payment without details",
    { ...paidFields, payment_info: createPaymentInfo({}) },
    ["Transaction: P1, Tuesday Abbr 3 February 2026"],
  ],
  [
    "nothing while the payment is not confirmed",
    { ...paidFields, payment_status: 1, payment_info: createPaymentInfo({}) },
    [],
  ],
  ["nothing for a payment in cash", { ...paidFields, paymentid: "cash", payment_info: '{"cash": {}}' }, []],
  ["nothing if the details cannot be read", { ...paidFields, payment_info: "{" }, []],
])("the payment rows contain %s", (_case, reservation, rows) =>
  expect(getPaymentDetailRows(KIV, reservation).map(formatRow)).toEqual(rows),
);
