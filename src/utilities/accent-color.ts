/**
 * Returns the clinic's colour as "#rrggbb" or "#rgb", or undefined if it is not valid. Most clinics write it without
 * "#".
 */
export function parseAccentColor(setting: unknown): string | undefined {
  const digits = /^\s*#?([0-9a-f]{6}|[0-9a-f]{3})\s*$/i.exec(String(setting ?? ""))?.[1];
  return digits && `#${digits}`;
}
