import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import {
  alertOf,
  goOnAfterRequest,
  isSent,
  sendRequest,
  submitDeferredRequest,
} from "../../../visit/deferred/sending.ts";
import { hasOwnForm } from "../../../visit/deferred/starting.ts";

/** Sends the request that waited for the patient to sign in: once, so that a reload does not ask again. */
export async function sendWaitingRequest(KIV: Kiv): Promise<void> {
  const store = KIV.localStorage;
  const request = store.get<DeferredObject | null>("deferredObject");
  const route = store.get<string | null>("deferredAutoRequestRoute");
  const goOn = (alert?: AlertOptions) => KIV.changePage("search", route, { alert });
  store.unset("deferredObject");
  store.unset("deferredAutoRequestRoute");
  if (!request) {
    goOn();
    return;
  }
  if (hasOwnForm(request)) {
    submitDeferredRequest(KIV, request);
    goOn();
    return;
  }
  const outcome = await sendRequest(KIV, request);
  if (isSent(outcome)) goOnAfterRequest(KIV, alertOf(outcome), route);
  else goOn(alertOf(outcome));
}
