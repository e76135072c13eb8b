import DOMPurify from "dompurify";

const FORMATTING = ["a", "b", "br", "em", "i", "li", "ol", "p", "s", "span", "strong", "sub", "sup", "u", "ul"];

/** What people write with it is no markup: "BP usually <normal, allergic to penicillin" must not lose its end. */
const LONE_BRACKET = new RegExp(`<(?!/?(?:${FORMATTING.join("|")})(?:\\s[^<>]*)?/?>)`, "gi");

/**
 * The note of a booking as markup. A relative, or somebody at the front desk, may have typed it: it can format its text
 * and link to pages, mail addresses and telephones, and nothing else.
 */
export const noteMarkup = (note: string): string =>
  DOMPurify.sanitize(note.replace(LONE_BRACKET, "&lt;").replace(/\r\n?|\n/g, "<br>"), {
    ALLOWED_TAGS: FORMATTING,
    ALLOWED_ATTR: ["href"],
    ALLOWED_URI_REGEXP: /^(?:https?|mailto|tel):/i,
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
  });
