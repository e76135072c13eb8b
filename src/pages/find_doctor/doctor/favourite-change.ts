/*
 * Asks for the signed-in user again and judges the change by the favourites on that record, which
 * it also copies into the local user data. Without a user it gives no verdict.
 */
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { fetchSignedInUser } from "../../../records/user-requests.ts";
import { t } from "../../../translations/translator.ts";

/** Change for the change tracker: adds a doctor to the user's favourites, or removes the doctor. */
export const favouriteChange: ChangeKind<{ resourceid: Id; shouldBeFavourite: boolean }> = {
  name: "favouriteChange",
  async check(KIV, { resourceid, shouldBeFavourite }) {
    const accountHolder = await fetchSignedInUser(KIV);
    if (!accountHolder) return undefined;
    const { favorite_resources = [] } = accountHolder;
    KIV.updateLoggedUserData({ favorite_resources });
    // Ids are compared as strings, so 12 matches "12". For a removal, an absent id gives false ===
    // false, which counts as made.
    return { isMade: favorite_resources.some((id) => String(id) === String(resourceid)) === shouldBeFavourite };
  },
  getAlert: (_KIV, _data, { state }) =>
    state === "made" ? { msg: t("Your request was processed successfully.") } : {},
};
