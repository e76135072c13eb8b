import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { type Fields, toText } from "../kernel/fields.ts";
import { findPayable, type Payable, type PayableKind } from "./payables.ts";

/** One attempt to pay for something, as the payment provider stores it. */
export interface PaymentOrder {
  id: string;
  kind: PayableKind;
  entityid: string;
  method: string;
  /** User id of the person who pays, who may be a relative of the patient. */
  payerId: string;
  success: string;
  cancel: string;
  error: string;
}

const orders = defineClinicState(() => new Map<string, PaymentOrder>());

/**
 * Creates the URL that the browser opens after the payment. Returns a URL that opens the phone app unchanged. Otherwise
 * returns the requested website, or this server's app if none was requested, with the app's page after the `#`.
 */
const createReturnUrl = (clinic: Clinic, requestedUrl: string, page: string, route: string): string => {
  if (requestedUrl && !/^https?:/i.test(requestedUrl)) return requestedUrl;
  const target = [page, route.replace(new RegExp(`^${page}/?`), "")].filter(Boolean).join("/");
  return `${(requestedUrl || `http://${clinic.host}/kiv/index.php`).split("#")[0]}#${target}`;
};

export const createOrder = (clinic: Clinic, payable: Payable, payer: string, data: Fields): PaymentOrder => {
  const getReturnUrl = (result: "success" | "cancel" | "error", name: string) =>
    createReturnUrl(
      clinic,
      toText(data[`payment_redirect_${result}_url`]),
      toText(data[`payment_${name}_return_page`]),
      toText(data[`payment_${name}_return_route`]),
    );
  const order: PaymentOrder = {
    id: clinic.newId(),
    kind: payable.kind,
    entityid: payable.id,
    method: payable.method,
    payerId: payer,
    success: getReturnUrl("success", "ok"),
    cancel: getReturnUrl("cancel", "cancel"),
    error: getReturnUrl("error", "ko"),
  };
  orders(clinic).set(order.id, order);
  return order;
};

export const findOrder = (clinic: Clinic, id: unknown): PaymentOrder | undefined => orders(clinic).get(toText(id));

/**
 * Finds the latest order by the `custom` field of a payment form. "demo###7003" means the appointment, document or
 * payment request 7003 of the clinic "demo". In a portal, "clinic_verona###7003" means the appointment
 * "7003@clinic_verona".
 */
export const findLatestOrder = (clinic: Clinic, custom: unknown): PaymentOrder | undefined => {
  const [dbName, number] = toText(custom).split("###");
  const entityid = dbName === clinic.dbName ? number : `${number}@${dbName}`;
  return [...orders(clinic).values()].reverse().find((order) => order.entityid === entityid);
};

export const getOrderPayable = (clinic: Clinic, order: PaymentOrder): Payable => {
  const payable = findPayable(clinic, order.kind, order.entityid);
  if (!payable) throw new Error(`The order ${order.id} is for nothing.`);
  return payable;
};
