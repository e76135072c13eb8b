import { buildDeferredRequest } from "../../../scheduling/deferred/build-request.ts";
import { startDeferredRequest } from "../../../scheduling/deferred/start-request.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { CRITERION_SUBDATA_NO_SELECTION, MANUAL_CART } from "../criteria/constants.ts";
import { findCriterion, findLocationCriterion } from "../criteria/criterion-helpers.ts";
import { type CartEntry, type Criterion, isGroupedItem, type PlatformRecord } from "../criteria/criterion-types.ts";
import { getHiddenSearchFields } from "../criteria/wizard-state.ts";
import { fetchCatalogueList } from "../requests.ts";
import type { Search } from "../store/create-search.ts";
import { deleteFromCart } from "../store/service-cart.ts";
import { takeRequestedServiceIds } from "./requested-services.ts";

const getSelectedRecord = (criterion: Criterion | undefined): PlatformRecord | undefined => {
  const selected = criterion?.selected;
  return isGroupedItem(selected) ? selected.subItem.raw : selected?.raw;
};

const getRequestAreaFields = (record: PlatformRecord): Partial<DeferredRequest> => ({
  areaid: record.areaid as string,
  areaTitle: record.areaTitle as string,
  areaAddress: (record.areaAddress ?? record.address) as string,
});

const getRequestDoctorFields = ({ resourceid, resourceName }: PlatformRecord): Partial<DeferredRequest> => ({
  resourceName: resourceName as string,
  resourceid: resourceid as string,
});

/**
 * Returns the request's fields for the selected location. Returns only the name for a whole province or region, and no
 * fields for several locations.
 */
function getRequestLocationFields(criteria: readonly Criterion[]): Partial<DeferredRequest> {
  const location = findLocationCriterion(criteria);
  const selected = location?.selected;
  if (location?.name === "areas") {
    const [area, ...otherAreas] = location.cart;
    return area?.raw && otherAreas.length === 0 ? getRequestAreaFields(area.raw) : {};
  }
  if (!isGroupedItem(selected)) return {};
  const { item, subItem } = selected;
  if (subItem.id !== CRITERION_SUBDATA_NO_SELECTION) {
    return subItem.raw ? { ...getRequestAreaFields(subItem.raw), areaRegion: subItem.raw.region as string } : {};
  }
  return location?.name === "regions_areas" ? { areaRegion: item.title } : { areaProvince: item.title };
}

/**
 * Returns the request's fields from the records of the selected service, insurance, location and doctor. Returns
 * undefined if no service is selected.
 */
export function getDeferredRequestFields(
  criteria: readonly Criterion[],
  readFromInsurance: boolean,
): (DeferredRequest & { show_summary_page?: unknown }) | undefined {
  const activity = getSelectedRecord(findCriterion(criteria, "activities"));
  if (!activity) return undefined;
  const bookabilityRecord = (readFromInsurance && getSelectedRecord(findCriterion(criteria, "insurances"))) || activity;
  const resource = getSelectedRecord(findCriterion(criteria, "resources"));
  return {
    kivBookability: bookabilityRecord.kivBookability,
    kivBookabilityOptions: bookabilityRecord.kivBookabilityOptions as DeferredRequest["kivBookabilityOptions"],
    res_custom_policy: bookabilityRecord.res_custom_policy,
    show_summary_page: bookabilityRecord.show_summary_page,
    activityid: activity.activityid as string,
    activityTitle: activity.activityTitle as string,
    activityTags: activity.tags,
    ...getRequestLocationFields(criteria),
    ...(resource && getRequestDoctorFields(resource)),
  };
}

const isSameId = (id: unknown, otherId: unknown) => String(id).toLowerCase() === String(otherId).toLowerCase();
const getRequestServiceFields = ({ activityid, activityTitle, typologyTitle }: CartEntry) => ({
  activityid,
  activityTitle,
  typologyTitle,
});

/**
 * Fetches the doctor and location that the user wants but the page does not show, because the clinic arranges the
 * appointment. Leaves them out if they don't fit the service. If a request fails, uses the values from the search.
 */
export async function fetchHiddenSelections({ KIV, settings, getState }: Search): Promise<Partial<DeferredRequest>> {
  const { criteria } = getState();
  const activityid = getSelectedRecord(findCriterion(criteria, "activities"))?.activityid;
  const hiddenFields = getHiddenSearchFields(criteria, settings);
  const [areaid, ...otherAreaids] = [hiddenFields.areaid ?? []].flat();
  const fetchRecord = async (entity: "resources" | "areas", query: Record<string, unknown>) => {
    const list = await fetchCatalogueList(KIV, entity, { ...query, activityid }).catch(() => undefined);
    return !list || list.error ? hiddenFields : list.records[0];
  };
  const doctorFields = pickKeys(hiddenFields, ["resourceid", settings.resourcesGroupedBy]);
  const [doctor, area] = await Promise.all([
    Object.values(doctorFields).some(Boolean) ? fetchRecord("resources", doctorFields) : undefined,
    areaid && otherAreaids.length === 0 ? fetchRecord("areas", { areaid }) : undefined,
  ]);
  return { ...(area && getRequestAreaFields(area)), ...(doctor && getRequestDoctorFields(doctor)) };
}

/**
 * Sends the request to the clinic. If the user must first sign in or see a summary, opens that page instead. Removes
 * the services that were already requested from the cart. Returns true if the request was sent.
 */
export async function sendDeferredRequest(
  search: Search,
  fromInsurance: boolean,
  hiddenSelections: Partial<DeferredRequest>,
): Promise<boolean> {
  const { KIV, searchObject, getState } = search;
  const context = getDeferredRequestFields(getState().criteria, fromInsurance);
  if (!context) return false;
  const { show_summary_page: showSummary, ...contextFields } = context;
  const request = buildDeferredRequest(KIV, searchObject.attributes, { ...contextFields, ...hiddenSelections });
  const { cart, mode } = getState().multipleCart;
  const otherServices =
    mode === MANUAL_CART ? cart.filter(({ activityid }) => !isSameId(activityid, request.activityid)) : [];
  const deferredObject: DeferredRequest = {
    ...request,
    ...(otherServices.length > 0 && { others: otherServices.map(getRequestServiceFields) }),
  };
  const autoRequestRoute = KIV.getCurrentRoute();
  const requestOptions = { deferredObject, showSummary, autoRequestRoute, endsSearch: true };
  const isSent = await startDeferredRequest(KIV, requestOptions);
  if (!search.isClosed) for (const activityid of takeRequestedServiceIds(KIV)) deleteFromCart(search, activityid);
  return isSent;
}
