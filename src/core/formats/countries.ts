/**
 * Returns the country's name for a two-letter code, because many records only contain the code. Other texts are
 * returned unchanged.
 */
export function getCountryName(text: string): string {
  const code = text.trim();
  if (!/^[a-z]{2}$/i.test(code)) return text;
  return new Intl.DisplayNames([document.documentElement.lang || "en"], { type: "region" }).of(code) ?? text;
}
