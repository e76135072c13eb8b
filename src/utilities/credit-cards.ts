const LOGOS: Record<string, string | undefined> = {
  visa: "visa",
  master: "mastercard",
  mastercard: "mastercard",
  amex: "amex",
  jcb: "jcb",
  "diners-club": "diners-club",
  discover: "discover",
};

/** The icon class of a card brand, or of a plain card when the brand is not known. */
export function getCreditCardIconClass(brand: unknown): string {
  const logo = LOGOS[String(brand)];
  return logo ? `qv-icon-cc-${logo}` : "qv-icon-credit-card-front";
}
