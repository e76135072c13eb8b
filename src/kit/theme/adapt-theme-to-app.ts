import type { UiTheme } from "./theme.ts";

const convertPxToRem = (length: string) =>
  length.replace(/(\d+(?:\.\d+)?)px/g, (original, pixels: string) =>
    Number(pixels) < 4 ? original : `${Number(pixels) / 16}rem`,
  );

function convertLengthsToRem<Value>(value: Value): Value {
  if (typeof value === "string") return convertPxToRem(value) as Value;
  if (!value || typeof value !== "object") return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, property]) => [name, convertLengthsToRem(property)]),
  ) as Value;
}

/** Minimum size of buttons and fields, so that they are easy to tap. */
const MIN_TOUCH_TARGET_SIZE = "44px";

/** Colours and border radiuses that match the other pages. Most are copied from `styles/base.css`. */
const colors = {
  text: "#1f2d33",
  text_light: "#56666d",
  auro_metal_saurus: "#56666d",
  dark_gunmetal: "#1f2d33",
  gainsboro: "#d9e1e4",
  bright_gray: "#e4eaec",
  light_grey: "#f4f7f8",
  ghost_white: "#f4f7f8",
  danger: "#b3261e",
  carmine_pink: "#b3261e",
  success: "#1c6b3c",
  warning: "#7a4d00",
};
const FIELD_BORDER_COLOR = "#7d8c92";
const borderRadius = { small: "0.375rem", medium: "0.625rem" };

/** Font sizes. They are larger than in the theme, because many patients are old. */
const size = { small: "0.875rem", standard: "0.9375rem", medium: "1rem" };

/**
 * Adapts the theme so that the kit's components look like the rest of the app: the same accent colour, greys and
 * corners. Converts lengths to rem, so that they follow the browser's text size, and makes buttons and fields of normal
 * size large enough to tap.
 */
export function adaptThemeToApp(theme: UiTheme): UiTheme {
  const { layout, button, input, fonts } = theme;
  const { primary } = theme.colors;
  const { container, base } = input;
  const field = { borderColor: FIELD_BORDER_COLOR, borderRadius: borderRadius.small };
  const standard = {
    normal: { ...container.standard.normal, ...field, height: MIN_TOUCH_TARGET_SIZE },
    small: { ...container.standard.small, ...field },
    big: { ...container.standard.big, ...field },
  };
  const textStyle = { fontSize: size.medium, borderRadius: borderRadius.small };
  const adaptedTheme = {
    ...theme,
    // Links and focused elements use the accent colour, too.
    colors: { ...theme.colors, ...colors, link: primary, tufts_blue: primary, blue_jeans: primary },
    fonts: { ...fonts, size: { ...fonts.size, ...size } },
    layout: {
      ...layout,
      // Smaller padding on narrow screens, so that large text has enough room.
      padding: { ...layout.padding, standard: "min(1rem, 5vw)", medium: "min(1.5rem, 7.5vw)" },
      dialogBasePadding: "min(1.5rem, 7.5vw)",
      baseHeights: { ...layout.baseHeights, normal: MIN_TOUCH_TARGET_SIZE },
      borderRadius: { ...layout.borderRadius, ...borderRadius },
    },
    button: {
      ...button,
      base: { ...button.base, ...textStyle, fontWeight: fonts.weight.semiBold },
      // Keeps disabled buttons opaque, so that their text stays readable. The style sheet makes them grey instead.
      disabled: { ...button.disabled, opacity: 1 },
    },
    input: {
      ...input,
      container: { ...container, standard, error: { ...container.error, borderColor: colors.danger } },
      base: { ...base, standard: { ...base.standard, ...textStyle } },
    },
  };
  const { mobileView } = layout;
  const themeInRem = convertLengthsToRem(adaptedTheme) as unknown as UiTheme;
  return { ...themeInRem, layout: { ...themeInRem.layout, mobileView } };
}
