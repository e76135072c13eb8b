type Rgb = readonly [number, number, number];

/** Minimum contrast for normal text, so that people with low vision can read it. */
const MIN_TEXT_CONTRAST = 4.5;
/** Minimum contrast for shapes such as stars, switches and outlines. */
const MIN_SHAPE_CONTRAST = 3;

function parse(color: string): Rgb {
  const digits = color.replace("#", "");
  const sixDigits = digits.length < 6 ? digits.replace(/./g, "$&$&") : digits;
  return [0, 2, 4].map((index) => Number.parseInt(sixDigits.slice(index, index + 2), 16)) as unknown as Rgb;
}

function getLuminance(color: Rgb): number {
  const [red, green, blue] = color.map((channel) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as unknown as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const toHexColor = (color: Rgb): string =>
  `#${color.map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`;

const blendRgb = (foreground: Rgb, background: Rgb, share: number): Rgb =>
  foreground.map((channel, index) => channel * share + (background[index] ?? 0) * (1 - share)) as unknown as Rgb;

export function getContrast(firstColor: string, secondColor: string): number {
  const [lighter = 0, darker = 0] = [getLuminance(parse(firstColor)), getLuminance(parse(secondColor))].sort(
    (a, b) => b - a,
  );
  return (lighter + 0.05) / (darker + 0.05);
}

export const blendColors = (color: string, opacity: number, background = "#ffffff"): string =>
  toHexColor(blendRgb(parse(color), parse(background), opacity));

/**
 * Returns the colour itself if text in it is readable on the background, otherwise the nearest readable shade. Clinics
 * choose their accent colour for a logo, so it may be too pale for text.
 */
export function getReadableColor(color: string, background: string, minContrast = MIN_TEXT_CONTRAST): string {
  const extremeColor = getContrast("#000000", background) >= getContrast("#ffffff", background) ? "#000000" : "#ffffff";
  for (let share = 0; share < 1; share += 0.04) {
    const shade = share ? blendColors(extremeColor, share, color) : color;
    if (getContrast(shade, background) >= minContrast) return shade;
  }
  return extremeColor;
}

/** Like `getReadableColor`, for shapes, which need less contrast than text. */
export const getVisibleColor = (color: string, background: string): string =>
  getReadableColor(color, background, MIN_SHAPE_CONTRAST);

/** Returns the text colour for a coloured background: white if it is readable, otherwise a dark colour. */
export const getTextColor = (background: string, darkColor: string): string =>
  getContrast("#ffffff", background) >= MIN_TEXT_CONTRAST ? "#ffffff" : getReadableColor(darkColor, background);
