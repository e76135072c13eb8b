import type { Kiv } from "../core/kiv.ts";
import { type ChangeKind, type ChangePage, makeChange, type Result } from "../core/page/ledger.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { certain } from "../core/requests/requests.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import type { StoredPayment, UserFields } from "./user-fields.ts";
import { lookUpOwner } from "./user-requests.ts";

/** The card that the clinic keeps for a person's payments, for the ledger of changes. */

/** The platform writes "no card" in several ways, an empty list among them. */
export const storedCard = ({ user_payment }: UserFields): StoredPayment | undefined =>
  empty(user_payment) ? undefined : (user_payment ?? undefined);

const idOf = (card: StoredPayment | undefined) => String(card?.user_paymentid ?? "");

/** `id` is that of the card before. */
interface Change {
  id: string;
}

const kindOf = (name: string, isMade: (now: string, before: string) => boolean): ChangeKind<Change, StoredPayment> => ({
  name,
  async look(KIV, { id }) {
    const own = await lookUpOwner(KIV);
    if (!own) return undefined;
    const now = storedCard(own);
    KIV.updateLoggedUserData({ user_payment: now ?? null });
    return { isMade: isMade(idOf(now), id), now };
  },
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Your request was processed successfully.") } : {}),
});

export const newCard: ChangeKind<Change, StoredPayment> = {
  ...kindOf("newCard", (now, before) => now !== "" && now !== before),
  isNew: true,
  // What the provider has made of a card is good for one attempt: whoever sends again may have typed another one.
  isSame: () => false,
};

export const removedCard = kindOf("removedCard", (now, before) => now !== before);

/** `about` is what the page calls the card. */
type Page = ChangePage<StoredPayment> & { about: string };

const awaited = { loading: { enabled: true }, ...certain };

const inLedger = (KIV: Kiv) => ({
  matter: "payment-card",
  data: { id: idOf(storedCard(KIV.getLoggedUserData() ?? {})) },
});

export function storeCard(KIV: Kiv, card: RequestData, page: Page): Promise<Result<StoredPayment>> {
  const change = inLedger(KIV);
  return makeChange(KIV, newCard, {
    ...page,
    ...change,
    async send(outcome) {
      // An earlier one may have been stored since.
      change.data.id = inLedger(KIV).data.id;
      const ajax = { options: { method: "POST" as const }, data: card };
      const answer = await KIV.ajaxRest<StoredPayment>({ searchPath: "user_payments", ajax, ...awaited, outcome });
      if (answer.result === "OK" && KIV.isLoggedIn() && outcome.isOurs())
        KIV.updateLoggedUserData({ user_payment: answer.return });
      return answer;
    },
  });
}

export function deleteUserPayments(KIV: Kiv, page: Page): Promise<Result<StoredPayment>> {
  const change = inLedger(KIV);
  const searchPath = `user_payments/${pathSegment(change.data.id)}`;
  return makeChange(KIV, removedCard, {
    ...page,
    ...change,
    async send(outcome) {
      const answer = await KIV.ajaxRest({ searchPath, ajax: { options: { method: "DELETE" } }, ...awaited, outcome });
      if (answer.result === "OK" && KIV.isLoggedIn() && outcome.isOurs())
        KIV.updateLoggedUserData({ user_payment: null });
      return answer;
    },
  });
}
