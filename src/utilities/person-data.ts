import { hasCountryCode, MIN_PHONE_DIGITS, parsePhoneDigits } from "./phone-number.ts";
import { normalizeCode } from "./text.ts";

/**
 * The functions of this file normalize a person's data before the app sends them to the clinic. Otherwise different
 * spellings would create two records of the same person.
 */

/** Replaces curly apostrophes, which phones insert, by straight ones, and removes superfluous spaces. */
export const normalizeName = (typed: string): string =>
  typed
    .replace(/[\u2018\u2019\u02bc\u00b4\u2032`]/g, "'")
    .replace(/\s+/g, " ")
    .trim();

/**
 * Returns the minimum length of a phone number with this country code. A shorter number may begin with the same digits
 * by chance, for example with a Brazilian area code.
 */
const getMinLengthWithCountryCode = (code: string) => (code === "55" ? 12 : 11);

/**
 * Removes the separators from a phone number, and adds the country code if the number has none. `prefix` is the country
 * code of the clinic. Returns other texts unchanged, such as a number with a note.
 */
export function normalizePhone(typed: string, prefix: string | undefined): string {
  const phoneNumber = parsePhoneDigits(typed)?.replace(/^00/, "+");
  if (phoneNumber === undefined) return typed.trim();
  if (!prefix || hasCountryCode(phoneNumber) || phoneNumber.length < MIN_PHONE_DIGITS) return phoneNumber;
  const countryCode = prefix.replace(/\D/g, "");
  if (phoneNumber.startsWith(countryCode) && phoneNumber.length >= getMinLengthWithCountryCode(countryCode))
    return `+${phoneNumber}`;
  // Removes the leading zero, which is only dialled inside the country. Italian numbers keep the zero.
  return `+${countryCode}${countryCode === "39" ? phoneNumber : phoneNumber.replace(/^0/, "")}`;
}

const NAME_FIELDS = ["fname", "social_name", "lname", "lname_2"];
const PHONE_FIELDS = ["phone", "hometel", "otherphone"];

/** Normalizes the value of a form field, depending on the field's name. `prefix` is the country code of the clinic. */
export function normalizeFieldValue(name: string, typed: string, prefix: string | undefined): string {
  if (PHONE_FIELDS.includes(name)) return normalizePhone(typed, prefix);
  if (NAME_FIELDS.includes(name)) return normalizeName(typed);
  return name === "idnumber" ? normalizeCode(typed) : typed.trim();
}

const DATE_PATTERN = /^\d{1,2}([ -])\d{1,2}\1(\d{4}|\d{2})$/;

/**
 * Returns the part of a phone number that is the same in all spellings: without "+", "00" and the clinic's country
 * code. Returns dates and short numbers unchanged.
 */
function getPhoneSearchText(typed: string, prefix: string | undefined): string {
  if (DATE_PATTERN.test(typed) || typed.replace(/\D/g, "").length < MIN_PHONE_DIGITS) return typed;
  const phoneNumber = normalizePhone(typed, prefix);
  return (prefix && phoneNumber.startsWith(prefix) ? phoneNumber.slice(prefix.length) : phoneNumber).replace(/^\+/, "");
}

/**
 * Returns the texts to search for in the clinic's list of patients, for example for "D'Amico 320 555 7788". The first
 * text is normalized. The others find records with another spelling: older ones, and those of the clinic's own system.
 */
export function getPatientSearchVariants(typed: string, prefix: string | undefined): [string, ...string[]] {
  const name = normalizeName(typed);
  const text = name.replace(/\+?\(?\d[\d ()-]+\d/g, (number) => getPhoneSearchText(number, prefix));
  const alternativeTexts = new Set([text.replaceAll("'", "\u2019"), name]);
  return [text, ...[...alternativeTexts].filter((other) => other !== text)];
}
