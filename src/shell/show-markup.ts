import { textOfMarkup } from "../utilities/text.ts";

/**
 * Shows what the platform or a doctor has written, without anything in it that could run here. Its text stands there at
 * once: what cleans markup is rarely needed, and comes with the first that has some.
 */
export async function showMarkup(place: Element | null, markup: string): Promise<void> {
  if (!place) return;
  place.textContent = textOfMarkup(markup);
  if (!markup.includes("<")) return;
  const { safeMarkup } = await import("../kit/markup.ts");
  place.innerHTML = safeMarkup(markup).__html;
}
