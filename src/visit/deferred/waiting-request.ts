import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { changeVisit, readVisit } from "../visit.ts";
import { isForNobodyYet } from "./person.ts";
import { alertOf, goOnAfterRequest, isSent, sendRequest, submitDeferredRequest, tellOutcome } from "./sending.ts";
import { hasOwnForm, requestPage } from "./starting.ts";
import { isAskedBySender } from "./waiting.ts";

/**
 * Sends the request that waited for the patient to sign in: once, so that a reload does not ask again. To somebody who
 * may not have asked it is shown instead. One that was refused can be asked for again in its search.
 */
export async function sendWaitingRequest(KIV: Kiv, summaryRoute?: string): Promise<void> {
  const [request, searchRoute] = [readVisit(KIV, "request"), readVisit(KIV, "requestRoute")];
  const showRequest = () => KIV.changePage(...requestPage(searchRoute || "search", summaryRoute), { replace: true });
  const goOn = (alert?: AlertOptions) => KIV.changePage("search", searchRoute ?? null, { alert, replace: true });
  if (request && (!isAskedBySender(KIV) || (await isForNobodyYet(KIV, request)))) return showRequest();
  changeVisit(KIV, { request: undefined, requestRoute: undefined });
  if (!request) return goOn();
  if (hasOwnForm(request)) {
    if (await submitDeferredRequest(KIV, request)) return goOn();
    changeVisit(KIV, { request, requestRoute: searchRoute });
    return showRequest();
  }
  const ownerid = KIV.getLoggedUserId();
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome)) return goOnAfterRequest(KIV, alertOf(outcome), outcome.sender, outcome.requestedFor);
  // Nobody knows whether an unanswered one has arrived, so that it does not wait to be sent once more.
  if (outcome.kind !== "unanswered") {
    changeVisit(KIV, { request: outcome.left ?? request, requestRoute: searchRoute }, ownerid);
  }
  // The sign-in leads back here.
  if (outcome.kind === "told") return;
  if (outcome.sender?.isHere()) goOn(alertOf(outcome));
  else tellOutcome(KIV, outcome);
}
