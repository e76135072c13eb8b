/*
 * Looks up catalogue entries by id, and uses that lookup to fill in the names that search criteria
 * lack. The tables `lists` and `names` share their keys, so a criterion's name picks both the list
 * to request and the titles to take from the entry.
 */
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { BaseCollection, BaseModel } from "../../core/requests/base-records.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pickKeys } from "../../utilities/record-keys.ts";

const lists = {
  activityid: "activity:entities:new",
  areaid: "area:entities:new",
  resourceid: "resource:entities:new",
} as const;

/** What the clinic's catalogue knows of a service, a place or a doctor. Rejects when nobody can tell. */
async function findEntry(KIV: Kiv, name: keyof typeof lists, id: Id | undefined) {
  const list = KIV.request(lists[name]) as unknown as BaseCollection<BaseModel<DeferredObject>>;
  const answer = await list.fetch(KIV, { querystring: { [name]: id }, background: true });
  if (answer.result !== "OK") throw new Error(answer.msg);
  // Ids are compared as strings, so 303 matches "303". An answer without the entry gives an empty
  // object, not a rejection.
  return list.find((one) => String(one.get(name)) === String(id))?.toJSON() ?? {};
}

export const findService = (KIV: Kiv, activityid: Id | undefined): Promise<DeferredObject> =>
  findEntry(KIV, "activityid", activityid);

const names = {
  activityid: ["activityTitle", "typologyTitle"],
  areaid: ["areaTitle"],
  resourceid: ["resourceName"],
} as const;

/** The names that criteria lack, as those of a link that asks by number only. */
export async function findNames(KIV: Kiv, criteria: Record<string, unknown>): Promise<Record<string, unknown>> {
  const found = Object.entries(names).map(async ([name, wanted]) => {
    const [id, ...others] = [criteria[name]].flat();
    // `areaid: ["1"]` is looked up as "1", while `["1", "2"]` adds nothing, nor does an id whose
    // first title is already there.
    if (empty(id) || others.length > 0 || !empty(criteria[wanted[0]])) return {};
    // A failed lookup costs its own names only; the others are still merged.
    const entry = await findEntry(KIV, name as keyof typeof lists, id as Id).catch(() => ({}));
    return pickKeys(entry as Record<string, unknown>, wanted);
  });
  return Object.assign({}, ...(await Promise.all(found)));
}
