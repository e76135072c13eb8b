import { escape as escapeText } from "underscore";

const CHARACTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

/** For local names only: these texts can be guessed. */
export function makeRandomID(length = 4): string {
  const draw = () => CHARACTERS.charAt(Math.floor(Math.random() * CHARACTERS.length));
  return Array.from({ length: length || 4 }, draw).join("");
}

export function upperCaseFirstLetterEveryWord(value: unknown): string {
  return String(value)
    .toLowerCase()
    .replace(/(^| )(\w)/g, (found) => found.toUpperCase());
}

export function addSlashes(text: string): string {
  if (typeof text !== "string") throw new TypeError("The parameter has to be string");
  return text === "undefined" ? "" : text;
}

/** Codes and identity numbers are printed in capitals, and in groups. */
export const plainCode = (text: unknown): string =>
  String(text ?? "")
    .replace(/\s+/g, "")
    .toUpperCase();

/** For text that a pattern is to find as it stands. */
export const escapePattern = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** For text from outside that is put into markup, such as an alert's message. */
export const escapeMarkup = (text: unknown): string => escapeText(String(text ?? ""));

/** What a person reads of a message, which the platform writes as markup. */
export const textOfMarkup = (msg: string): string =>
  new DOMParser().parseFromString(msg.replace(/<br/gi, " <br"), "text/html").body.textContent ?? "";
