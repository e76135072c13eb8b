/*
 * Checks what a browser sends to a payment page and finds the order that it belongs to. The table
 * of forms says for each page which fields must come, how the order is found and, for some, which
 * values must match it. readForm runs these checks in turn and returns either the order or a
 * sentence about the first fault, so its caller tells the two apart by type.
 */
import type { Clinic } from "../kernel/clinic.ts";
import { findOrder, latestOrder, type Order, payableOf } from "./orders.ts";

interface Form {
  method: "GET" | "POST";
  /**
   * Names are parted by single spaces, because readForm splits them there. Each of them must be
   * sent, while those in `optional` may be left out.
   */
  fields: string;
  optional?: string;
  order: (clinic: Clinic, form: URLSearchParams) => Order | undefined;
  /** Form fields whose values the clinic's system has prepared. */
  prepared?: (form: URLSearchParams, order: Order, amount: string) => boolean;
}

/**
 * Whole cents as text, so "9.50" becomes "950". Without rounding, 19.99 * 100 would give
 * 1998.9999999999998.
 */
const cents = (amount: string) => String(Math.round(Number(amount) * 100));

const paypal: Form["order"] = (clinic, form) => latestOrder(clinic, form.get("custom"));
/**
 * One PayPal form calls the price `amount`, the other `subtotal`. The second is read only when the
 * first is absent.
 */
const paypalAmount: Form["prepared"] = (form, _order, amount) =>
  (form.get("amount") ?? form.get("subtotal")) === amount;
const paypalPrepared: Form["prepared"] = (form, order, amount) =>
  paypalAmount(form, order, amount) &&
  form.get("return") === order.success &&
  form.get("cancel_return") === order.cancel;

/** The patient comes back to where the form says, in the frame that it was sent to. */
const framedPaypal: Form["order"] = (clinic, form) => {
  // This changes the stored order itself, so the redirect at the end of the payment follows the
  // form. The page's own check therefore compares only the amount.
  const order = latestOrder(clinic, form.get("custom"));
  if (order) Object.assign(order, { success: form.get("return"), cancel: form.get("cancel_return") });
  return order;
};

export const redsysParameters = (form: URLSearchParams): { order?: string; card?: string } => {
  // Broken JSON gives an empty object instead of an exception, and readForm can then report that
  // the form belongs to no order.
  try {
    return JSON.parse(Buffer.from(form.get("Ds_MerchantParameters") ?? "", "base64").toString());
  } catch {
    return {};
  }
};

/** What each payment page expects to be sent. */
const forms: Record<string, Form> = {
  paypal: {
    method: "POST",
    fields:
      "cmd amount quantity currency_code business charset no_note lc no_shipping cbt notify_url item_name custom return cancel_return first_name last_name email night_phone_a",
    order: paypal,
    prepared: paypalPrepared,
  },
  "paypal-pro": {
    method: "POST",
    fields:
      "cmd template paymentaction subtotal currency_code business charset no_note lc no_shipping address_override cbt notify_url showShippingAddress item_name invoice custom return cancel_return first_name last_name email address1 zip city state country night_phone_a night_phone_b night_phone_c",
    order: framedPaypal,
    prepared: paypalAmount,
  },
  cartasi: {
    method: "POST",
    fields:
      "divisa importo codTrans url urlpost url_back TCONTAB languageId modo_gestione_consegna mac Note1 Note2 Note3 session_id xpayTimeout alias tipo_richiesta",
    optional: "mail",
    order: (clinic, form) => findOrder(clinic, form.get("codTrans")),
    prepared: (form, order, amount) => form.get("mac") === `mac-${order.id}` && form.get("importo") === cents(amount),
  },
  redsys: {
    method: "POST",
    fields: "Ds_SignatureVersion Ds_MerchantParameters Ds_Signature",
    order: (clinic, form) => findOrder(clinic, redsysParameters(form).order),
    prepared: (form, order) => form.get("Ds_Signature") === `signed-${order.id}`,
  },
  ingenico: {
    method: "POST",
    fields:
      "AMOUNT CN COMPLUS CURRENCY EMAIL LANGUAGE OPERATION ORDERID OWNERADDRESS OWNERCTY OWNERTELNO OWNERTOWN OWNERZIP PARAMPLUS PSPID SHASIGN ACCEPTURL CANCELURL DECLINEURL EXCEPTIONURL",
    order: (clinic, form) => findOrder(clinic, form.get("ORDERID")),
    prepared: (form, order, amount) =>
      form.get("SHASIGN") === `SHA-${order.id}` && form.get("AMOUNT") === cents(amount),
  },
  transbank: {
    method: "POST",
    fields: "token_ws",
    // The token is the order id with "ws-" before it: "ws-12" finds order 12.
    order: (clinic, form) => findOrder(clinic, form.get("token_ws")?.replace("ws-", "")),
  },
  conekta: { method: "GET", fields: "order", order: (clinic, form) => findOrder(clinic, form.get("order")) },
  getnet: { method: "GET", fields: "order", order: (clinic, form) => findOrder(clinic, form.get("order")) },
  wallet: { method: "GET", fields: "order", order: (clinic, form) => findOrder(clinic, form.get("order")) },
};

/** The order that a form opens, or what is wrong with the form. */
export const readForm = (clinic: Clinic, page: string, method: string, sent: URLSearchParams): Order | string => {
  const form = forms[page];
  if (!form) return `There is no payment page "${page}".`;
  if (form.method !== method) return `The page "${page}" does not take a ${method}.`;
  const expected = form.fields.split(" ");
  const names = [...sent.keys()];
  // A field that is sent empty counts as present; only an absent name is missing.
  const missing = expected.filter((name) => !sent.has(name));
  const unknown = names.filter((name) => !expected.includes(name) && !form.optional?.split(" ").includes(name));
  // A name is listed once per occurrence, and indexOf finds the first. For "a b a", the last "a"
  // is at position 2 but found at 0, so it is reported.
  const repeated = names.filter((name, position) => names.indexOf(name) !== position);
  for (const [fault, list] of Object.entries({ missing, unknown, repeated })) {
    if (list.length) return `The form for "${page}" has ${fault} fields: ${list.join(", ")}.`;
  }
  // The order has to be found before the values are compared, because the expected ones are made
  // from its id, its addresses and the current amount of what it pays for.
  const order = form.order(clinic, sent);
  if (!order) return `The form for "${page}" belongs to no order.`;
  return form.prepared && !form.prepared(sent, order, payableOf(clinic, order).amount)
    ? `The form for "${page}" holds other values than the clinic's system has prepared.`
    : order;
};
