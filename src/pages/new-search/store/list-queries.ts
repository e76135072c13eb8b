import type { Id } from "../../../core/platform-data.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import {
  entityKeys,
  findCriterion,
  findLocationCriterion,
  getCriterionIndex,
  isGroupedLocationCriterion,
  isLocationCriterion,
  searchObjectKeys,
  withoutCartActivities,
  withoutCoordinates,
  withoutSingleActivity,
} from "../criteria/criterion-helpers.ts";
import { isNoSelection } from "../criteria/criterion-items.ts";
import type { CatalogueEntity, Criterion, CriterionName } from "../criteria/criterion-types.ts";
import { getPendingCriterionFields } from "../criteria/search-fields.ts";
import { isLastBookedAreaSuggestion } from "../criteria/wizard-state.ts";
import type { Search } from "./create-search.ts";

type QueryFields = Record<string, unknown>;

/** Removes the position from the query, unless the clinic filters this list by position. */
const omitPositionUnlessNeeded = ({ settings }: Search, query: QueryFields, isLocationList: boolean): QueryFields =>
  settings.filtersByPosition && !isLocationList ? query : withoutCoordinates(query);

const getForcedInsuranceFlag = ({ settings }: Search) => settings.hasInsuranceInUrl && { prefiltered_insurance: 1 };

/**
 * If the cart contains several services, asks only for locations and insurances that fit all of them. A single service
 * in the cart is searched like any other service.
 */
function adaptQueryToCart({ searchObject, getState }: Search, { name }: Criterion, query: QueryFields): QueryFields {
  const { criteria, multipleCart } = getState();
  const { length } = multipleCart.cart;
  if (length === 1) return withoutCartActivities(query);
  const isAfter = getCriterionIndex(criteria, name) > getCriterionIndex(criteria, "activities");
  const mustFitAllServices = length > 1 && isAfter && (name === "areas" || name === "insurances");
  return mustFitAllServices ? withoutSingleActivity(query, searchObject.get("all_activityids")) : query;
}

/** True if a doctor was selected before the insurance. Insurances without a choice of doctor are then left out. */
function isDoctorSelectedBeforeInsurance({ getState }: Search): boolean {
  const { criteria } = getState();
  const { selected } = findCriterion(criteria, "resources") ?? {};
  const isFirst = getCriterionIndex(criteria, "resources") < getCriterionIndex(criteria, "insurances");
  return isFirst && Boolean(selected && !isNoSelection(selected));
}

const SERVICE_AND_DOCTOR_FIELDS = [
  "typologyid",
  "activityid",
  "all_activityids",
  "bundle_activityid",
  "resourceid",
  "resource_consumerid",
];

/**
 * Returns the location from the URL, if the search has started with a location and not with a service or doctor. The
 * location limits the other lists until the list of locations has loaded.
 */
export function getStartAreaQuery({ getState, settings, startsAtLocation }: Search, name: CriterionName): QueryFields {
  if (!startsAtLocation) return {};
  const { criteria, originalQuery } = getState();
  const location = findLocationCriterion(criteria);
  const startsWithOtherCriterion = SERVICE_AND_DOCTOR_FIELDS.some(
    (field) => !realEmpty(originalQuery.querystring[field]),
  );
  if (
    !location ||
    startsWithOtherCriterion ||
    isLocationCriterion(name) ||
    isLastBookedAreaSuggestion(location, settings)
  )
    return {};
  const { areaid } = getPendingCriterionFields(location);
  return realEmpty(areaid) ? {} : { areaid };
}

/** Returns the query for a list without groups. It contains all selections except the criterion's own. */
export function createListQuery(search: Search, criterion: Criterion): QueryFields {
  const { name, keys, additionalFetchParams } = criterion;
  const { searchObject } = search;
  // Until a service is selected, the list contains the doctors for all services of the prescription.
  const isForAnyPrescribedService = name === "resources" && realEmpty(searchObject.get("activityid"));
  let query = searchObject.getFiltersToSearch(
    [...searchObjectKeys(keys), "all_typologyids"],
    false,
    isForAnyPrescribedService,
  );
  const doctorServiceId = query.bundle_nominal_search_for as Id | undefined;
  if (name === "resources" && doctorServiceId) {
    const emptyServiceFields = { activityTitle: null, typologyTitle: null, typologyid: null };
    query = {
      ...query,
      ...emptyServiceFields,
      activityid: doctorServiceId,
      all_activityids: null,
      all_typologyids: null,
    };
  }
  query = {
    ...omitPositionUnlessNeeded(search, query, name === "areas"),
    ...getStartAreaQuery(search, name),
    ...getForcedInsuranceFlag(search),
  };
  return {
    ...adaptQueryToCart(search, criterion, query),
    ...(!criterion.overwriteAPI && additionalFetchParams[name as CatalogueEntity]),
    ...(name === "insurances" && isDoctorSelectedBeforeInsurance(search) && { insurance_showResources: 1 }),
  };
}

/** Returns the query for one level of a list with groups. */
export function createGroupedListQuery(search: Search, criterion: Criterion, entity: CatalogueEntity): QueryFields {
  const { name, keys, additionalFetchParams } = criterion;
  const isServiceList = name === "activities";
  const query = {
    ...search.searchObject.getFiltersToSearch(entityKeys(keys, entity), false, isServiceList),
    ...additionalFetchParams[entity],
  };
  const completeQuery = {
    ...omitPositionUnlessNeeded(search, query, isGroupedLocationCriterion(name)),
    ...getStartAreaQuery(search, name),
    ...(isServiceList && search.settings.includesBundles && { includeBundles: 1 }),
    ...getForcedInsuranceFlag(search),
  };
  return isServiceList ? withoutCartActivities(completeQuery) : completeQuery;
}

/** Returns the query for the services of a bundle. */
export function createBundleQuery(search: Search, activities: Criterion): QueryFields {
  const omittedKeys = entityKeys(activities.keys, "activities");
  const query = {
    ...search.searchObject.getFiltersToSearch(omittedKeys),
    ...activities.additionalFetchParams.activities,
    ...getForcedInsuranceFlag(search),
  };
  return omitKeys(withoutCartActivities(omitPositionUnlessNeeded(search, query, false)), ["bundle_activityid"]);
}
