/** Records hold many countries as a code, which says nothing to most people. */
export function countryName(text: string): string {
  const code = text.trim();
  if (!/^[a-z]{2}$/i.test(code)) return text;
  return new Intl.DisplayNames([document.documentElement.lang || "en"], { type: "region" }).of(code) ?? text;
}
