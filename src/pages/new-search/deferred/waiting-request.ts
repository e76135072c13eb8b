import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import {
  alertOf,
  goOnAfterRequest,
  isSent,
  sendRequest,
  submitDeferredRequest,
  tellOutcome,
} from "../../../visit/deferred/sending.ts";
import { hasOwnForm, requestRoute } from "../../../visit/deferred/starting.ts";
import { isAskedBySender } from "../../../visit/deferred/waiting.ts";
import { changeVisit, readVisit } from "../../../visit/visit.ts";

/**
 * Sends the request that waited for the patient to sign in: once, so that a reload does not ask again. To somebody who
 * may not have asked it is shown instead.
 */
export async function sendWaitingRequest(KIV: Kiv): Promise<void> {
  const request = readVisit(KIV, "request");
  const route = readVisit(KIV, "requestRoute") ?? null;
  if (request && !isAskedBySender(KIV)) {
    KIV.changePage("availabilities", requestRoute(route ?? "search"), { replace: true });
    return;
  }
  const goOn = (alert?: AlertOptions) => KIV.changePage("search", route, { alert, replace: true });
  changeVisit(KIV, { request: undefined, requestRoute: undefined });
  if (!request) {
    goOn();
    return;
  }
  if (hasOwnForm(request)) {
    submitDeferredRequest(KIV, request);
    goOn();
    return;
  }
  const ownerid = KIV.getLoggedUserId();
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome)) goOnAfterRequest(KIV, alertOf(outcome), outcome.sender);
  // The sign-in leads back here.
  else if (outcome.kind === "told") {
    changeVisit(KIV, { request: outcome.left ?? request, requestRoute: route ?? undefined }, ownerid);
  } else if (!outcome.sender?.isHere()) tellOutcome(KIV, outcome);
  else goOn(alertOf(outcome));
}
