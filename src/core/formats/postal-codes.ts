interface PostalCodeFormat {
  country: string;
  example: string;
  pattern: RegExp;
}

const createFiveDigitFormat = (country: string): PostalCodeFormat => ({
  country,
  example: "12345",
  pattern: /^\d{5}$/,
});

const FORMATS_BY_PREFIX: Record<string, PostalCodeFormat | undefined> = {
  "+33": createFiveDigitFormat("FR"),
  "+34": createFiveDigitFormat("ES"),
  "+39": createFiveDigitFormat("IT"),
  "+49": createFiveDigitFormat("DE"),
  "+52": createFiveDigitFormat("MX"),
  "+51": createFiveDigitFormat("PE"),
  "+55": { country: "BR", example: "12345-678", pattern: /^\d{5}-?\d{3}$/ },
  "+56": { country: "CL", example: "1234567", pattern: /^\d{3}-?\d{4}$/ },
  "+57": { country: "CO", example: "123456", pattern: /^\d{6}$/ },
  "+351": { country: "PT", example: "1234-567", pattern: /^\d{4}-?\d{3}$/ },
};

export const getPostalCodeExample = (prefix: string | undefined): string =>
  FORMATS_BY_PREFIX[prefix ?? ""]?.example ?? "";

/** Compares the text with the country's name in several languages, because users write it in their own. */
const isNameOfCountry = (text: string, code: string): boolean =>
  ["en", "it", "es", "fr", "de", "pt"]
    .map((language) => new Intl.DisplayNames(language, { type: "region" }).of(code) ?? "")
    .concat(code)
    .some((name) => name.localeCompare(text, "en", { sensitivity: "base" }) === 0);

/**
 * Whether the address is in another country than the clinic. False if the address contains no country, or if the
 * clinic's country is not in this file.
 */
export function isOutsideClinicCountry(prefix: string | undefined, country: unknown): boolean {
  const clinicCountry = FORMATS_BY_PREFIX[prefix ?? ""]?.country;
  const addressCountry = String(country ?? "").trim();
  return clinicCountry !== undefined && addressCountry !== "" && !isNameOfCountry(addressCountry, clinicCountry);
}

/**
 * Checks the postal code of an address in the clinic's country. Returns true for addresses in other countries, and for
 * clinics whose country is not in this file.
 */
export const isValidPostalCode = (prefix: string | undefined, code: string, country: unknown): boolean =>
  FORMATS_BY_PREFIX[prefix ?? ""]?.pattern.test(code.trim()) !== false || isOutsideClinicCountry(prefix, country);
