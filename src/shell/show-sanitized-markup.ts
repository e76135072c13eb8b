import { getTextFromHtml } from "../utilities/text.ts";

/**
 * Shows HTML that the platform or a doctor has written, without scripts. Shows its text at once, and the formatting
 * after the sanitizer has been loaded, which few pages need.
 */
export async function showSanitizedMarkup(element: Element | null, markup: string): Promise<void> {
  if (!element) return;
  element.textContent = getTextFromHtml(markup);
  if (!markup.includes("<")) return;
  const { sanitizeClinicHtml } = await import("../kit/sanitize-html.ts");
  element.innerHTML = sanitizeClinicHtml(markup).__html;
}
