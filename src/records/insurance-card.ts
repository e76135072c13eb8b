import type { Flag, Id, NumericValue } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { orderArrayByProperty } from "../utilities/lists.ts";
import { toIntegerOrZero } from "../utilities/numbers.ts";

/** Which data of a patient's card an insurer requires. */
interface InsuranceCardRules {
  /** Exact length of the card number. 0: any length. */
  card_auth_digit_number?: NumericValue | null;
  /** Photos of the card. 0: none, 1: optional, 2: required. */
  card_auth_image_upload?: NumericValue | null;
}

/** An insurer that requires the card. */
export interface CardAuthInsurer extends InsuranceCardRules {
  insuranceid: Id;
  insurance_title: string;
}

/** A patient's insurance card. */
export interface PolicySubscription extends InsuranceCardRules {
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
  /** Data URLs of photos that were taken in this form. */
  front_img_content?: string | null;
  rear_img_content?: string | null;
}

/** Returns null if the card number can have any length. */
export const getRequiredCardNumberLength = (digits: unknown): number | null => toIntegerOrZero(digits) || null;

export const hasWrongCardNumberLength = ({ card_auth_digit_number, number }: PolicySubscription): boolean => {
  const length = toIntegerOrZero(card_auth_digit_number);
  return length > 0 && String(number ?? "").length !== length;
};

/**
 * Returns whether the photo field is disabled or required. A stored card can only be updated with photos, so they are
 * then required, unless the insurer accepts none.
 */
export const getPhotoFieldState = (rule: unknown, isUpdating: boolean) => ({
  disabled: empty(rule),
  required: toIntegerOrZero(rule) === 2 || (!empty(rule) && isUpdating),
});

export const hasStoredPhotos = (card: PolicySubscription): boolean =>
  !empty(card.front_img_filename) && !empty(card.rear_img_filename);
const hasTakenPhotos = (card: PolicySubscription): boolean =>
  !empty(card.front_img_content) && !empty(card.rear_img_content);

export const getTakenPhotos = (card: PolicySubscription): string[] =>
  hasTakenPhotos(card) ? [String(card.front_img_content), String(card.rear_img_content)] : [];

/** Whether photos can still be added to the card. */
export const canAddPhotos = (card: PolicySubscription): boolean =>
  !empty(card.card_auth_image_upload) && !hasStoredPhotos(card) && !hasTakenPhotos(card);

/** Whether the insurer accepts the card only with photos, and they are missing. */
export const mustAddPhotos = (card: PolicySubscription): boolean =>
  toIntegerOrZero(card.card_auth_image_upload) !== 1 && canAddPhotos(card);

/** Sorts cards by insurer. Cards of the same insurer keep their order. */
export const sortCardsByInsurer = (cards: readonly PolicySubscription[]): PolicySubscription[] =>
  [...cards].sort(orderArrayByProperty("insurance_title"));
