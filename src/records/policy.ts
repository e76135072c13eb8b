import type { Digits, Flag, Id } from "../core/envelope.ts";
import { empty } from "../utilities/emptiness.ts";
import { orderArrayByProperty } from "../utilities/lists.ts";
import { wholeOrZero } from "../utilities/numbers.ts";

/** What an insurer wants to know of a patient's card. */
interface CardRules {
  /** Exact length of the card's number; 0 is any. */
  card_auth_digit_number?: Digits | null;
  /** Photos of the card: 0 none, 2 required, else optional. */
  card_auth_image_upload?: Digits | null;
}

/** An insurer that asks for the card. */
export interface CardAuthInsurer extends CardRules {
  insuranceid: Id;
  insurance_title: string;
}

/** A patient's insurance card. */
export interface PolicySubscription extends CardRules {
  policy_subscriptionid: Id;
  userid?: Id | null;
  insuranceid: Id;
  insurance_title: string;
  holder: string;
  number: string;
  expiration?: string;
  is_expired?: Flag;
  front_img_filename?: string;
  rear_img_filename?: string;
  /** Data URLs of photos that were taken here. */
  front_img_content?: string | null;
  rear_img_content?: string | null;
}

/** Nothing where any length will do. */
export const lengthRule = (digits: unknown): number | null => wholeOrZero(digits) || null;

export const hasWrongLength = ({ card_auth_digit_number, number }: PolicySubscription): boolean => {
  const length = wholeOrZero(card_auth_digit_number);
  return length > 0 && String(number ?? "").length !== length;
};

/** Whether a form of the card offers its photos, and insists on them. A stored card is opened only to add them. */
export const photoRule = (rule: unknown, isUpdating: boolean) => ({
  disabled: empty(rule),
  required: wholeOrZero(rule) === 2 || (!empty(rule) && isUpdating),
});

export const hasStoredPhotos = (policy: PolicySubscription): boolean =>
  !empty(policy.front_img_filename) && !empty(policy.rear_img_filename);
const hasTakenPhotos = (policy: PolicySubscription): boolean =>
  !empty(policy.front_img_content) && !empty(policy.rear_img_content);

export const takenPhotos = (policy: PolicySubscription): string[] =>
  hasTakenPhotos(policy) ? [String(policy.front_img_content), String(policy.rear_img_content)] : [];

/** Whether the card still takes photos. */
export const lacksPhotos = (policy: PolicySubscription): boolean =>
  !empty(policy.card_auth_image_upload) && !hasStoredPhotos(policy) && !hasTakenPhotos(policy);

/** Whether the insurer does not accept the card before it has its photos. */
export const needsPhotos = (policy: PolicySubscription): boolean =>
  wholeOrZero(policy.card_auth_image_upload) !== 1 && lacksPhotos(policy);

/** By insurer; cards of the same one stay in their order. */
export const sorted = (policies: readonly PolicySubscription[]): PolicySubscription[] =>
  [...policies].sort(orderArrayByProperty("insurance_title"));
