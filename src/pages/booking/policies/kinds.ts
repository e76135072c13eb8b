/*
 * Defines how changes to insurance cards are checked and reported: look reads the patient's stored
 * cards and tells whether the change is among them, and words turns the outcome into a message.
 */
import type { Id } from "../../../core/envelope.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { hasStoredPhotos, type PolicySubscription } from "../../../records/policy.ts";
import { storedCards } from "./requests.ts";

/** What is done to a patient's insurance cards, for the ledger of changes. */

interface NewCard {
  userid: Id | null;
  insuranceid: Id;
  number: string;
}

interface KnownCard {
  userid: Id | null;
  id: Id;
}

/**
 * Only a made change and a refused duplicate get their own message; other outcomes return an empty
 * object.
 */
const words: ChangeKind<object>["words"] = (_KIV, _data, { state, answer }) => {
  if (state === "made") return { msg: t("Your request was processed successfully.") };
  const isDuplicate = answer?.exception === "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE";
  return isDuplicate ? { msg: t("KIV Duplicated User Policy") } : {};
};

export const newInsuranceCard: ChangeKind<NewCard, PolicySubscription> = {
  name: "newInsuranceCard",
  isNew: true,
  // Ids are compared as strings, so 5 and "5" are the same patient.
  isBeside: (before, now) => String(before.userid) === String(now.userid),
  async look(KIV, { userid, insuranceid, number }) {
    const cards = await storedCards(KIV, userid);
    // A new card has no id yet, so its number and insurer identify it.
    const now = cards?.find((one) => one.number === number && String(one.insuranceid) === String(insuranceid));
    // Without a list the result is not isMade: false, so an unknown outcome stays distinct from a
    // change that was not made.
    return cards && { isMade: now !== undefined, now };
  },
  words,
};

const ofKnownCard = (
  name: string,
  isMade: (now: PolicySubscription | undefined) => boolean,
): ChangeKind<KnownCard, PolicySubscription> => ({
  name,
  async look(KIV, { userid, id }) {
    const cards = await storedCards(KIV, userid);
    const now = cards?.find(({ policy_subscriptionid }) => String(policy_subscriptionid) === String(id));
    return cards && { isMade: isMade(now), now };
  },
  words,
});

/** Only a card that lacks its photos takes them. */
export const insuranceCardPhotos = ofKnownCard(
  "insuranceCardPhotos",
  (now) => now !== undefined && hasStoredPhotos(now),
);
/**
 * A removal counts as made once the id is missing from the list.
 */
export const removedInsuranceCard = ofKnownCard("removedInsuranceCard", (now) => now === undefined);
