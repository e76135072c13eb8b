import { escape as escapeText } from "underscore";

const CHARACTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

/** Creates a random id for local names. It is not safe for secrets. */
export function makeRandomID(length = 4): string {
  const getRandomCharacter = () => CHARACTERS.charAt(Math.floor(Math.random() * CHARACTERS.length));
  return Array.from({ length: length || 4 }, getRandomCharacter).join("");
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

/** Removes spaces and converts to capitals, because users type identity numbers and codes in different ways. */
export const normalizeCode = (text: unknown): string =>
  String(text ?? "")
    .replace(/\s+/g, "")
    .toUpperCase();

/** Escapes a text for use in a regular expression. */
export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** Escapes text from outside before it is inserted into markup, such as an alert's message. */
export const escapeMarkup = (text: unknown): string => escapeText(String(text ?? ""));

/** Returns the plain text of a message that contains markup. */
export const getMarkupText = (msg: string): string =>
  new DOMParser().parseFromString(msg.replace(/<br/gi, " <br"), "text/html").body.textContent ?? "";
