import type { HTMLAttributes } from "react";
import { safeMarkup } from "../markup.ts";

export interface MarkupLineProps extends HTMLAttributes<HTMLDivElement> {
  markup: string;
}

/** The cleaning of markup is a library of its own, which most pages never need. */
export const MarkupLine = ({ markup, ...others }: MarkupLineProps) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by safeMarkup
  <div {...others} dangerouslySetInnerHTML={safeMarkup(markup)} />
);
