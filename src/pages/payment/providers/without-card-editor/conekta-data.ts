import { parseUrl } from "../../../../utilities/parse-url.ts";
import type { PayableRecord } from "../../payment-types.ts";

export interface ConektaPayableRecord extends PayableRecord {
  /** Contains the text "error" if the provider could not create the payment. */
  conekta_data?: { public_key?: string; redirect_url?: string; [field: string]: unknown } | "error" | null;
}

export const hasConektaData = ({ conekta_data }: ConektaPayableRecord): boolean =>
  Boolean(conekta_data) && conekta_data !== "error";

export const getConektaFields = ({ conekta_data }: ConektaPayableRecord): Record<string, unknown> =>
  typeof conekta_data === "object" && conekta_data ? conekta_data : {};

/** Returns the URL's query parameters as form fields, because a form with the method GET drops the query of its URL. */
export const getQueryFields = (url: unknown): { name: string; value: string }[] =>
  [...(parseUrl(url)?.searchParams ?? [])].map(([name, value]) => ({ name, value }));
