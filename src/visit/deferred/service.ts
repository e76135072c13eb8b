import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { DeferredObject } from "../../services/deferred.ts";

/** What the clinic's catalogue knows of a service. Rejects when nobody can tell. */
export async function findService(KIV: Kiv, activityid: Id | undefined): Promise<DeferredObject> {
  const services = KIV.request("activity:entities:new");
  const answer = await services.fetch(KIV, { querystring: { activityid }, background: true });
  if (answer.result !== "OK") throw new Error(answer.msg);
  const service = services.find((one) => String(one.get("activityid")) === String(activityid));
  return (service?.toJSON() ?? {}) as DeferredObject;
}
