import DOMPurify from "dompurify";

const NOTE_TAGS = ["a", "b", "br", "em", "i", "li", "ol", "p", "s", "span", "strong", "sub", "sup", "u", "ul"];

/**
 * Matches each "<" that begins no allowed tag, so that it can be escaped. Otherwise the note "BP usually <normal,
 * allergic to penicillin" would lose its end.
 */
const NON_TAG_BRACKET_PATTERN = new RegExp(`<(?!/?(?:${NOTE_TAGS.join("|")})(?:\\s[^<>]*)?/?>)`, "gi");

/**
 * Converts a booking's note to safe HTML. Family members and staff can type notes, so only formatting and links to
 * pages, email addresses and phone numbers are allowed.
 */
export const createNoteHtml = (note: string): string =>
  DOMPurify.sanitize(note.replace(NON_TAG_BRACKET_PATTERN, "&lt;").replace(/\r\n?|\n/g, "<br>"), {
    ALLOWED_TAGS: NOTE_TAGS,
    ALLOWED_ATTR: ["href"],
    ALLOWED_URI_REGEXP: /^(?:https?|mailto|tel):/i,
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
  });
