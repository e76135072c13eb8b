/** An address taken apart; undefined where the text is none. `URL.canParse` is missing in the oldest browsers. */
export function parseAddress(address: unknown): URL | undefined {
  try {
    return new URL(String(address));
  } catch {
    return undefined;
  }
}
