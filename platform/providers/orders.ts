import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Fields, text } from "../kernel/fields.ts";
import { findPayable, type Payable, type PayableKind } from "./payables.ts";

/** One attempt to pay something, as the provider that takes the money knows it. */
export interface Order {
  id: string;
  kind: PayableKind;
  entityid: string;
  method: string;
  /** Who pays; not always the patient. */
  payer: string;
  success: string;
  cancel: string;
  error: string;
}

const orders = perClinic(() => new Map<string, Order>());

/** Where the browser goes afterwards: an address of the calling phone app as it is, else a page of this app. */
const returnAddress = (clinic: Clinic, asked: string, page: string, route: string): string => {
  if (asked && !/^https?:/i.test(asked)) return asked;
  const target = [page, route.replace(new RegExp(`^${page}/?`), "")].filter(Boolean).join("/");
  return `${(asked || `http://${clinic.host}/kiv/index.php`).split("#")[0]}#${target}`;
};

export const openOrder = (clinic: Clinic, payable: Payable, payer: string, data: Fields): Order => {
  const address = (way: "success" | "cancel" | "error", name: string) =>
    returnAddress(
      clinic,
      text(data[`payment_redirect_${way}_url`]),
      text(data[`payment_${name}_return_page`]),
      text(data[`payment_${name}_return_route`]),
    );
  const order: Order = {
    id: clinic.newId(),
    kind: payable.kind,
    entityid: payable.id,
    method: payable.method,
    payer,
    success: address("success", "ok"),
    cancel: address("cancel", "cancel"),
    error: address("error", "ko"),
  };
  orders(clinic).set(order.id, order);
  return order;
};

export const findOrder = (clinic: Clinic, id: unknown): Order | undefined => orders(clinic).get(text(id));

/**
 * The latest attempt to pay an entity, for providers that hand back only the clinic's name and its own number. An
 * appointment that a portal's clinic has named "7003@clinic_verona" is "clinic_verona###7003".
 */
export const latestOrder = (clinic: Clinic, custom: unknown): Order | undefined => {
  const [dbName, number] = text(custom).split("###");
  const entityid = dbName === clinic.dbName ? number : `${number}@${dbName}`;
  return [...orders(clinic).values()].reverse().find((one) => one.entityid === entityid);
};

export const payableOf = (clinic: Clinic, order: Order): Payable => {
  const payable = findPayable(clinic, order.kind, order.entityid);
  if (!payable) throw new Error(`The order ${order.id} is for nothing.`);
  return payable;
};
