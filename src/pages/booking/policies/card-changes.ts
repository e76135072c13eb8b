/*
 * Decides whether a card was added, given photos or removed by fetching the patient's stored cards
 * and looking for the card among them. A new card has no id yet, so it is found by number and
 * insurer, while the other two changes look it up by id. Each check passes on a missing list as it
 * is instead of reporting a result, and all of them share one alert function.
 */
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { hasStoredPhotos, type PolicySubscription } from "../../../records/insurance-card.ts";
import { t } from "../../../translations/translator.ts";
import { fetchStoredCards } from "./requests.ts";

/** Kinds of changes to a patient's insurance cards, for the change tracker. */

interface NewCardChangeData {
  userid: Id | null;
  insuranceid: Id;
  number: string;
}

interface StoredCardIds {
  userid: Id | null;
  id: Id;
}

const getCardChangeAlert: ChangeKind<object>["getAlert"] = (_KIV, _data, { state, response }) => {
  if (state === "made") return { msg: t("Your request was processed successfully.") };
  // Only this exception gets its own message. Other states and exceptions return an empty alert,
  // so the caller has to supply any text for them.
  const isDuplicate = response?.exception === "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE";
  return isDuplicate ? { msg: t("KIV Duplicated User Policy") } : {};
};

export const newCardChange: ChangeKind<NewCardChangeData, PolicySubscription> = {
  name: "newCardChange",
  createsRecord: true,
  isEasilyConfused: (previousCard, nextCard) => String(previousCard.userid) === String(nextCard.userid),
  async check(KIV, { userid, insuranceid, number }) {
    const cards = await fetchStoredCards(KIV, userid);
    const storedCard = cards?.find(
      (card) => card.number === number && String(card.insuranceid) === String(insuranceid),
    );
    // Without a list the check returns no verdict. Otherwise "could not look" would read as "not
    // made".
    return cards && { isMade: storedCard !== undefined, currentRecord: storedCard };
  },
  getAlert: getCardChangeAlert,
};

const createStoredCardChangeKind = (
  name: string,
  isMade: (currentCard: PolicySubscription | undefined) => boolean,
): ChangeKind<StoredCardIds, PolicySubscription> => ({
  name,
  async check(KIV, { userid, id }) {
    const cards = await fetchStoredCards(KIV, userid);
    const currentCard = cards?.find(({ policy_subscriptionid }) => String(policy_subscriptionid) === String(id));
    // Matters most for a removal, where an undefined card means success: a missing list must not
    // reach isMade.
    return cards && { isMade: isMade(currentCard), currentRecord: currentCard };
  },
  getAlert: getCardChangeAlert,
});

/** Photos count as added if the card has any, because the platform accepts photos only for cards without photos. */
export const cardPhotosChange = createStoredCardChangeKind(
  "cardPhotosChange",
  (currentCard) => currentCard !== undefined && hasStoredPhotos(currentCard),
);
export const removedCardChange = createStoredCardChangeKind(
  "removedCardChange",
  (currentCard) => currentCard === undefined,
);
