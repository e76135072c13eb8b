import type { Id } from "../../../core/envelope.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { lookUpOwner } from "../../../records/user-requests.ts";

/** A doctor becomes somebody's favourite, or is one no longer; for the ledger of changes. */
export const favourite: ChangeKind<{ resourceid: Id; isWanted: boolean }> = {
  name: "favourite",
  async look(KIV, { resourceid, isWanted }) {
    const own = await lookUpOwner(KIV);
    if (!own) return undefined;
    const { favorite_resources = [] } = own;
    KIV.updateLoggedUserData({ favorite_resources });
    return { isMade: favorite_resources.some((id) => String(id) === String(resourceid)) === isWanted };
  },
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Your request was processed successfully.") } : {}),
};
