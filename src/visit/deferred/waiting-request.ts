import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { changeVisit, readVisit } from "../visit.ts";
import { isForNobodyYet } from "./person.ts";
import { alertOf, goOnAfterRequest, isSent, sendRequest, submitDeferredRequest, tellOutcome } from "./sending.ts";
import { hasOwnForm } from "./starting.ts";
import { isAskedBySender } from "./waiting.ts";

interface SearchPages {
  /** To the request as it was put together. */
  showRequest(): void;
  /** To the search; a request that was refused can be asked for again there. */
  goOn(alert?: AlertOptions, refused?: DeferredObject): void;
}

/**
 * Sends the request that waited for the patient to sign in: once, so that a reload does not ask again. To somebody who
 * may not have asked it is shown instead.
 */
export async function sendWaitingRequest(KIV: Kiv, { showRequest, goOn }: SearchPages): Promise<void> {
  const [request, requestRoute] = [readVisit(KIV, "request"), readVisit(KIV, "requestRoute")];
  if (request && (!isAskedBySender(KIV) || (await isForNobodyYet(KIV, request)))) return showRequest();
  changeVisit(KIV, { request: undefined, requestRoute: undefined });
  if (!request) return goOn();
  if (hasOwnForm(request)) {
    if (await submitDeferredRequest(KIV, request)) return goOn();
    changeVisit(KIV, { request, requestRoute });
    return showRequest();
  }
  const ownerid = KIV.getLoggedUserId();
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome)) return goOnAfterRequest(KIV, alertOf(outcome), outcome.sender, outcome.requestedFor);
  const left = outcome.left ?? request;
  // Nobody knows whether an unanswered one has arrived, so that it does not wait to be sent once more.
  if (outcome.kind !== "unanswered") changeVisit(KIV, { request: left, requestRoute }, ownerid);
  // The sign-in leads back here.
  if (outcome.kind === "told") return;
  if (outcome.sender?.isHere()) goOn(alertOf(outcome), left);
  else tellOutcome(KIV, outcome);
}
