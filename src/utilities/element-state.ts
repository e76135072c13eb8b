/** Focuses a field and selects a part of its text; without `end` it only places the cursor. */
export function selectRange(field: HTMLInputElement | HTMLTextAreaElement, start: number, end = start): void {
  field.focus();
  field.setSelectionRange(start, end);
}

/** "#rrggbb" where the browser tells plain channels; transparent and named colours stay as it tells them. */
export function getBackgroundColour(element: Element): string {
  const colour = getComputedStyle(element).backgroundColor;
  const channels = /^rgb\((\d+),\s*(\d+),\s*(\d+)\)$/.exec(colour)?.slice(1);
  return channels ? `#${channels.map((channel) => Number(channel).toString(16).padStart(2, "0")).join("")}` : colour;
}
