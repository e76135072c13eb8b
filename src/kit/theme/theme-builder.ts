import type { Kiv } from "../../core/kiv.ts";
import { parseAccentColor } from "../../utilities/accent-color.ts";
import { type UiTheme, uiTheme } from "./theme.ts";

/** The font of the pages and menus around the kit's components. */
const APP_FONT = `var(--font, ${uiTheme.fonts.fontFamily.roboto})`;

/** Returns the default accent colour of the pages, for a clinic that has not chosen one. */
const getPageAccent = () => parseAccentColor(getComputedStyle(document.documentElement).getPropertyValue("--accent"));

export type ThemeBuilder = () => UiTheme;

/** Creates the theme from the clinic's accent colour, each time a page renders its components. */
export const createThemeBuilder =
  (KIV: Kiv): ThemeBuilder =>
  () => {
    const accent = parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) ?? getPageAccent();
    return {
      ...uiTheme,
      fonts: { ...uiTheme.fonts, fontFamily: { ...uiTheme.fonts.fontFamily, roboto: APP_FONT } },
      colors: accent ? { ...uiTheme.colors, primary: accent, caribbean_green: accent } : uiTheme.colors,
      iframe: KIV.config.isInIFrame(),
      KIVLauncher: KIV.config.isOldLauncher(KIV) || KIV.config.isNewLauncher(),
    };
  };
