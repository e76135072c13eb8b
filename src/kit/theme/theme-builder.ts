import type { Kiv } from "../../core/kiv.ts";
import { accentColor } from "../../utilities/accent-color.ts";
import { type UiTheme, uiTheme } from "./theme.ts";

/** The typeface of the pages and menus around the components. */
const APP_FONT = `var(--font, ${uiTheme.fonts.fontFamily.roboto})`;

/** The accent of the pages and menus, for a clinic that has chosen none. */
const pageAccent = () => accentColor(getComputedStyle(document.documentElement).getPropertyValue("--accent"));

export type ThemeBuilder = () => UiTheme;

/** Builds the theme for the clinic and the place that the app runs in, each time a page mounts its components. */
export const themeBuilder =
  (KIV: Kiv): ThemeBuilder =>
  () => {
    const accent = accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) ?? pageAccent();
    return {
      ...uiTheme,
      fonts: { ...uiTheme.fonts, fontFamily: { ...uiTheme.fonts.fontFamily, roboto: APP_FONT } },
      colors: accent ? { ...uiTheme.colors, primary: accent, caribbean_green: accent } : uiTheme.colors,
      iframe: KIV.config.isInIFrame(),
      KIVLauncher: KIV.config.isOldLauncher(KIV) || KIV.config.isNewLauncher(),
    };
  };
