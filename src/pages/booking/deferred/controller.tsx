import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/kit-view.tsx";
import type { DeferredObject } from "../../../services/deferred.ts";
import { findAnswers } from "../../../visit/deferred/kept-answers.ts";
import { tellOutcome } from "../../../visit/deferred/sending.ts";
import { DeferredRequestPage } from "./page.tsx";
import { createDeferredPageStore, setUnanswered } from "./store.ts";

/** Shows the request that the patient has begun elsewhere. */
export function showDeferredRequest(KIV: Kiv, { userid }: { userid?: Id | null }): void {
  const request = KIV.localStorage.get<DeferredObject | null>("deferredObject");
  if (!request?.activityid) {
    KIV.changePage("search");
    return;
  }
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    return;
  }
  const kept = findAnswers(KIV, request);
  const store = createDeferredPageStore(KIV, request, userid ?? kept?.requestedFor);
  if (kept?.isUnanswered) store.dispatch(setUnanswered());
  KIV.mainRegion.show(kitView(KIV, <DeferredRequestPage />, store));
  if (kept?.isUnanswered) tellOutcome(KIV, { kind: "unanswered" });
}
