type Rgb = readonly [number, number, number];

/** The contrast that normal text needs to be readable for people with weak sight. */
const TEXT_CONTRAST = 4.5;
/** What stars, switches and outlines need to be seen at all. */
const SHAPE_CONTRAST = 3;

function parse(color: string): Rgb {
  const digits = color.replace("#", "");
  const long = digits.length < 6 ? digits.replace(/./g, "$&$&") : digits;
  return [0, 2, 4].map((at) => Number.parseInt(long.slice(at, at + 2), 16)) as unknown as Rgb;
}

function luminance(color: Rgb): number {
  const [red, green, blue] = color.map((part) => {
    const share = part / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as unknown as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const hex = (color: Rgb): string => `#${color.map((part) => Math.round(part).toString(16).padStart(2, "0")).join("")}`;

const blend = (over: Rgb, under: Rgb, share: number): Rgb =>
  over.map((part, at) => part * share + (under[at] ?? 0) * (1 - share)) as unknown as Rgb;

export function contrast(one: string, other: string): number {
  const [light = 0, dark = 0] = [luminance(parse(one)), luminance(parse(other))].sort((a, b) => b - a);
  return (light + 0.05) / (dark + 0.05);
}

/** A colour laid thinly over another. */
export const tint = (color: string, share: number, under = "#ffffff"): string =>
  hex(blend(parse(color), parse(under), share));

/**
 * The colour itself where a text in it can be read on the background, otherwise its nearest readable shade. A clinic
 * chooses its accent for its logo, not for small print.
 */
export function readable(color: string, background: string, least = TEXT_CONTRAST): string {
  const end = contrast("#000000", background) >= contrast("#ffffff", background) ? "#000000" : "#ffffff";
  for (let share = 0; share < 1; share += 0.04) {
    const shade = share ? tint(end, share, color) : color;
    if (contrast(shade, background) >= least) return shade;
  }
  return end;
}

/** The same for shapes, which keep more of the colour. */
export const visible = (color: string, background: string): string => readable(color, background, SHAPE_CONTRAST);

/** Text colour for a filled background: white where it can be read, otherwise a dark one. */
export const textOn = (background: string, dark: string): string =>
  contrast("#ffffff", background) >= TEXT_CONTRAST ? "#ffffff" : readable(dark, background);
