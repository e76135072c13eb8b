import { contrast, readable, textOn, tint, visible } from "./contrast.ts";
import type { UiTheme } from "./theme.ts";

export type CustomProperties = Record<`--${string}`, string>;

/** The darkest ground that coloured text of the kit stands on: notices, tinted buttons, fields in error. */
const PALE_GROUND = "#DDDDDD";

function table(prefix: string, values: Record<string, string | number | undefined>): CustomProperties {
  const entries = Object.entries(values).filter(([, value]) => value !== undefined);
  return Object.fromEntries(entries.map(([name, value]) => [`--ui-${prefix}-${name}`, String(value)]));
}

/** Good news, a warning and an error look alike on every page, whichever way it is built. */
const stateColors: CustomProperties = {
  "--ui-ink-success": "var(--success, #1c6b3c)",
  "--ui-color-success_light": "var(--success-soft, #ebf6ef)",
  "--ui-ink-warning": "var(--warning, #7a4d00)",
  "--ui-color-warning_light": "var(--warning-soft, #fff6e3)",
  "--ui-ink-danger": "var(--danger, #b3261e)",
  "--ui-color-danger_light": "var(--danger-soft, #fcefee)",
};

/**
 * What the kit's style sheets read. Each colour comes three times: `--ui-color-x` as the theme has it, `--ui-ink-x` for
 * text in that colour, `--ui-on-x` for text on a ground of that colour.
 */
export function customProperties(theme: UiTheme): CustomProperties {
  const { colors, fonts, icons, layout } = theme;
  const solid = Object.entries(colors).filter(
    (entry): entry is [string, string] => entry[1]?.length !== 9 && !!entry[1],
  );
  // White and its neighbours are only ever written on dark grounds; an accent may be as pale, and stands on white.
  const forDarkGround = (color: string) => color !== colors.primary && contrast(color, "#ffffff") < 1.6;
  const ink = (color: string) => (forDarkGround(color) ? color : readable(color, PALE_GROUND));
  return {
    ...table("color", colors),
    ...table("ink", Object.fromEntries(solid.map(([name, color]) => [name, ink(color)]))),
    ...table("on", Object.fromEntries(solid.map(([name, color]) => [name, textOn(color, colors.text)]))),
    ...table("tint", {
      primary: tint(colors.primary, 0.14),
      link: tint(colors.link, 0.14),
      danger: tint(colors.danger, 0.14),
    }),
    ...table("font", fonts.fontFamily),
    ...table("weight", fonts.weight),
    ...table("text", fonts.size),
    ...table("icon", icons.sizes),
    ...table("height", layout.baseHeights),
    ...table("gap", layout.gap),
    ...table("radius", layout.borderRadius),
    ...table("border", layout.borderWidth),
    ...table("padding", layout.padding),
    ...table("dialog", { width: layout.dialogBaseWidth, padding: layout.dialogBasePadding }),
    ...table("layer", theme.layerIndex),
    ...table("image", theme.image.sizes),
    // A shape in the accent, or the edge of a surface that is filled with it.
    "--ui-mark-primary": visible(colors.primary, "#ffffff"),
    "--ui-mark-link": visible(colors.link, "#ffffff"),
    "--ui-shadow": layout.baseBoxShadow,
    ...stateColors,
  };
}
