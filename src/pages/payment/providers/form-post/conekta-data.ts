import { parseAddress } from "../../../../utilities/web-address.ts";
import type { PaymentEntity } from "../../model.ts";

export interface ConektaEntity extends PaymentEntity {
  /** The text "error" when the provider has not opened this payment. */
  conekta_data?: { public_key?: string; redirect_url?: string; [field: string]: unknown } | "error" | null;
}

export const hasConektaData = ({ conekta_data }: ConektaEntity): boolean =>
  Boolean(conekta_data) && conekta_data !== "error";

export const conektaFields = ({ conekta_data }: ConektaEntity): Record<string, unknown> =>
  typeof conekta_data === "object" && conekta_data ? conekta_data : {};

/** A form that is sent as a link loses the query of its address, so that the query travels in fields. */
export const redirectQuery = (address: unknown): { name: string; value: string }[] =>
  [...(parseAddress(address)?.searchParams ?? [])].map(([name, value]) => ({ name, value }));
