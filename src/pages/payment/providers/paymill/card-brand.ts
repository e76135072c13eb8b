import creditCardType from "credit-card-type";

/** Names that differ from the ones of the platform. */
const names: Record<string, string | undefined> = { "american-express": "amex", unionpay: "china-unionpay" };

const SHORTEST_KNOWN = 6;

/** The brand of a card from its first digits, and whether a number of that brand can be so long. */
export function cardBrand(number: string): { brand: string; isComplete: boolean } | undefined {
  const digits = number.replace(/\D/g, "");
  const [type] = digits.length < SHORTEST_KNOWN ? [] : creditCardType(digits);
  return type && { brand: names[type.type] ?? type.type, isComplete: type.lengths.includes(digits.length) };
}
