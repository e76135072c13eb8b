import DOMPurify from "dompurify";

/** Clinics write descriptions and consents with markup of their own; only what formats and links text is let through. */
export const safeMarkup = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ADD_ATTR: ["target"] }),
});

const FORMATTING = ["b", "strong", "i", "em", "u", "small", "span", "br"];

/** For markup around names and other texts that anybody may have typed: no links, images or looks of its own. */
export const formattingMarkup = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ALLOWED_TAGS: FORMATTING, ALLOWED_ATTR: [] }),
});
