import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { BaseCollection, BaseModel } from "../../core/requests/base-records.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../utilities/numbers.ts";
import { pickKeys } from "../../utilities/record-keys.ts";

const CATALOGUE_REQUEST_NAMES = {
  activityid: "activity:entities:new",
  areaid: "area:entities:new",
  resourceid: "resource:entities:new",
} as const;

/**
 * Fetches a service, a location or a doctor from the clinic's catalogue. Returns an empty object if the catalogue does
 * not contain the id, and rejects if the catalogue cannot be loaded.
 */
async function fetchCatalogueEntry(KIV: Kiv, name: keyof typeof CATALOGUE_REQUEST_NAMES, id: Id | undefined) {
  const list = KIV.request(CATALOGUE_REQUEST_NAMES[name]) as unknown as BaseCollection<BaseModel<DeferredRequest>>;
  const response = await list.fetch(KIV, { querystring: { [name]: id }, background: true });
  if (response.result !== "OK") throw new Error(response.msg);
  return list.find((entry) => String(entry.get(name)) === String(id))?.toJSON() ?? {};
}

export const fetchService = (KIV: Kiv, activityid: Id | undefined): Promise<DeferredRequest> =>
  fetchCatalogueEntry(KIV, "activityid", activityid);

/** Returns the id of the insurance with this title, or undefined if there is none or the list cannot be loaded. */
export async function fetchInsuranceIdByTitle(KIV: Kiv, title: unknown): Promise<Id | undefined> {
  const insurances = KIV.request("insurance:entities:new");
  await insurances.fetch(KIV, { background: true }).catch(KIV.log);
  return insurances.find((insurance) => insurance.get("insurance_title") === title)?.get("insuranceid") as
    | Id
    | undefined;
}

/** Returns 0 if the service takes place at a location, or if the service cannot be loaded. */
export const fetchIsHiddenArea = async (KIV: Kiv, activityid: Id | undefined): Promise<number> =>
  toIntegerOrZero((await fetchService(KIV, activityid).catch(KIV.log))?.isHiddenArea);

const TITLE_FIELDS = {
  activityid: ["activityTitle", "typologyTitle"],
  areaid: ["areaTitle"],
  resourceid: ["resourceName"],
} as const;

/**
 * Fetches the names of the service, location and doctor if the criteria contain only their ids, for example after a
 * link. Ignores criteria with several ids.
 */
export async function fetchMissingTitlesForCriteria(
  KIV: Kiv,
  criteria: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const namesOfEntries = Object.entries(TITLE_FIELDS).map(async ([name, titleFields]) => {
    const [id, ...otherIds] = [criteria[name]].flat();
    if (empty(id) || otherIds.length > 0 || !empty(criteria[titleFields[0]])) return {};
    const entry = await fetchCatalogueEntry(KIV, name as keyof typeof CATALOGUE_REQUEST_NAMES, id as Id).catch(
      () => ({}),
    );
    return pickKeys(entry as Record<string, unknown>, titleFields);
  });
  return Object.assign({}, ...(await Promise.all(namesOfEntries)));
}
