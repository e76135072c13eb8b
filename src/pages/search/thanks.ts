import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodeFormData, encodeQuery } from "../../utilities/query.ts";
import { alertOf, goOnAfterRequest, isSent, sendRequest, tellOutcome } from "../../visit/deferred/sending.ts";
import { isAskedBySender } from "../../visit/deferred/waiting.ts";
import { changeVisit, readVisit } from "../../visit/visit.ts";

/**
 * Sends the request that waited for the patient to sign in: once, so that a reload does not ask again. To somebody who
 * may not have asked it is shown instead.
 */
export async function sendWaitingRequest(KIV: Kiv, entity: string): Promise<void> {
  const request = readVisit(KIV, "request");
  if (!request) {
    KIV.changePage("search", null, { replace: true });
    return;
  }
  if (!isAskedBySender(KIV)) {
    KIV.changePage("search", `${entity}/thanks`, { replace: true });
    return;
  }
  changeVisit(KIV, { request: undefined });
  const ownerid = KIV.getLoggedUserId();
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome)) {
    goOnAfterRequest(KIV, alertOf(outcome), outcome.sender);
    return;
  }
  // Nobody knows whether an unanswered one has arrived, so that it does not wait to be sent once more.
  if (outcome.kind !== "unanswered") changeVisit(KIV, { request: outcome.left ?? request }, ownerid);
  // The sign-in leads back here.
  if (outcome.kind === "told") return;
  if (!outcome.sender?.isHere()) {
    tellOutcome(KIV, outcome);
    return;
  }
  // With what was searched for, so that it can be asked for again.
  const { activityid, activityTitle, typologyid, insuranceid, areaid } = outcome.left ?? request;
  const criteria = Object.entries({ typologyid, activityid, activityTitle, insuranceid, areaid });
  const query = encodeFormData(Object.fromEntries(criteria.filter(([, value]) => !empty(value))));
  KIV.changePage("search", `search/query/${encodeQuery(query)}`, { alert: alertOf(outcome), replace: true });
}
