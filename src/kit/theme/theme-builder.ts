import type { Kiv } from "../../core/kiv.ts";
import { parseAccentColor } from "../../utilities/accent-color.ts";
import { type UiTheme, uiTheme } from "./theme.ts";

/** The font of the pages and menus around the kit's components. */
const APP_FONT = `var(--font, ${uiTheme.fonts.fontFamily.roboto})`;

/** Returns the accent colour of the style sheet, for a clinic that has not chosen one. */
const getDefaultAccentColor = () =>
  parseAccentColor(getComputedStyle(document.documentElement).getPropertyValue("--accent"));

export type ThemeBuilder = () => UiTheme;

/** Returns a function that creates the theme with the clinic's accent colour. */
export const createThemeBuilder =
  (KIV: Kiv): ThemeBuilder =>
  () => {
    const accent = parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) ?? getDefaultAccentColor();
    return {
      ...uiTheme,
      fonts: { ...uiTheme.fonts, fontFamily: { ...uiTheme.fonts.fontFamily, roboto: APP_FONT } },
      colors: accent ? { ...uiTheme.colors, primary: accent, caribbean_green: accent } : uiTheme.colors,
      iframe: KIV.config.isInIFrame(),
      KIVLauncher: KIV.config.isOldLauncher(KIV) || KIV.config.isNewLauncher(),
    };
  };
