/*
 * Turns the answers of a search into a deferred request and starts it. deferredContext reads the
 * chosen records and gives undefined without a service, in which case requestDeferred stops before
 * anything is started. wishesForClinic looks up a wanted doctor and place in the catalogue, and
 * its result fits the wishes of requestDeferred, where it overrides the chosen records. Afterwards
 * the services that were asked for leave the cart.
 */
import type { DeferredObject } from "../../../services/deferred.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { requestFor } from "../../../visit/deferred/request.ts";
import { startDeferredRequest } from "../../../visit/deferred/starting.ts";
import { CRITERION_SUBDATA_NO_SELECTION, MANUAL_CART } from "../criteria/constants.ts";
import { findCriterion, locationIn } from "../criteria/keys.ts";
import { type CartEntry, type Criterion, isPair, type PlatformRecord } from "../criteria/types.ts";
import { wishesBehind } from "../criteria/wizard.ts";
import { fetchCatalogueList } from "../requests.ts";
import { deleteFromCart } from "../store/carts.ts";
import type { Search } from "../store/search.ts";
import { takeAsked } from "./rest.ts";

const recordOf = (criterion: Criterion | undefined): PlatformRecord | undefined => {
  const selected = criterion?.selected;
  // In a pair the record belongs to the inner item, not to the group around it. Without a
  // selection the result is undefined.
  return isPair(selected) ? selected.subItem.raw : selected?.raw;
};

/**
 * The casts convert nothing, so a numeric id stays a number. The address field is used only if
 * areaAddress is null or undefined; an empty areaAddress is kept.
 */
const placeOf = (record: PlatformRecord): Partial<DeferredObject> => ({
  areaid: record.areaid as string,
  areaTitle: record.areaTitle as string,
  areaAddress: (record.areaAddress ?? record.address) as string,
});

const doctorOf = ({ resourceid, resourceName }: PlatformRecord): Partial<DeferredObject> => ({
  resourceName: resourceName as string,
  resourceid: resourceid as string,
});

/** The place as far as the patient has named one: a whole province or region has no address. */
function place(criteria: readonly Criterion[]): Partial<DeferredObject> {
  const location = locationIn(criteria);
  const selected = location?.selected;
  if (location?.name === "areas") {
    // Areas are collected in the cart and not in selected. Two entries leave one in others, and
    // then no place is named rather than an arbitrary one.
    const [only, ...others] = location.cart;
    return only?.raw && others.length === 0 ? placeOf(only.raw) : {};
  }
  if (!isPair(selected)) return {};
  const { item, subItem } = selected;
  if (subItem.id !== CRITERION_SUBDATA_NO_SELECTION) {
    // The region comes from the record of the place, also when the place was chosen within a
    // province.
    return subItem.raw ? { ...placeOf(subItem.raw), areaRegion: subItem.raw.region as string } : {};
  }
  // For a whole group only its title is known, and the name of the criterion decides whether it is
  // a region or a province.
  return location?.name === "regions_areas" ? { areaRegion: item.title } : { areaProvince: item.title };
}

/** What the chosen records tell beyond the search; nothing while no service is chosen. */
export function deferredContext(
  criteria: readonly Criterion[],
  readFromInsurance: boolean,
): (DeferredObject & { show_summary_page?: unknown }) | undefined {
  const activity = recordOf(findCriterion(criteria, "activities"));
  if (!activity) return undefined;
  // The insurance decides only if the caller asks for it and a record is selected; otherwise the
  // service does. All four fields below come from this one record, so the two are never mixed.
  const way = (readFromInsurance && recordOf(findCriterion(criteria, "insurances"))) || activity;
  const resource = recordOf(findCriterion(criteria, "resources"));
  return {
    kivBookability: way.kivBookability,
    kivBookabilityOptions: way.kivBookabilityOptions as DeferredObject["kivBookabilityOptions"],
    res_custom_policy: way.res_custom_policy,
    show_summary_page: way.show_summary_page,
    activityid: activity.activityid as string,
    activityTitle: activity.activityTitle as string,
    activityTags: activity.tags,
    ...place(criteria),
    ...(resource && doctorOf(resource)),
  };
}

/**
 * Ids may arrive as numbers or as strings, so 12 and "12" count as the same, as do "a1" and "A1".
 */
const isSame = (one: unknown, other: unknown) => String(one).toLowerCase() === String(other).toLowerCase();
const nameOf = ({ activityid, activityTitle, typologyTitle }: CartEntry) => ({
  activityid,
  activityTitle,
  typologyTitle,
});

/**
 * The doctor and the place that the person wants although no question shows them, since the clinic arranges the rest: it
 * hears of them as far as they belong to the service.
 */
export async function wishesForClinic({ KIV, settings, getState }: Search): Promise<Partial<DeferredObject>> {
  const { criteria } = getState();
  const activityid = recordOf(findCriterion(criteria, "activities"))?.activityid;
  const wished = wishesBehind(criteria, settings);
  // Brings a missing, single or multiple areaid into one form: nothing becomes [], "4" becomes
  // ["4"], and ["4", "5"] leaves "5" in others, so that no place is looked up.
  const [areaid, ...others] = [wished.areaid ?? []].flat();
  const find = async (entity: "resources" | "areas", query: Record<string, unknown>) => {
    const list = await fetchCatalogueList(KIV, entity, { ...query, activityid }).catch(() => undefined);
    // A failed request falls back to the wished fields. A successful but empty list gives
    // undefined, which drops a doctor or place that does not fit the service.
    return !list || list.error ? wished : list.records[0];
  };
  const doctorIds = pickKeys(wished, ["resourceid", settings.resourcesGroupedBy]);
  // Both lookups run at the same time. Neither rejects when its request fails, because find
  // catches that, so one failure does not lose the other result.
  const [doctor, area] = await Promise.all([
    Object.values(doctorIds).some(Boolean) ? find("resources", doctorIds) : undefined,
    areaid && others.length === 0 ? find("areas", { areaid }) : undefined,
  ]);
  return { ...(area && placeOf(area)), ...(doctor && doctorOf(doctor)) };
}

/** True when the clinic has the request. */
export async function requestDeferred(
  search: Search,
  fromInsurance: boolean,
  wishes: Partial<DeferredObject>,
): Promise<boolean> {
  const { KIV, searchObject, getState } = search;
  const context = deferredContext(getState().criteria, fromInsurance);
  if (!context) return false;
  // The summary setting steers the start and is kept out of the request itself.
  const { show_summary_page: showSummary, ...known } = context;
  const request = requestFor(KIV, searchObject.attributes, { ...known, ...wishes });
  const { cart, mode } = getState().multipleCart;
  // Only a manual cart adds further services. With 1, 2 and 3 in the cart and a request for 2,
  // others holds 1 and 3.
  const others = mode === MANUAL_CART ? cart.filter(({ activityid }) => !isSame(activityid, request.activityid)) : [];
  const deferredObject: DeferredObject = { ...request, ...(others.length > 0 && { others: others.map(nameOf) }) };
  const autoRequestRoute = KIV.getCurrentRoute();
  const start = { deferredObject, showSummary, autoRequestRoute, endsSearch: true };
  const isSent = await startDeferredRequest(KIV, start);
  // The search may have been closed during the wait. Then takeAsked is not called, and since it
  // clears what it reads, the ids stay in the visit for a later reader. The cart is updated even
  // if isSent is false.
  if (!search.isClosed) for (const activityid of takeAsked(KIV)) deleteFromCart(search, activityid);
  return isSent;
}
