import { phraseKeys } from "../../../../phrases/translator.ts";
import type { Paymill, TokenRequest } from "./sdk.ts";

export interface TypedCard {
  number: string;
  holder: string;
  expiry: string;
  cvc: string;
}

/** "12,50" and "12.50" as 1250. */
export function hundredths(amount: unknown): number {
  return Math.round(Number(String(amount).replace(/[.,]/, ".")) * 100);
}

/** The month and the year, which people shorten to two digits. */
export function readExpiry(expiry: string): [month: string, year: string] {
  const [month = "", year = ""] = expiry.split("/").map((part) => part.trim());
  return [month, year.length > 2 ? year : `20${year}`];
}

/** Sets the slash after the month while it is typed; whoever deletes it does not get it back. */
export const withSlash = (value: string, before: string): string =>
  /^\d{2}$/.test(value) && value.length > before.length ? `${value}/` : value;

const fields = phraseKeys({
  number: "Pay Invalid Number",
  holder: "Pay Invalid Name",
  exp: "Pay Invalid Expire",
  cvc: "Pay Invalid Cvc",
} as const);

/** The text about the field that the provider's code names; its other codes tell a patient nothing. */
export function refusalText(code = ""): string {
  const [, field = ""] = /^field_invalid_card_(number|holder|exp|cvc)/.exec(code) ?? [];
  return field in fields ? fields[field as keyof typeof fields] : "Kiv Card Refused By Provider";
}

/** What the provider is asked, or the text that says what is wrong with the card. */
export function tokenRequest(
  provider: Paymill,
  { number, holder, expiry, cvc }: TypedCard,
  bill: { amount: unknown; currency: string; needsCvc: boolean },
): TokenRequest | string {
  const [exp_month, exp_year] = readExpiry(expiry);
  if (!provider.validateCardNumber(number)) return "Pay Invalid Number";
  if (!provider.validateHolder(holder)) return "Pay Invalid Name";
  if (!provider.validateExpiry(exp_month, exp_year)) return "Pay Invalid Expire";
  const hasCvc = provider.validateCvc(cvc);
  if (!hasCvc && bill.needsCvc) return "Pay Invalid Cvc";
  return {
    amount_int: hundredths(bill.amount),
    currency: bill.currency,
    number,
    exp_month,
    exp_year,
    // Some cards of this kind have no code, and the provider wants one all the same.
    cvc: hasCvc ? cvc : "000",
    cardholder: holder,
  };
}
