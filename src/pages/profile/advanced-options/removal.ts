import { constants } from "../../../core/constants.ts";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { lookUpUser } from "../../../records/user-requests.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

/** The health record, the past appointments, or the whole account. */
export type Removal = "dossier" | "partial" | "full";

const { HIDE_HISTORY_PARTIAL_REQUESTED, HIDE_HISTORY_FULL_REQUESTED, HIDE_HISTORY_DOSSIER_REQUESTED } = constants;

const requestCodes: Record<Removal, number> = {
  dossier: HIDE_HISTORY_DOSSIER_REQUESTED,
  partial: HIDE_HISTORY_PARTIAL_REQUESTED,
  full: HIDE_HISTORY_FULL_REQUESTED,
};

/** Asks for a removal. Rejects with the refusal; a request whose answer was lost may have been taken all the same. */
export async function requestRemoval(
  KIV: Kiv,
  removal: Removal,
  withRelatives: boolean,
  outcome: Outcome,
): Promise<void> {
  const userid = KIV.getLoggedUserId();
  const more = removal === "full" ? {} : { hide_relatives_history: withRelatives ? (1 as const) : (0 as const) };
  try {
    await KIV.getLoggedUser().hideHistory({ hide_history: removal, ...more }, outcome);
  } catch (refusal) {
    if ((refusal as ResponseEnvelope | undefined)?.exception !== NO_ANSWER) throw refusal;
    const { hide_history, results_privacy_denied } = (await lookUpUser(KIV, userid ?? "")) ?? {};
    if (wholeNumber(hide_history) !== requestCodes[removal]) throw refusal;
    if (KIV.getLoggedUserId() === userid) KIV.updateLoggedUserData({ hide_history, results_privacy_denied });
  }
}

/** Whether the patient can ask for a removal, given the request that is under way. */
export function canRequest(removal: Removal, hide_history: unknown, isRecordActive: boolean): boolean {
  const request = wholeNumber(hide_history);
  if (request === HIDE_HISTORY_FULL_REQUESTED) return false;
  if (removal === "full") return true;
  if (request === HIDE_HISTORY_PARTIAL_REQUESTED) return false;
  return removal === "partial" || (request !== HIDE_HISTORY_DOSSIER_REQUESTED && isRecordActive);
}

/** The account is gone, so nobody may stay signed in with it, whatever becomes of the request. */
export async function leaveRemovedAccount(KIV: Kiv): Promise<void> {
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
