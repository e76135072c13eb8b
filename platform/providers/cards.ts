import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { toText } from "../kernel/fields.ts";

/** Result of a payment by the last four digits of the card. All other cards are accepted. */
const cardOutcomes = {
  "0002": "refused",
  "0003": "challenged",
  "0004": "slow",
  "0005": "answerLost",
  "0006": "unreadable",
  "0007": "late",
  "0008": "veryLate",
} as const;

export type CardOutcome = "accepted" | (typeof cardOutcomes)[keyof typeof cardOutcomes];

export const getCardOutcome = (lastDigits: string): CardOutcome =>
  cardOutcomes[lastDigits as keyof typeof cardOutcomes] ?? "accepted";

export const BANK_CONFIRMATION_CODE = "123456";

/** A card or PayPal account. The payment provider keeps the number, and the app receives only a token. */
export interface Card {
  type: "card" | "paypal";
  card_type: string;
  last_four: string;
  holder: string;
  expire_month: string;
  expire_year: string;
  account: string;
  outcome: CardOutcome;
  /** True after the bank has accepted the card. For some cards, the holder has to enter a code first. */
  verified: boolean;
}

const cardBrandPatterns: [pattern: RegExp, brand: string][] = [
  [/^4/, "visa"],
  [/^(5[1-5]|2[2-7])/, "mastercard"],
  [/^3[47]/, "amex"],
  [/^(50|5[6-9]|6)/, "maestro"],
];

const getCardBrand = (number: string) => cardBrandPatterns.find(([pattern]) => pattern.test(number))?.[1] ?? "unknown";

export const parseCard = (number: string, holder = "", expiry = ""): Card | undefined => {
  const digits = number.replace(/\D/g, "");
  if (digits.length < 12 || digits.length > 19) return undefined;
  const [month = "", year = ""] = expiry.split("/").map((part) => part.trim());
  return {
    type: "card",
    card_type: getCardBrand(digits),
    last_four: digits.slice(-4),
    holder,
    expire_month: month,
    expire_year: year.length === 2 ? `20${year}` : year,
    account: "",
    outcome: getCardOutcome(digits.slice(-4)),
    verified: false,
  };
};

const tokens = defineClinicState(() => new Map<string, Card>());

export const issueCardToken = (clinic: Clinic, card: Card): string => {
  const token = `once-${clinic.newSecret()}`;
  tokens(clinic).set(token, card);
  return token;
};

/** Returns the card of a token and deletes the token, because it is valid for one use only. */
export const redeemCardToken = (clinic: Clinic, token: unknown): Card | undefined => {
  const card = tokens(clinic).get(toText(token));
  tokens(clinic).delete(toText(token));
  return card;
};
