import DOMPurify from "dompurify";

/** Clinics write descriptions and consents with markup of their own; only what formats and links text is let through. */
export const safeMarkup = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ADD_ATTR: ["target"] }),
});
