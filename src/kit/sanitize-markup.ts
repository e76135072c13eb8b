import DOMPurify from "dompurify";

/** Removes scripts from HTML that clinics write, such as descriptions. Keeps formatting and links. */
export const sanitizeMarkup = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ADD_ATTR: ["target"] }),
});

const FORMATTING_TAGS = ["b", "strong", "i", "em", "u", "small", "span", "br"];

/** Keeps only formatting tags such as <b>, for HTML with names or other texts typed by users. */
export const sanitizeToFormatting = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ALLOWED_TAGS: FORMATTING_TAGS, ALLOWED_ATTR: [] }),
});
