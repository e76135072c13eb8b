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

/**
 * The theme as the components draw it: lengths follow the text size that a person has set in the browser, and whatever
 * can be pressed is large enough and stands out.
 */
export function themeInUse(theme: UiTheme): UiTheme {
  const { layout, button, input, fonts } = theme;
  const baseHeights = { ...layout.baseHeights, normal: TARGET };
  const { container } = input;
  const standard = { ...container.standard, normal: { ...container.standard.normal, height: TARGET } };
  const larger = {
    ...theme,
    layout: { ...layout, baseHeights },
    button: { ...button, base: { ...button.base, fontWeight: fonts.weight.semiBold } },
    input: { ...input, container: { ...container, standard } },
  };
  const { mobileView } = layout;
  const inUse = grown(larger) as UiTheme;
  return { ...inUse, layout: { ...inUse.layout, mobileView } };
}
