import type { Kiv } from "../core/kiv.ts";
import { type ChangeCallbacks, type ChangeKind, type ChangeResult, submitChange } from "../core/page/change-tracker.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../core/requests/requests.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import type { StoredPaymentMethod, UserFields } from "./user-fields.ts";
import { fetchSignedInUser } from "./user-requests.ts";

/** Stores and deletes the card that the clinic keeps for a user's payments. Uses the change tracker. */

/**
 * Returns undefined if the user has no card. The platform has several values for a missing card, for example an empty
 * list.
 */
export const getStoredPaymentCard = ({ user_payment }: UserFields): StoredPaymentMethod | undefined =>
  empty(user_payment) ? undefined : (user_payment ?? undefined);

const getPaymentCardId = (card: StoredPaymentMethod | undefined) => String(card?.user_paymentid ?? "");

/** The card that was stored before the change. An empty `id` means that there was none. */
interface PreviousPaymentCard {
  id: string;
}

const createCardChangeKind = (
  name: string,
  isMade: (currentId: string, previousId: string) => boolean,
): ChangeKind<PreviousPaymentCard, StoredPaymentMethod> => ({
  name,
  async check(KIV, { id }) {
    const user = await fetchSignedInUser(KIV);
    if (!user) return undefined;
    const currentCard = getStoredPaymentCard(user);
    KIV.updateLoggedUserData({ user_payment: currentCard ?? null });
    return { isMade: isMade(getPaymentCardId(currentCard), id), currentRecord: currentCard };
  },
  getAlert: (_KIV, _data, { state }) =>
    state === "made" ? { msg: t("Your request was processed successfully.") } : {},
});

export const newPaymentCardChange: ChangeKind<PreviousPaymentCard, StoredPaymentMethod> = {
  ...createCardChangeKind(
    "newPaymentCardChange",
    (currentId, previousId) => currentId !== "" && currentId !== previousId,
  ),
  createsRecord: true,
  // Every attempt is a new change: the payment provider's token is only valid once, and the user may have typed another
  // card.
  isSameChange: () => false,
};

export const removedPaymentCardChange = createCardChangeKind(
  "removedPaymentCardChange",
  (currentId, previousId) => currentId !== previousId,
);

/** `subjectName` is the name of the card in messages. */
type CardChangeOptions = ChangeCallbacks<StoredPaymentMethod> & { subjectName: string };

const CARD_REQUEST_OPTIONS = { loading: { enabled: true }, ...ALWAYS_SETTLE_OPTIONS };

const createCardChangeFields = (KIV: Kiv) => ({
  subject: "payment-card",
  data: { id: getPaymentCardId(getStoredPaymentCard(KIV.getLoggedUserData() ?? {})) },
});

export function storePaymentCard(
  KIV: Kiv,
  card: RequestData,
  options: CardChangeOptions,
): Promise<ChangeResult<StoredPaymentMethod>> {
  const change = createCardChangeFields(KIV);
  return submitChange(KIV, newPaymentCardChange, {
    ...options,
    ...change,
    async send(requestContext) {
      // Reads the id again, because another card may have been stored since this change was created.
      change.data.id = createCardChangeFields(KIV).data.id;
      const ajax = { options: { method: "POST" as const }, data: card };
      const response = await KIV.ajaxRest<StoredPaymentMethod>({
        searchPath: "user_payments",
        ajax,
        ...CARD_REQUEST_OPTIONS,
        requestContext,
      });
      if (response.result === "OK" && KIV.isLoggedIn() && requestContext.isSameUser())
        KIV.updateLoggedUserData({ user_payment: response.return });
      return response;
    },
  });
}

export function deleteUserPayments(KIV: Kiv, options: CardChangeOptions): Promise<ChangeResult<StoredPaymentMethod>> {
  const change = createCardChangeFields(KIV);
  const searchPath = `user_payments/${encodePathSegment(change.data.id)}`;
  return submitChange(KIV, removedPaymentCardChange, {
    ...options,
    ...change,
    async send(requestContext) {
      const response = await KIV.ajaxRest({
        searchPath,
        ajax: { options: { method: "DELETE" } },
        ...CARD_REQUEST_OPTIONS,
        requestContext,
      });
      if (response.result === "OK" && KIV.isLoggedIn() && requestContext.isSameUser())
        KIV.updateLoggedUserData({ user_payment: null });
      return response;
    },
  });
}
