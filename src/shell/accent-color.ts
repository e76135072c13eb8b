/*
 * Reads one configured colour, derives the other shades from it and writes them as inline
 * properties on the root element, from where the whole page inherits them. If the setting yields
 * no colour, it returns before writing anything.
 */
import type { Kiv } from "../core/kiv.ts";
import { blendColors, getReadableColor, getTextColor, getVisibleColor } from "../kit/theme/contrast.ts";
import { parseAccentColor } from "../utilities/accent-color.ts";

const PAGE_BACKGROUND_COLOR = "#f4f7f8";
const DARK_TEXT_COLOR = "#1f2d33";

/** Sets the clinic's accent colour and readable shades of it as CSS custom properties. */
export function applyAccentColor(KIV: Kiv): void {
  const accent = parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd"));
  if (!accent) return;
  const { style } = document.documentElement;
  style.setProperty("--accent", accent);
  const darkAccent = getReadableColor(blendColors("#000000", 0.18, accent), PAGE_BACKGROUND_COLOR);
  const shapeColor = getVisibleColor(accent, PAGE_BACKGROUND_COLOR);
  style.setProperty("--accent-dark", darkAccent);
  style.setProperty("--accent-mark", shapeColor);
  style.setProperty("--accent-soft", blendColors(accent, 0.09));
  style.setProperty("--accent-line", getVisibleColor(blendColors(shapeColor, 0.6), "#ffffff"));
  // The two appended digits are a hex alpha, 89 of 255 or about 35%, so the colour before them
  // must have the form #rrggbb.
  style.setProperty("--focus", `0 0 0 3px ${shapeColor}59`);
  style.setProperty("--accent-text", getTextColor(accent, DARK_TEXT_COLOR));
}
