/*
 * Checks the form with which a browser opens a payment page and finds the order that it belongs
 * to. formsByPaymentPage lists the HTTP method and fields of each page, together with functions
 * that find the order and compare the prepared values. validateFormAndFindOrder applies these
 * rules in a fixed order and returns either the order or a text that describes the first problem.
 * The functions in the table can therefore rely on all required fields being present.
 */
import type { Clinic } from "../kernel/clinic.ts";
import { toCents } from "./payment-methods.ts";
import { findLatestOrder, findOrder, getOrderPayable, type PaymentOrder } from "./payment-orders.ts";

interface Form {
  method: "GET" | "POST";
  /**
   * Required names, separated by spaces. Each must occur exactly once, though its value may be
   * empty.
   */
  fields: string;
  /**
   * Names that may be absent but are not reported as unknown.
   */
  optional?: string;
  order: (clinic: Clinic, form: URLSearchParams) => PaymentOrder | undefined;
  /** Returns true if the form contains the values that the platform has prepared for this order, such as the amount. */
  hasExpectedValues?: (form: URLSearchParams, order: PaymentOrder, amount: string) => boolean;
}

/**
 * PayPal forms carry no order id, so the newest order for the same appointment, document or
 * request is used.
 */
const findPaypalOrder: Form["order"] = (clinic, form) => findLatestOrder(clinic, form.get("custom"));
/**
 * The "paypal" form sends an amount and the "paypal-pro" form a subtotal. They are compared as
 * text, so "28.5" does not match a price of "28.50".
 */
const hasExpectedPaypalAmount: Form["hasExpectedValues"] = (form, _order, amount) =>
  (form.get("amount") ?? form.get("subtotal")) === amount;
const hasExpectedPaypalValues: Form["hasExpectedValues"] = (form, order, amount) =>
  hasExpectedPaypalAmount(form, order, amount) &&
  form.get("return") === order.success &&
  form.get("cancel_return") === order.cancel;

/**
 * Finds the order, and replaces its return URLs by those in the form. They lead to an empty page, because this payment
 * page is shown in a frame of the app.
 */
const findOrderAndSetReturnUrls: Form["order"] = (clinic, form) => {
  const order = findLatestOrder(clinic, form.get("custom"));
  // Changes the stored order itself, so the redirect after the payment uses the new URLs. Both
  // values exist, because missing fields are reported before this function runs. For the same
  // reason this page compares only the amount and not the return URLs.
  if (order) Object.assign(order, { success: form.get("return"), cancel: form.get("cancel_return") });
  return order;
};

/**
 * Reverses createRedsysFields. Text that is not valid JSON gives an empty object instead of an
 * exception, so the form can be reported as one without an order.
 */
export const parseRedsysParameters = (form: URLSearchParams): { order?: string; card?: string } => {
  try {
    return JSON.parse(Buffer.from(form.get("Ds_MerchantParameters") ?? "", "base64").toString());
  } catch {
    return {};
  }
};

/** The fields that each payment page requires, by the page's name in the URL. */
const formsByPaymentPage: Record<string, Form> = {
  paypal: {
    method: "POST",
    fields:
      "cmd amount quantity currency_code business charset no_note lc no_shipping cbt notify_url item_name custom return cancel_return first_name last_name email night_phone_a",
    order: findPaypalOrder,
    hasExpectedValues: hasExpectedPaypalValues,
  },
  "paypal-pro": {
    method: "POST",
    fields:
      "cmd template paymentaction subtotal currency_code business charset no_note lc no_shipping address_override cbt notify_url showShippingAddress item_name invoice custom return cancel_return first_name last_name email address1 zip city state country night_phone_a night_phone_b night_phone_c",
    order: findOrderAndSetReturnUrls,
    hasExpectedValues: hasExpectedPaypalAmount,
  },
  cartasi: {
    method: "POST",
    fields:
      "divisa importo codTrans url urlpost url_back TCONTAB languageId modo_gestione_consegna mac Note1 Note2 Note3 session_id xpayTimeout alias tipo_richiesta",
    optional: "mail",
    order: (clinic, form) => findOrder(clinic, form.get("codTrans")),
    // Derives both values again from the order and its current price, so a form with a changed
    // amount does not match.
    hasExpectedValues: (form, order, amount) =>
      form.get("mac") === `mac-${order.id}` && form.get("importo") === toCents(amount),
  },
  redsys: {
    method: "POST",
    fields: "Ds_SignatureVersion Ds_MerchantParameters Ds_Signature",
    order: (clinic, form) => findOrder(clinic, parseRedsysParameters(form).order),
    hasExpectedValues: (form, order) => form.get("Ds_Signature") === `signed-${order.id}`,
  },
  ingenico: {
    method: "POST",
    fields:
      "AMOUNT CN COMPLUS CURRENCY EMAIL LANGUAGE OPERATION ORDERID OWNERADDRESS OWNERCTY OWNERTELNO OWNERTOWN OWNERZIP PARAMPLUS PSPID SHASIGN ACCEPTURL CANCELURL DECLINEURL EXCEPTIONURL",
    order: (clinic, form) => findOrder(clinic, form.get("ORDERID")),
    hasExpectedValues: (form, order, amount) =>
      form.get("SHASIGN") === `SHA-${order.id}` && form.get("AMOUNT") === toCents(amount),
  },
  transbank: {
    method: "POST",
    fields: "token_ws",
    // Removes the prefix that the payment fields put before the order id.
    order: (clinic, form) => findOrder(clinic, form.get("token_ws")?.replace("ws-", "")),
  },
  conekta: { method: "GET", fields: "order", order: (clinic, form) => findOrder(clinic, form.get("order")) },
  getnet: { method: "GET", fields: "order", order: (clinic, form) => findOrder(clinic, form.get("order")) },
  wallet: { method: "GET", fields: "order", order: (clinic, form) => findOrder(clinic, form.get("order")) },
};

/** Returns the order that a form belongs to, or an error message when the form is wrong. */
export const validateFormAndFindOrder = (
  clinic: Clinic,
  page: string,
  method: string,
  sentFields: URLSearchParams,
): PaymentOrder | string => {
  const form = formsByPaymentPage[page];
  if (!form) return `There is no payment page "${page}".`;
  if (form.method !== method) return `The page "${page}" does not take a ${method}.`;
  const expectedNames = form.fields.split(" ");
  const sentNames = [...sentFields.keys()];
  const missing = expectedNames.filter((name) => !sentFields.has(name));
  // Without an optional list, every name that is not required counts as unknown.
  const unknown = sentNames.filter(
    (name) => !expectedNames.includes(name) && !form.optional?.split(" ").includes(name),
  );
  // A name is repeated if its first position is not its own. In "a, b, a" the last name has
  // position 2, but indexOf gives 0.
  const repeated = sentNames.filter((name, position) => sentNames.indexOf(name) !== position);
  // Reports only the first kind of problem, in the order missing, unknown, repeated.
  for (const [problem, list] of Object.entries({ missing, unknown, repeated })) {
    if (list.length) return `The form for "${page}" has ${problem} fields: ${list.join(", ")}.`;
  }
  // Runs after the field checks, because finding the order may already change it.
  const order = form.order(clinic, sentFields);
  if (!order) return `The form for "${page}" belongs to no order.`;
  // Pages without prepared values, such as transbank and wallet, accept the order as soon as it is
  // found.
  return form.hasExpectedValues && !form.hasExpectedValues(sentFields, order, getOrderPayable(clinic, order).amount)
    ? `The form for "${page}" holds other values than the clinic's system has prepared.`
    : order;
};
