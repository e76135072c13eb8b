/*
 * Tests which lines priceRows and paymentRows give for an appointment, each with its own table.
 * The fields of a case go in, the resulting rows are turned into plain strings, and these must
 * equal the expected ones in number, order and wording. Most price cases start from shared fields
 * and change only what the case is about, such as the payment status.
 */
import { expect, test } from "vitest";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { shellKiv } from "../../../shell/testing.ts";
import { paymentRows, priceRows } from "./price.ts";

const { KIV } = shellKiv({ config: { getCurrencySymbol: () => "€" } });
/**
 * Several values of a row are joined by commas, so the number and the date of a transaction end up
 * in one line.
 */
const line = ({ label, values }: { label: string; values: string[] }) => `${label}: ${values.join(", ")}`;

/**
 * The online price already includes the fee: 50 + 5 = 55.
 */
const surcharged = { online_activityPrice: 55, surcharges: [{ label: "Fee", type: 1, amount: 5 }] };
/**
 * The discount of 20 is a percentage here, so 50 becomes 40; the last case sets discounted_type to
 * 1 and expects 20 in the currency instead.
 */
const discounted = { discount: 1, discounted_type: 0, discounted_amount: 20, price_end: 40 };
/**
 * The online price has to come after both spreads, or the 55 of surcharged would stay. The coupon
 * takes 10 off 50 and the fee adds 5, which makes 45.
 */
const withCoupon = { ...discounted, ...surcharged, couponid: 3, online_activityPrice: 45, price_end: 45 };

// Missing data must not break the list. The object with the single key 1 is no array and has no
// entry 0, yet its fee is still listed. An empty online price leaves out both the fee and the
// total, while a discount of unknown size loses only its own row and the total of 40 stays. The
// coupon is listed with a total of 45 once it applies to the payment; otherwise only the fee is
// added and the total is 55.
test.each<[string, ReservationFields, string[]]>([
  ["a plain price", {}, []],
  ["a surcharge", surcharged, ["Fee: +€\u00a05", "Total: price: €\u00a055"]],
  [
    "a surcharge beside one that was taken out",
    { ...surcharged, surcharges: { 1: surcharged.surcharges[0] } as unknown as typeof surcharged.surcharges },
    ["Fee: +€\u00a05", "Total: price: €\u00a055"],
  ],
  ["a surcharge without an online price", { ...surcharged, online_activityPrice: "" }, []],
  [
    "a percentage on top",
    { online_activityPrice: 55, surcharges: [{ label: "Fee", type: "0", amount: 10 }] },
    ["Fee: +10%", "Total: price: €\u00a055"],
  ],
  [
    "a discount that was paid",
    { ...discounted, payment_status: 2 },
    ["Online Payment Discount: -20%", "Total: price: €\u00a040"],
  ],
  [
    "a discount whose size is not told",
    { ...discounted, discounted_amount: null, payment_status: 2 },
    ["Total: price: €\u00a040"],
  ],
  [
    "a coupon",
    { ...discounted, payment_status: 5, couponid: 3 },
    ["Coupon Discount Amount: -20%", "Total: price: €\u00a040"],
  ],
  [
    "a discount whose payment is not sure yet, as the list has it",
    { ...discounted, online_activityPrice: 40, payment_status: 1 },
    ["Online Payment Discount: -20%", "Total: price: €\u00a040"],
  ],
  ["a coupon that counts only online, below surcharges", withCoupon, ["Fee: +€\u00a05", "Total: price: €\u00a055"]],
  [
    "the same for what is to be paid in advance",
    { ...withCoupon, payment_required: 2 },
    ["Coupon Discount Amount: -20%", "Fee: +€\u00a05", "Total: price: €\u00a045"],
  ],
  [
    "the same for what is on its way",
    { ...withCoupon, payment_status: 1 },
    ["Coupon Discount Amount: -20%", "Fee: +€\u00a05", "Total: price: €\u00a045"],
  ],
  [
    "the same where the front desk has taken it off",
    { ...withCoupon, payment_status: 2, payment_mode: 5 },
    ["Coupon Discount Amount: -20%", "Fee: +€\u00a05", "Total: price: €\u00a045"],
  ],
  [
    "the same where the front desk has taken the whole price",
    { ...withCoupon, price_end: 55, payment_status: 2, payment_mode: 5 },
    ["Fee: +€\u00a05", "Total: price: €\u00a055"],
  ],
  [
    "what the front desk has taken without a word of why",
    { price_end: "42.00", payment_status: 2, payment_mode: 5 },
    ["Total: price: €\u00a042"],
  ],
  [
    "a coupon for what is to be paid in advance",
    { ...discounted, couponid: 3, online_activityPrice: "40.00", payment_required: 2 },
    ["Coupon Discount Amount: -20%", "Total: price: €\u00a040"],
  ],
  ["a coupon that leaves cents, for paying online only", { ...withCoupon, surcharges: [], price_end: "0.50" }, []],
  [
    "nothing left to pay",
    { ...discounted, price_end: 0, discounted_type: 1 },
    ["Online Payment Discount: -€\u00a020", "Total: price: €\u00a00"],
  ],
])("%s", (_case, reservation, rows) => {
  // The 50 stands before the spread, so a case could replace it; none does, and the first line is
  // the same for all of them.
  expect(priceRows(KIV, { activityPrice: 50, ...reservation }).map(line)).toEqual([
    "KIV Price Start: €\u00a050",
    ...rows,
  ]);
});

const paid = { paymentid: "P1", payment_info_date: "3/2/2026", payment_status: 3 };
/**
 * The details are stored as a string, so the entry is serialized under the id of the payment.
 */
const info = (entry: object) => JSON.stringify({ P1: entry });

// Only the status differs between the payment without details and the one that is not sure yet: 3
// gives the transaction row, 1 gives nothing. An entry without invoice details therefore does not
// hide the transaction, but an unconfirmed payment does.
test.each<[string, ReservationFields, string[]]>([
  [
    "an invoice in instalments",
    { ...paid, payment_info: info({ info: { invoiceid: 7, installments: 3 } }) },
    [
      "KIV Print Reservation Invoice ID: 7",
      "KIV Print Reservation Installments: 3",
      "Transaction: P1, Tuesday Abbr 3 February 2026",
    ],
  ],
  ["a payment without details", { ...paid, payment_info: info({}) }, ["Transaction: P1, Tuesday Abbr 3 February 2026"]],
  ["a payment that is not sure yet", { ...paid, payment_status: 1, payment_info: info({}) }, []],
  ["cash", { ...paid, paymentid: "cash", payment_info: '{"cash": {}}' }, []],
  ["details that cannot be read", { ...paid, payment_info: "{" }, []],
])("the payment rows of %s", (_case, reservation, rows) =>
  expect(paymentRows(KIV, reservation).map(line)).toEqual(rows),
);
