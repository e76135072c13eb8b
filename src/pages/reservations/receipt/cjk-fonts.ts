import { Font } from "@react-pdf/renderer";

const FONT_FOLDER = "/node_modules/@fontsource/noto-sans-sc";

const files = import.meta.glob<string>("/node_modules/@fontsource/noto-sans-sc/files/*-400-normal.woff", {
  query: "?url",
  import: "default",
  eager: true,
});
const lists = import.meta.glob<Record<string, string>>("/node_modules/@fontsource/noto-sans-sc/unicode.json", {
  import: "default",
  eager: true,
});

/** Returns whether a font file contains a character. `ranges` looks like "U+4e00-4e02,U+4e09". */
const isCharacterInRanges = (ranges: string, character: string): boolean =>
  ranges.split(",").some((range) => {
    const [first = 0, last = first] = range
      .slice(2)
      .split("-")
      .map((digits) => Number.parseInt(digits, 16));
    const code = character.codePointAt(0) ?? 0;
    return code >= first && code <= last;
  });

/**
 * Registers the font files that contain the characters, and returns the names of their font families. The font is split
 * into about a hundred files, so only the necessary ones are loaded.
 */
export function registerFontsForCharacters(characters: string[]): string[] {
  const parts = Object.entries(Object.values(lists)[0] ?? {})
    .filter(([, ranges]) => characters.some((character) => isCharacterInRanges(ranges, character)))
    .map(([name]) => name.replace(/\W/g, ""));
  return parts.flatMap((part) => {
    const src = files[`${FONT_FOLDER}/files/noto-sans-sc-${part}-400-normal.woff`];
    if (!src) return [];
    const family = `Noto Sans SC ${part}`;
    if (!Font.getRegisteredFontFamilies().includes(family)) {
      Font.register({ family, fonts: [{ src }, { src, fontStyle: "italic" }] });
    }
    return [family];
  });
}
