/**
 * Holds the default design values as plain constants, gathered at the end into `uiTheme`, from
 * which the types are derived. The order of the constants matters, because `layout`, `inputBox`,
 * `input` and `button` read earlier tables while the module loads. They copy those values, so a
 * theme that later spreads in other `colors` or `fonts` keeps the old ones in its inputs and
 * buttons unless it replaces these as well.
 */
const colors = {
  primary: "#00C3A5",
  secondary: "#2ab7ca",
  text: "#1B2734",
  text_light: "#627282",
  link: "#0E89FC",
  success: "#00B39B",
  success_light: "#E0F7F4",
  warning: "#997800",
  warning_light: "#FEFBDC",
  danger: "#E74C3C",
  danger_light: "#FDF2F1",
  // Intentionally undefined, because pages use this misspelled colour name for cards without a background.
  transpartent: undefined,
  alice_blue: "#EEF4FD",
  anti_flash_white: "#f3f0fa",
  auro_metal_saurus: "#627282",
  black: "#000000",
  blue_jeans: "#66AFE9",
  bright_gray: "#EDEFF2",
  caribbean_green: "#00C3A5",
  carmine_pink: "#E74C3C",
  chinese_blue: "#3E5789",
  cornsilk: "#FEFBDC",
  dark_gunmetal: "#1B2734",
  gainsboro: "#DCDFE3",
  ghost_white: "#f7f9fa",
  gold: "#997800",
  light_cyan: "#E0F7F4",
  light_grey: "#DDD",
  manatee: "#98A1AB",
  medium_champagne: "#FAE9A1",
  medium_purple: "#8870D5",
  persian_green: "#00B39B",
  seashell: "#FDF2F1",
  spanish_gray: "#97979726",
  super_silver: "#EEE",
  tufts_blue: "#3D83DF",
  white: "#FFFFFF",
};

/**
 * At a root size of 16px, `standard` is 14px and `medium`, at 0.938rem, is about 15px.
 */
const fonts = {
  fontFamily: { roboto: "Roboto, sans-serif", workSans: "Work Sans" },
  weight: { regular: 400, medium: 500, semiBold: 600, bold: 700 },
  size: {
    small: "0.813rem",
    standard: "0.875rem",
    medium: "0.938rem",
    large: "1.125rem",
    xl: "1.5rem",
    xxl: "1.625rem",
  },
};

const icons = {
  sizes: {
    micro: "0.625rem",
    small: "0.75rem",
    standard: "0.875rem",
    medium: "0.938rem",
    ml: "1rem",
    large: "1.125rem",
    xl: "1.5rem",
    xxl: "1.625rem",
    xxxl: "3.625rem",
  },
};

/**
 * `baseBoxShadow` takes in the eight-digit `spanish_gray`, whose last pair is the opacity: 26 in
 * hex is 38 of 255, about 15%. `mobileView` must stay a length that fits a `max-width` media
 * query, and a window of exactly 699px still counts as narrow.
 */
const layout = {
  baseHeights: { small: "32px", normal: "40px", big: "48px" },
  baseBoxShadow: `0px 4px 16px ${colors.spanish_gray}`,
  dialogBaseWidth: "520px",
  dialogBasePadding: "1.5rem",
  gap: { micro: "4px", small: "10px", standard: "16px", medium: "20px", large: "40px", xl: "50px" },
  borderRadius: { small: "0.25rem", medium: "0.375rem", large: "1.875rem" },
  borderWidth: { standard: "0.063rem", medium: "0.125rem" },
  padding: {
    micro: "0.25rem",
    xsmall: "0.5rem",
    small: "0.75rem",
    standard: "1rem",
    medium: "1.5rem",
    large: "2rem",
  },
  mobileView: "699px",
};

/**
 * Modal content ranks one above its overlay, and `loading` above both, so a new value has to
 * respect that order. Entries with the same number, such as `tooltip` and `dataSelect`, are not
 * ordered by it.
 */
const layerIndex = {
  navigation: 0,
  tooltip: 1,
  dataSelect: 1,
  bookButtonMobile: 1,
  dropdown: 2,
  drawer: 2,
  kiv: 3,
  modalOverlay: 99998,
  modalContent: 99999,
  loading: 100000,
};

/**
 * Common to the three container sizes, which add only a height. `as const` keeps words such as
 * "border-box" as literal types, which typed style objects require.
 */
const inputBox = {
  borderColor: colors.gainsboro,
  borderStyle: "solid",
  borderWidth: layout.borderWidth.standard,
  borderRadius: layout.borderRadius.small,
  boxSizing: "border-box",
  display: "flex",
  flexDirection: "row",
  justifyContent: "space-between",
  gap: layout.gap.micro,
} as const;

// Inline styles. Those for placeholders, focus and hover are in the CSS files.
const input = {
  container: {
    standard: {
      normal: { ...inputBox, height: layout.baseHeights.normal },
      small: { ...inputBox, height: layout.baseHeights.small },
      big: { ...inputBox, height: layout.baseHeights.big },
    },
    error: { borderColor: colors.danger, background: colors.danger_light },
    disabled: { cursor: "not-allowed", background: colors.ghost_white },
  },
  base: {
    standard: {
      background: colors.white,
      borderStyle: "none",
      boxShadow: "none",
      borderRadius: layout.borderRadius.small,
      fontSize: fonts.size.medium,
      overflow: "hidden",
      paddingTop: "0.75rem",
      paddingRight: "1.625rem",
      paddingBottom: "0.75rem",
      paddingLeft: "1rem",
      whiteSpace: "normal",
      width: "100%",
    },
    error: { background: colors.danger_light },
    disabled: { cursor: "not-allowed", background: colors.ghost_white, color: colors.manatee },
  },
} as const;

/**
 * `disabled` and `small` hold only what differs, so they have to be merged after `base`:
 * `disabled` then turns opacity 1 into 0.5. Its `pointerEvents` stops the mouse, but does not keep
 * the keyboard's focus away.
 */
const button = {
  base: {
    display: "flex",
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "center",
    cursor: "pointer",
    fontSize: fonts.size.medium,
    fontWeight: fonts.weight.regular,
    lineHeight: 1,
    borderRadius: layout.borderRadius.small,
    gap: layout.gap.micro,
    opacity: 1,
    pointerEvents: "auto",
    paddingBlock: layout.padding.small,
    paddingInline: layout.padding.xsmall,
  },
  disabled: { opacity: 0.5, pointerEvents: "none" },
  small: { paddingBlock: layout.padding.small, paddingInline: layout.padding.small },
} as const;

/**
 * Default value of the theme context and starting point of `createThemeBuilder`, which spreads it
 * into a new object and sets both flags for the running app. Copy it in the same way instead of
 * changing it, since all its users share this one object. Without `as const` here, the flags have
 * the type boolean, so a copy may set them to true.
 */
export const uiTheme = {
  colors,
  fonts,
  icons,
  layout,
  layerIndex,
  input,
  button,
  image: { sizes: { xxsmall: "12px", xsmall: "20px", small: "100px", medium: "200px" } },
  /** Whether the app runs inside an iframe of another page. */
  iframe: false,
  /** Whether the app runs inside a launcher, which positions dialogs itself. */
  KIVLauncher: false,
};

/**
 * Follows the value, so a key added to a table above joins its union at once, and removing one
 * makes typed uses of that name fail to compile.
 */
export type UiTheme = typeof uiTheme;
/**
 * Includes `transpartent`, so looking up a colour by this type can give undefined.
 */
export type UiColor = keyof UiTheme["colors"];
export type UiFontSize = keyof UiTheme["fonts"]["size"];
export type UiFontWeight = keyof UiTheme["fonts"]["weight"];
export type UiFontFamily = keyof UiTheme["fonts"]["fontFamily"];
export type UiIconSize = keyof UiTheme["icons"]["sizes"];
export type UiHeight = keyof UiTheme["layout"]["baseHeights"];
export type UiGap = keyof UiTheme["layout"]["gap"];
export type UiPadding = keyof UiTheme["layout"]["padding"];
export type UiImageSize = keyof UiTheme["image"]["sizes"];
