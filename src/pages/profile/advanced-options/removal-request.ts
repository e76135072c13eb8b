import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import { fetchSignedInUser } from "../../../records/user-requests.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";

/** The data to remove: the health record, past appointments or the whole account. */
export type RemovalType = "dossier" | "partial" | "full";

const { HIDE_HISTORY_PARTIAL_REQUESTED, HIDE_HISTORY_FULL_REQUESTED, HIDE_HISTORY_DOSSIER_REQUESTED } = constants;

const REQUEST_CODES: Record<RemovalType, number> = {
  dossier: HIDE_HISTORY_DOSSIER_REQUESTED,
  partial: HIDE_HISTORY_PARTIAL_REQUESTED,
  full: HIDE_HISTORY_FULL_REQUESTED,
};

const SUCCESS_KEYS = declareTranslationKeys({
  dossier: "Dossier Deactivation Success",
  partial: "Kiv Privacy Remove Appointments Success",
  full: "Kiv Privacy Remove Account Success",
});

export const removalRequestChange: ChangeKind<{ removal: RemovalType }> = {
  name: "removalRequestChange",
  invalidates: "appointments",
  async check(KIV, { removal }) {
    const currentUser = await fetchSignedInUser(KIV);
    if (!currentUser) return undefined;
    const { hide_history, results_privacy_denied } = currentUser;
    const isMade = toInteger(hide_history) === REQUEST_CODES[removal];
    if (isMade) KIV.updateLoggedUserData({ hide_history, results_privacy_denied });
    return { isMade };
  },
  getAlert: (_KIV, { removal }, { state }) => (state === "made" ? { msg: t(SUCCESS_KEYS[removal]) } : {}),
  onMade: (KIV, { removal }) => void (removal === "full" && signOutRemovedAccount(KIV)),
};

/** Whether the patient can request a removal, considering the previous request (`hide_history`). */
export function canRequestRemoval(removal: RemovalType, hide_history: unknown, isRecordActive: boolean): boolean {
  const requestCode = toInteger(hide_history);
  if (requestCode === HIDE_HISTORY_FULL_REQUESTED) return false;
  if (removal === "full") return true;
  if (requestCode === HIDE_HISTORY_PARTIAL_REQUESTED) return false;
  return removal === "partial" || (requestCode !== HIDE_HISTORY_DOSSIER_REQUESTED && isRecordActive);
}

/** Signs the user out, even if the request fails, because the account no longer exists. */
async function signOutRemovedAccount(KIV: Kiv): Promise<void> {
  const sessionid = KIV.getSessionid();
  if (!sessionid) return;
  await KIV.ajaxRest({
    fetch_fn: "logout",
    bypassCheckResponse: true,
    preventThrowException: true,
    loading: { enabled: true },
  }).catch(KIV.log);
  // Does not sign out another user who has signed in while the request was running.
  if (KIV.getSessionid() !== sessionid) return;
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.changePage("login", null, { alert: { type: "info", msg: t("Kiv Privacy Remove Account Success") } });
}
