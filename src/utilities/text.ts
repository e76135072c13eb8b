import { escape as underscoreEscape } from "underscore";

const RANDOM_ID_CHARACTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

/** Creates a random id. Do not use it for secrets, because it can be guessed. */
export function makeRandomID(length = 4): string {
  const getRandomCharacter = () => RANDOM_ID_CHARACTERS.charAt(Math.floor(Math.random() * RANDOM_ID_CHARACTERS.length));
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

export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/**
 * Escapes a text so that it can be inserted into markup, such as an alert's message. Otherwise text from links or the
 * platform could run scripts.
 */
export const escapeHtml = (text: unknown): string => underscoreEscape(String(text ?? ""));

/** Returns the plain text of a message that contains markup. */
export const getTextFromHtml = (msg: string): string =>
  new DOMParser().parseFromString(msg.replace(/<br/gi, " <br"), "text/html").body.textContent ?? "";
