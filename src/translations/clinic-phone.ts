import { extendPhrases } from "./translator.ts";

let phone = "";

/** Sets the phone number that texts contain as `%{phone}`. Some texts are HTML, so special characters are removed. */
export function setClinicPhone(number: string): void {
  phone = number.replace(/[<>&"]/g, "");
  extendPhrases({ "%{phone}": phone && ` (${phone})` });
}

/** Splits a text at the clinic's phone number, or returns undefined if it is not there. */
export function splitAtClinicPhone(text: string): { before: string; phone: string; after: string } | undefined {
  const position = phone ? text.indexOf(phone) : -1;
  return position < 0
    ? undefined
    : { before: text.slice(0, position), phone, after: text.slice(position + phone.length) };
}

/** Makes the clinic's phone number in HTML a link. HTML that already contains a link stays unchanged. */
export function linkClinicPhone(markup: string): string {
  const parts = /<a\b/i.test(markup) ? undefined : splitAtClinicPhone(markup);
  return parts ? `${parts.before}<a href="tel:${parts.phone}">${parts.phone}</a>${parts.after}` : markup;
}
