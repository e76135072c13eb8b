/** Parses a URL. Returns undefined if the text is not one. Old browsers have no `URL.canParse`. */
export function parseUrl(text: unknown): URL | undefined {
  try {
    return new URL(String(text));
  } catch {
    return undefined;
  }
}
