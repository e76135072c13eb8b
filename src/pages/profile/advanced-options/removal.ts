import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { lookUpOwner } from "../../../records/user-requests.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

/** The health record, the past appointments, or the whole account. */
export type Removal = "dossier" | "partial" | "full";

const { HIDE_HISTORY_PARTIAL_REQUESTED, HIDE_HISTORY_FULL_REQUESTED, HIDE_HISTORY_DOSSIER_REQUESTED } = constants;

const requestCodes: Record<Removal, number> = {
  dossier: HIDE_HISTORY_DOSSIER_REQUESTED,
  partial: HIDE_HISTORY_PARTIAL_REQUESTED,
  full: HIDE_HISTORY_FULL_REQUESTED,
};

const doneText = phraseKeys({
  dossier: "Dossier Deactivation Success",
  partial: "Kiv Privacy Remove Appointments Success",
  full: "Kiv Privacy Remove Account Success",
});

export const removalRequest: ChangeKind<{ removal: Removal }> = {
  name: "removalRequest",
  touches: "appointments",
  async look(KIV, { removal }) {
    const now = await lookUpOwner(KIV);
    if (!now) return undefined;
    const { hide_history, results_privacy_denied } = now;
    const isMade = wholeNumber(hide_history) === requestCodes[removal];
    if (isMade) KIV.updateLoggedUserData({ hide_history, results_privacy_denied });
    return { isMade };
  },
  words: (_KIV, { removal }, { state }) => (state === "made" ? { msg: t(doneText[removal]) } : {}),
  onMade: (KIV, { removal }) => void (removal === "full" && leaveRemovedAccount(KIV)),
};

/** Whether the patient can ask for a removal, given the request that is under way. */
export function canRequest(removal: Removal, hide_history: unknown, isRecordActive: boolean): boolean {
  const request = wholeNumber(hide_history);
  if (request === HIDE_HISTORY_FULL_REQUESTED) return false;
  if (removal === "full") return true;
  if (request === HIDE_HISTORY_PARTIAL_REQUESTED) return false;
  return removal === "partial" || (request !== HIDE_HISTORY_DOSSIER_REQUESTED && isRecordActive);
}

/** The account is gone, so nobody may stay signed in with it, whatever becomes of the request. */
async function leaveRemovedAccount(KIV: Kiv): Promise<void> {
  const sessionid = KIV.getSessionid();
  if (!sessionid) return;
  await KIV.ajaxRest({
    fetch_fn: "logout",
    bypassCheckResponse: true,
    preventThrowException: true,
    loading: { enabled: true },
  }).catch(KIV.log);
  // A slow answer must not sign out whoever has signed in since.
  if (KIV.getSessionid() !== sessionid) return;
  KIV.resetSession();
  KIV.changePage("login", null, { alert: { type: "info", msg: t("Kiv Privacy Remove Account Success") } });
}
