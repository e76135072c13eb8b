import type { Kiv } from "../../../core/kiv.ts";
import { requestRoute } from "../../../visit/deferred/starting.ts";
import { sendWaitingRequest } from "../../../visit/deferred/waiting-request.ts";
import { readVisit } from "../../../visit/visit.ts";

/** What a sign-in for a request leads to. */
export function goOnWithRequest(KIV: Kiv): Promise<void> {
  const route = readVisit(KIV, "requestRoute") ?? null;
  return sendWaitingRequest(KIV, {
    showRequest: () => KIV.changePage("availabilities", requestRoute(route ?? "search"), { replace: true }),
    goOn: (alert) => KIV.changePage("search", route, { alert, replace: true }),
  });
}
