import { declareTranslationKeys } from "../../../../translations/translator.ts";
import type { Paymill, TokenRequest } from "./sdk.ts";

export interface EnteredCard {
  number: string;
  holder: string;
  expiry: string;
  cvc: string;
}

/** Converts "12,50" and "12.50" to 1250. */
export function parseAmountToCents(amount: unknown): number {
  return Math.round(Number(String(amount).replace(/[.,]/, ".")) * 100);
}

/** Returns the month and the year. Adds "20" to a year with two digits. */
export function parseExpiry(expiry: string): [month: string, year: string] {
  const [month = "", year = ""] = expiry.split("/").map((part) => part.trim());
  return [month, year.length > 2 ? year : `20${year}`];
}

/** Adds the slash after the month while the user is typing, but not again after the user has deleted the slash. */
export const formatTypedExpiry = (value: string, previousValue: string): string =>
  /^\d{2}$/.test(value) && value.length > previousValue.length ? `${value}/` : value;

const TEXT_KEY_BY_INVALID_FIELD = declareTranslationKeys({
  number: "Pay Invalid Number",
  holder: "Pay Invalid Name",
  exp: "Pay Invalid Expire",
  cvc: "Pay Invalid Cvc",
} as const);

/** Returns the translation key for an error code. Codes that concern no card field get a general text. */
export function getRefusalTextKey(code = ""): string {
  const [, field = ""] = /^field_invalid_card_(number|holder|exp|cvc)/.exec(code) ?? [];
  return field in TEXT_KEY_BY_INVALID_FIELD
    ? TEXT_KEY_BY_INVALID_FIELD[field as keyof typeof TEXT_KEY_BY_INVALID_FIELD]
    : "Kiv Card Refused By Provider";
}

/** Returns the data for the provider's token request, or the translation key of an error message. */
export function createTokenRequest(
  provider: Paymill,
  { number, holder, expiry, cvc }: EnteredCard,
  payment: { amount: unknown; currency: string; isCvcRequired: boolean },
): TokenRequest | string {
  const [exp_month, exp_year] = parseExpiry(expiry);
  if (!provider.validateCardNumber(number)) return "Pay Invalid Number";
  if (!provider.validateHolder(holder)) return "Pay Invalid Name";
  if (!provider.validateExpiry(exp_month, exp_year)) return "Pay Invalid Expire";
  const hasCvc = provider.validateCvc(cvc);
  if (!hasCvc && payment.isCvcRequired) return "Pay Invalid Cvc";
  return {
    amount_int: parseAmountToCents(payment.amount),
    currency: payment.currency,
    number,
    exp_month,
    exp_year,
    // Sends "000" for cards without a security code, because the provider requires one.
    cvc: hasCvc ? cvc : "000",
    cardholder: holder,
  };
}
