/*
 * Resumes a request that was waiting for a sign-in, and returns to the search page whether it is
 * shown again, sent or refused.
 */
import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodeFormData, encodeQuery } from "../../utilities/query.ts";
import { sendWaitingRequest } from "../../visit/deferred/waiting-request.ts";

/** What a sign-in for a request leads to. */
export const goOnWithRequest = (KIV: Kiv, entity: string): Promise<void> =>
  sendWaitingRequest(KIV, {
    showRequest: () => KIV.changePage("search", `${entity}/thanks`, { replace: true }),
    // After a refusal, `refused` contains the request, and its non-empty criteria reopen the
    // search. Otherwise the page opens without criteria.
    goOn(alert, refused) {
      const { activityid, activityTitle, insuranceid, areaid, resourceid } = refused ?? {};
      const criteria = Object.entries({ activityid, activityTitle, insuranceid, areaid, resourceid });
      const query = encodeFormData(Object.fromEntries(criteria.filter(([, value]) => !empty(value))));
      KIV.changePage("search", refused ? `search/query/${encodeQuery(query)}` : null, { alert, replace: true });
    },
  });
