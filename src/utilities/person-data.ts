import { hasCountryCode, readPhoneNumber } from "./phone-number.ts";
import { plainCode } from "./text.ts";

/**
 * The form in which a person's data go to the clinic, from wherever they are typed: written in two ways, they would make
 * two records of one person.
 */

/** Phones type curly apostrophes, and what is copied brings others. */
export const writtenName = (typed: string): string =>
  typed
    .replace(/[\u2018\u2019\u02bc\u00b4\u2032`]/g, "'")
    .replace(/\s+/g, " ")
    .trim();

/** No number within a country is as long as this and begins with its code; in Brazil an area is called like the country. */
const lengthWithCode = (code: string) => (code === "55" ? 12 : 11);

/** With its country's code: `prefix`, the clinic's, where none is typed. */
export function writtenPhone(typed: string, prefix: string | undefined): string {
  const number = (readPhoneNumber(typed) ?? typed).replace(/^00/, "+");
  if (!number || !prefix || hasCountryCode(number) || /\D/.test(number)) return number;
  const code = prefix.replace(/\D/g, "");
  if (number.startsWith(code) && number.length >= lengthWithCode(code)) return `+${number}`;
  // Dialled within the country only. Italian numbers keep their zero everywhere.
  return `+${code}${code === "39" ? number : number.replace(/^0/, "")}`;
}

const NAMES = ["fname", "social_name", "lname", "lname_2"];
const NUMBERS = ["phone", "hometel", "otherphone"];

/** An answer by the name of its field; `prefix` is the clinic's. */
export function writtenAnswer(name: string, typed: string, prefix: string | undefined): string {
  if (NUMBERS.includes(name)) return writtenPhone(typed, prefix);
  if (NAMES.includes(name)) return writtenName(typed);
  return name === "idnumber" ? plainCode(typed) : typed.trim();
}

const DATE = /^\d{1,2}([ -])\d{1,2}\1(\d{4}|\d{2})$/;
const LEAST_DIGITS = 6;

/** A part of each way to write it: with or without the country's code, with "+" or "00". */
function searchedPhone(typed: string, prefix: string | undefined): string {
  if (DATE.test(typed) || typed.replace(/\D/g, "").length < LEAST_DIGITS) return typed;
  const number = writtenPhone(typed, prefix);
  return (prefix && number.startsWith(prefix) ? number.slice(prefix.length) : number).replace(/^\+/, "");
}

/**
 * What to look for in the clinic's list of patients, where "D'Amico 320 555 7788" is typed. The others are for records
 * that were written before there was one form, or in the clinic's own system.
 */
export function searchedTexts(typed: string, prefix: string | undefined): [string, ...string[]] {
  const name = writtenName(typed);
  const text = name.replace(/\+?\(?\d[\d ()-]+\d/g, (number) => searchedPhone(number, prefix));
  const others = new Set([text.replaceAll("'", "\u2019"), name]);
  return [text, ...[...others].filter((other) => other !== text)];
}
