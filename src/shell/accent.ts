/*
 * Turns the configured button colour into a set of inline custom properties on the root element,
 * and leaves that element untouched when the setting yields no colour.
 */
import type { Kiv } from "../core/kiv.ts";
import { readable, textOn, tint, visible } from "../kit/theme/contrast.ts";
import { accentColor } from "../utilities/accent-color.ts";

const PAGE_BACKGROUND = "#f4f7f8";
const DARK_TEXT = "#1f2d33";

/** Gives the classic pages the clinic's colour, with shades of it in which texts can be read. */
export function applyAccent(KIV: Kiv): void {
  const accent = accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd"));
  if (!accent) return;
  const { style } = document.documentElement;
  style.setProperty("--accent", accent);
  const dark = readable(tint("#000000", 0.18, accent), PAGE_BACKGROUND);
  // The line colour and the focus ring below are both built from this value, so it has to be
  // computed before they are set.
  const mark = visible(accent, PAGE_BACKGROUND);
  style.setProperty("--accent-dark", dark);
  style.setProperty("--accent-mark", mark);
  style.setProperty("--accent-soft", tint(accent, 0.09));
  style.setProperty("--accent-line", visible(tint(mark, 0.6), "#ffffff"));
  style.setProperty("--focus", `0 0 0 3px ${mark}59`);
  style.setProperty("--accent-text", textOn(accent, DARK_TEXT));
}
