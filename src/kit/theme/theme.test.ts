/*
 * Runs `createThemeBuilder` and `createCustomProperties` on sample accent colours and checks their
 * plain output. One test covers which settings become the accent; the other measures the contrast
 * of the custom properties derived from it.
 */
import { expect, test } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { getContrast } from "./contrast.ts";
import { createCustomProperties } from "./custom-properties.ts";
import { uiTheme } from "./theme.ts";
import { createThemeBuilder } from "./theme-builder.ts";

/**
 * The trailing call runs the builder at once, so each `buildTheme` call returns a finished theme.
 */
const buildTheme = (accent: unknown, isInFrame = false, isOldLauncher = false) =>
  createThemeBuilder(
    fakeKiv({
      config: {
        getInstanceConfig: () => accent,
        isInIFrame: () => isInFrame,
        isOldLauncher: () => isOldLauncher,
        isNewLauncher: () => false,
      },
    }),
  )();

test("uses the clinic's colour as the accent colour, and the default if the setting is not a colour", () => {
  // The bare "8a1538" and "fff" gain a "#", while "red;}" and the five digits of "12345" must not
  // get into the theme.
  const accents = ["8a1538", "#8a1538", "fff", "", undefined, "red;}", "12345"].map(
    (accent) => buildTheme(accent).colors.primary,
  );
  const defaultColor = uiTheme.colors.primary;
  expect(accents).toEqual(["#8a1538", "#8a1538", "#fff", defaultColor, defaultColor, defaultColor, defaultColor]);
  // One launcher is enough: the fake reports an old one and no new one.
  expect(buildTheme("", true, true)).toMatchObject({ iframe: true, KIVLauncher: true });
});

// White is the hardest case: `--ui-color-primary` stays "#ffffff", so the ink needs another colour
// to reach 4.5 against white.
test.each(["#00C3A5", "#ffe680", "#000000", "#ffffff", "#777777", "#ff0000"])(
  "text in and on the accent colour %s is readable",
  (primary) => {
    const properties = createCustomProperties({ ...uiTheme, colors: { ...uiTheme.colors, primary } });
    expect(properties["--ui-color-primary"]).toBe(primary);
    expect(getContrast(properties["--ui-ink-primary"] ?? "", "#ffffff")).toBeGreaterThanOrEqual(4.5);
    expect(
      getContrast(properties["--ui-ink-primary"] ?? "", properties["--ui-tint-primary"] ?? ""),
    ).toBeGreaterThanOrEqual(4.5);
    expect(getContrast(properties["--ui-on-primary"] ?? "", primary)).toBeGreaterThanOrEqual(4.5);
    expect(getContrast(properties["--ui-mark-primary"] ?? "", "#ffffff")).toBeGreaterThanOrEqual(3);
  },
);
