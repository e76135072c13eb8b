import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { text } from "../kernel/fields.ts";

/** What happens to a card, by its last digits. Every other card is accepted. */
const outcomes = {
  "0002": "refused",
  "0003": "challenged",
  "0004": "slow",
  "0005": "answerLost",
  "0006": "unreadable",
  "0007": "late",
  "0008": "veryLate",
} as const;

export type Outcome = "accepted" | (typeof outcomes)[keyof typeof outcomes];

export const outcomeOf = (lastDigits: string): Outcome => outcomes[lastDigits as keyof typeof outcomes] ?? "accepted";

/** Code that the bank asks for when it challenges a card. */
export const bankCode = "123456";

/** What a provider knows behind a nonce, a token or a stored payment. */
export interface Card {
  type: "card" | "paypal";
  card_type: string;
  last_four: string;
  holder: string;
  expire_month: string;
  expire_year: string;
  account: string;
  outcome: Outcome;
  /** The bank has asked the holder. */
  verified: boolean;
}

const brands: [pattern: RegExp, brand: string][] = [
  [/^4/, "visa"],
  [/^(5[1-5]|2[2-7])/, "mastercard"],
  [/^3[47]/, "amex"],
  [/^(50|5[6-9]|6)/, "maestro"],
];

const brandOf = (number: string) => brands.find(([pattern]) => pattern.test(number))?.[1] ?? "unknown";

export const readCard = (number: string, holder = "", expiry = ""): Card | undefined => {
  const digits = number.replace(/\D/g, "");
  if (digits.length < 12 || digits.length > 19) return undefined;
  const [month = "", year = ""] = expiry.split("/").map((part) => part.trim());
  return {
    type: "card",
    card_type: brandOf(digits),
    last_four: digits.slice(-4),
    holder,
    expire_month: month,
    expire_year: year.length === 2 ? `20${year}` : year,
    account: "",
    outcome: outcomeOf(digits.slice(-4)),
    verified: false,
  };
};

const tokens = perClinic(() => new Map<string, Card>());

export const issueCardToken = (clinic: Clinic, card: Card): string => {
  const token = `once-${clinic.newSecret()}`;
  tokens(clinic).set(token, card);
  return token;
};

/** A token is good for one payment or for storing its card. */
export const takeCard = (clinic: Clinic, token: unknown): Card | undefined => {
  const card = tokens(clinic).get(text(token));
  tokens(clinic).delete(text(token));
  return card;
};
