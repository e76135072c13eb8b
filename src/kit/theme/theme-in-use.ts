import type { UiTheme } from "./theme.ts";

const inRem = (length: string) =>
  length.replace(/(\d+(?:\.\d+)?)px/g, (same, pixels: string) =>
    Number(pixels) < 4 ? same : `${Number(pixels) / 16}rem`,
  );

function grown<Value>(value: Value): Value {
  if (typeof value === "string") return inRem(value) as Value;
  if (!value || typeof value !== "object") return value;
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, grown(each)])) as Value;
}

/** A thumb, or a hand that trembles, needs this much. */
const TARGET = "44px";

/** The greys, the red and the corners of the pages around the components, as `styles/base.css` has them. */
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
const FIELD_LINE = "#7d8c92";
const borderRadius = { small: "0.375rem", medium: "0.625rem" };

/** Old eyes read these texts. */
const size = { small: "0.875rem", standard: "0.9375rem", medium: "1rem" };

/**
 * The theme as the components draw it, so that they and the classic pages look like one app: one accent, one set of
 * greys and corners. Lengths follow the text size that a person has set in the browser, and whatever can be pressed is
 * large enough and stands out.
 */
export function themeInUse(theme: UiTheme): UiTheme {
  const { layout, button, input, fonts } = theme;
  const { primary } = theme.colors;
  const { container, base } = input;
  const field = { borderColor: FIELD_LINE, borderRadius: borderRadius.small };
  const standard = {
    normal: { ...container.standard.normal, ...field, height: TARGET },
    small: { ...container.standard.small, ...field },
    big: { ...container.standard.big, ...field },
  };
  const look = { fontSize: size.medium, borderRadius: borderRadius.small };
  const larger = {
    ...theme,
    // What leads on and what has the focus carries the accent, too.
    colors: { ...theme.colors, ...colors, link: primary, tufts_blue: primary, blue_jeans: primary },
    fonts: { ...fonts, size: { ...fonts.size, ...size } },
    layout: {
      ...layout,
      // Large letters need the width of a phone for themselves.
      padding: { ...layout.padding, standard: "min(1rem, 5vw)", medium: "min(1.5rem, 7.5vw)" },
      dialogBasePadding: "min(1.5rem, 7.5vw)",
      baseHeights: { ...layout.baseHeights, normal: TARGET },
      borderRadius: { ...layout.borderRadius, ...borderRadius },
    },
    button: {
      ...button,
      base: { ...button.base, ...look, fontWeight: fonts.weight.semiBold },
      // The sheet greys it, so that its words stay readable.
      disabled: { ...button.disabled, opacity: 1 },
    },
    input: {
      ...input,
      container: { ...container, standard, error: { ...container.error, borderColor: colors.danger } },
      base: { ...base, standard: { ...base.standard, ...look } },
    },
  };
  const { mobileView } = layout;
  const inUse = grown(larger) as unknown as UiTheme;
  return { ...inUse, layout: { ...inUse.layout, mobileView } };
}
