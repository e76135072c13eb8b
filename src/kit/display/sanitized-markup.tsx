import type { HTMLAttributes } from "react";
import { sanitizeClinicHtml, sanitizeHtml } from "../sanitize-html.ts";

export interface SanitizedMarkupProps extends HTMLAttributes<HTMLDivElement> {
  markup: string;
  /** True if only the clinic writes the HTML. It may then contain maps and films. */
  isClinicText?: boolean;
}

/** Loaded on demand, because most pages do not need the sanitizer library. */
export const SanitizedMarkup = ({ markup, isClinicText, ...attributes }: SanitizedMarkupProps) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
  <div {...attributes} dangerouslySetInnerHTML={(isClinicText ? sanitizeClinicHtml : sanitizeHtml)(markup)} />
);
