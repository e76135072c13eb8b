import { blendColors, getContrast, getReadableColor, getTextColor, getVisibleColor } from "./contrast.ts";
import type { UiTheme } from "./theme.ts";

export type CustomProperties = Record<`--${string}`, string>;

/** The darkest of the pale backgrounds on which the kit shows coloured text, such as notices and fields with errors. */
const DARKEST_PALE_BACKGROUND = "#DDDDDD";

function createPrefixedProperties(
  prefix: string,
  values: Record<string, string | number | undefined>,
): CustomProperties {
  const entries = Object.entries(values).filter(([, value]) => value !== undefined);
  return Object.fromEntries(entries.map(([name, value]) => [`--ui-${prefix}-${name}`, String(value)]));
}

/** Colours for success, warning and error, from the CSS variables that all pages use. */
const STATUS_COLOR_PROPERTIES: CustomProperties = {
  "--ui-ink-success": "var(--success, #1c6b3c)",
  "--ui-color-success_light": "var(--success-soft, #ebf6ef)",
  "--ui-ink-warning": "var(--warning, #7a4d00)",
  "--ui-color-warning_light": "var(--warning-soft, #fff6e3)",
  "--ui-ink-danger": "var(--danger, #b3261e)",
  "--ui-color-danger_light": "var(--danger-soft, #fcefee)",
};

/**
 * Creates the kit's CSS custom properties. Each opaque colour has three: `--ui-color-x` is the theme's colour,
 * `--ui-ink-x` is a readable shade of this colour for text, and `--ui-on-x` is the colour of text on a background in
 * this colour.
 */
export function createCustomProperties(theme: UiTheme): CustomProperties {
  const { colors, fonts, icons, layout } = theme;
  const opaqueColors = Object.entries(colors).filter(
    (entry): entry is [string, string] => entry[1]?.length !== 9 && !!entry[1],
  );
  // Nearly white text is used only on dark backgrounds, so it stays unchanged. A pale accent colour is made darker,
  // because it is used on white.
  const isForDarkBackground = (color: string) => color !== colors.primary && getContrast(color, "#ffffff") < 1.6;
  const getInkColor = (color: string) =>
    isForDarkBackground(color) ? color : getReadableColor(color, DARKEST_PALE_BACKGROUND);
  return {
    ...createPrefixedProperties("color", colors),
    ...createPrefixedProperties(
      "ink",
      Object.fromEntries(opaqueColors.map(([name, color]) => [name, getInkColor(color)])),
    ),
    ...createPrefixedProperties(
      "on",
      Object.fromEntries(opaqueColors.map(([name, color]) => [name, getTextColor(color, colors.text)])),
    ),
    ...createPrefixedProperties("tint", {
      primary: blendColors(colors.primary, 0.14),
      link: blendColors(colors.link, 0.14),
      danger: blendColors(colors.danger, 0.14),
    }),
    ...createPrefixedProperties("font", fonts.fontFamily),
    ...createPrefixedProperties("weight", fonts.weight),
    ...createPrefixedProperties("text", fonts.size),
    ...createPrefixedProperties("icon", icons.sizes),
    ...createPrefixedProperties("height", layout.baseHeights),
    ...createPrefixedProperties("gap", layout.gap),
    ...createPrefixedProperties("radius", layout.borderRadius),
    ...createPrefixedProperties("border", layout.borderWidth),
    ...createPrefixedProperties("padding", layout.padding),
    ...createPrefixedProperties("dialog", { width: layout.dialogBaseWidth, padding: layout.dialogBasePadding }),
    ...createPrefixedProperties("layer", theme.layerIndex),
    ...createPrefixedProperties("image", theme.image.sizes),
    // For shapes in the accent colour, and for borders of areas that are filled with it.
    "--ui-mark-primary": getVisibleColor(colors.primary, "#ffffff"),
    "--ui-mark-link": getVisibleColor(colors.link, "#ffffff"),
    "--ui-shadow": layout.baseBoxShadow,
    ...STATUS_COLOR_PROPERTIES,
  };
}
