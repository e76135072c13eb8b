const ICONS_BY_BRAND: Record<string, string | undefined> = {
  visa: "visa",
  master: "mastercard",
  mastercard: "mastercard",
  amex: "amex",
  jcb: "jcb",
  "diners-club": "diners-club",
  discover: "discover",
};

/** Returns the CSS class of a card brand's icon, or of a general card icon for unknown brands. */
export function getCreditCardIconClass(brand: unknown): string {
  const icon = ICONS_BY_BRAND[String(brand)];
  return icon ? `qv-icon-cc-${icon}` : "qv-icon-credit-card-front";
}
