/** Returns undefined if the text is not a valid URL. Catches the error, because old browsers have no `URL.canParse`. */
export function parseUrl(text: unknown): URL | undefined {
  try {
    return new URL(String(text));
  } catch {
    return undefined;
  }
}
