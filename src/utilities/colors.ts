export function hexToRgb(text: string): { r: number; g: number; b: number } | null {
  const full = text.replace(/^#?([a-f\d])([a-f\d])([a-f\d])$/i, "$1$1$2$2$3$3");
  const digits = /^#?([a-f\d]{6})$/i.exec(full)?.[1];
  if (!digits) return null;
  const value = Number.parseInt(digits, 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}

/** Converts "#rrggbb" into "rgb(…)", or into "rgba(…)" if `alpha` is given and not 0. */
export function hexToRGB(text: string, alpha?: number | string): string {
  const values = [1, 3, 5].map((start) => Number.parseInt(text.slice(start, start + 2), 16));
  return alpha ? `rgba(${[...values, alpha].join(", ")})` : `rgb(${values.join(", ")})`;
}
