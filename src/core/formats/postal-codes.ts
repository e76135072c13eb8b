interface PostalCodeFormat {
  country: string;
  example: string;
  pattern: RegExp;
}

const fiveDigits = (country: string): PostalCodeFormat => ({ country, example: "12345", pattern: /^\d{5}$/ });

/** By telephone prefix. */
const formats: Record<string, PostalCodeFormat | undefined> = {
  "+33": fiveDigits("FR"),
  "+34": fiveDigits("ES"),
  "+39": fiveDigits("IT"),
  "+49": fiveDigits("DE"),
  "+52": fiveDigits("MX"),
  "+51": fiveDigits("PE"),
  "+55": { country: "BR", example: "12345-678", pattern: /^\d{5}-?\d{3}$/ },
  "+56": { country: "CL", example: "1234567", pattern: /^\d{3}-?\d{4}$/ },
  "+57": { country: "CO", example: "123456", pattern: /^\d{6}$/ },
  "+351": { country: "PT", example: "1234-567", pattern: /^\d{4}-?\d{3}$/ },
};

/** An example for the hint beside a refused postal code, by the clinic's phone prefix. */
export const postalCodeExample = (prefix: string | undefined): string => formats[prefix ?? ""]?.example ?? "";

/** People write their country as they call it. */
const isCountry = (text: string, code: string): boolean =>
  ["en", "it", "es", "fr", "de", "pt"]
    .map((language) => new Intl.DisplayNames(language, { type: "region" }).of(code) ?? "")
    .concat(code)
    .some((name) => name.localeCompare(text, "en", { sensitivity: "base" }) === 0);

/** Whether an address names another country than the clinic's, as far as that is known here. */
export function isAbroad(prefix: string | undefined, country: unknown): boolean {
  const home = formats[prefix ?? ""]?.country;
  const where = String(country ?? "").trim();
  return home !== undefined && where !== "" && !isCountry(where, home);
}

/** The clinic's format binds addresses in its own country; any other, or one not known here, refuses nobody. */
export const isPostalCode = (prefix: string | undefined, code: string, country: unknown): boolean =>
  formats[prefix ?? ""]?.pattern.test(code.trim()) !== false || isAbroad(prefix, country);
