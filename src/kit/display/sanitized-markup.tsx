import type { HTMLAttributes } from "react";
import { sanitizeMarkup } from "../sanitize-markup.ts";

export interface SanitizedMarkupProps extends HTMLAttributes<HTMLDivElement> {
  markup: string;
}

/** Loaded on demand, because most pages do not need the sanitizer library. */
export const SanitizedMarkup = ({ markup, ...attributes }: SanitizedMarkupProps) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
  <div {...attributes} dangerouslySetInnerHTML={sanitizeMarkup(markup)} />
);
