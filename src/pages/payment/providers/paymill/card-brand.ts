import creditCardType from "credit-card-type";

/** Brands whose names on the platform differ from those of the library. */
const PLATFORM_BRAND_NAMES: Record<string, string | undefined> = {
  "american-express": "amex",
  unionpay: "china-unionpay",
};

const MIN_DIGITS = 6;

/**
 * Returns the card's brand, and whether the number has a valid length for it. Returns undefined for an unknown brand,
 * or before six digits are entered.
 */
export function findCardBrand(number: string): { brand: string; isComplete: boolean } | undefined {
  const digits = number.replace(/\D/g, "");
  const [type] = digits.length < MIN_DIGITS ? [] : creditCardType(digits);
  return (
    type && { brand: PLATFORM_BRAND_NAMES[type.type] ?? type.type, isComplete: type.lengths.includes(digits.length) }
  );
}
