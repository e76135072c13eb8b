interface PostalCodeFormat {
  example: string;
  pattern: RegExp;
}

const fiveDigits: PostalCodeFormat = { example: "12345", pattern: /^\d{5}$/ };

const formats: Record<string, PostalCodeFormat | undefined> = {
  "+33": fiveDigits,
  "+34": fiveDigits,
  "+39": fiveDigits,
  "+49": fiveDigits,
  "+52": fiveDigits,
  "+51": fiveDigits,
  "+55": { example: "12345-678", pattern: /^\d{5}-?\d{3}$/ },
  "+56": { example: "1234567", pattern: /^\d{3}-?\d{4}$/ },
  "+57": { example: "123456", pattern: /^\d{6}$/ },
  "+351": { example: "1234-567", pattern: /^\d{4}-?\d{3}$/ },
};

/** An example for the hint beside a refused postal code, by the clinic's phone prefix. */
export const postalCodeExample = (prefix: string | undefined): string => formats[prefix ?? ""]?.example ?? "";

/** A country whose format is not known here refuses nobody. */
export const isPostalCode = (prefix: string | undefined, code: string): boolean =>
  formats[prefix ?? ""]?.pattern.test(code.trim()) ?? true;
