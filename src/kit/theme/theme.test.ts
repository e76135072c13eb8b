import { expect, test } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { contrast } from "./contrast.ts";
import { customProperties } from "./custom-properties.ts";
import { uiTheme } from "./theme.ts";
import { themeBuilder } from "./theme-builder.ts";

const build = (accent: unknown, frame = false, launcher = false) =>
  themeBuilder(
    fakeKiv({
      config: {
        getInstanceConfig: () => accent,
        isInIFrame: () => frame,
        isOldLauncher: () => launcher,
        isNewLauncher: () => false,
      },
    }),
  )();

test("the clinic's colour becomes the accent, and anything that is no colour is left out", () => {
  const accents = ["8a1538", "#8a1538", "fff", "", undefined, "red;}", "12345"].map((it) => build(it).colors.primary);
  const own = uiTheme.colors.primary;
  expect(accents).toEqual(["#8a1538", "#8a1538", "#fff", own, own, own, own]);
  expect(build("", true, true)).toMatchObject({ iframe: true, KIVLauncher: true });
});

test.each(["#00C3A5", "#ffe680", "#000000", "#ffffff", "#777777", "#ff0000"])(
  "texts in and on the accent %s can be read",
  (primary) => {
    const sheet = customProperties({ ...uiTheme, colors: { ...uiTheme.colors, primary } });
    expect(sheet["--ui-color-primary"]).toBe(primary);
    expect(contrast(sheet["--ui-ink-primary"] ?? "", "#ffffff")).toBeGreaterThanOrEqual(4.5);
    expect(contrast(sheet["--ui-ink-primary"] ?? "", sheet["--ui-tint-primary"] ?? "")).toBeGreaterThanOrEqual(4.5);
    expect(contrast(sheet["--ui-on-primary"] ?? "", primary)).toBeGreaterThanOrEqual(4.5);
    expect(contrast(sheet["--ui-mark-primary"] ?? "", "#ffffff")).toBeGreaterThanOrEqual(3);
  },
);
