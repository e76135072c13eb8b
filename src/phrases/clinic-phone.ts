import { extendPhrases } from "./translator.ts";

let phone = "";

/** The number that many texts name as `%{phone}`. They stand in markup as well as by themselves. */
export function nameClinicPhone(number: string): void {
  phone = number.replace(/[<>&"]/g, "");
  extendPhrases({ "%{phone}": phone && ` (${phone})` });
}

/** A text around the clinic's number; undefined where it isn't named. */
export function aroundPhone(text: string): { before: string; phone: string; after: string } | undefined {
  const at = phone ? text.indexOf(phone) : -1;
  return at < 0 ? undefined : { before: text.slice(0, at), phone, after: text.slice(at + phone.length) };
}

/** Markup in which the clinic's number can be tapped. What holds a link is left as it was written. */
export function tapPhone(markup: string): string {
  const parts = /<a\b/i.test(markup) ? undefined : aroundPhone(markup);
  return parts ? `${parts.before}<a href="tel:${parts.phone}">${parts.phone}</a>${parts.after}` : markup;
}
