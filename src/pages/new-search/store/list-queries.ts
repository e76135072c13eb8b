import type { Id } from "../../../core/envelope.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { isNoSelection } from "../criteria/items.ts";
import {
  entityKeys,
  findCriterion,
  isGroupedLocation,
  isLocation,
  locationIn,
  positionOf,
  searchObjectKeys,
  withoutCartActivities,
  withoutCoordinates,
  withoutSingleActivity,
} from "../criteria/keys.ts";
import { waitingFields } from "../criteria/search-fields.ts";
import type { Criterion, CriterionName, Entity } from "../criteria/types.ts";
import { isSuggested } from "../criteria/wizard.ts";
import type { Search } from "./search.ts";

type Query = Record<string, unknown>;

/** The lists are not narrowed by where the patient is. */
const placed = ({ settings }: Search, query: Query, isPlaceList: boolean): Query =>
  settings.narrowsByPosition && !isPlaceList ? query : withoutCoordinates(query);

const fixedInsurance = ({ settings }: Search) => settings.hasInsuranceInAddress && { prefiltered_insurance: 1 };

/** For several services at once the places and insurances have to fit all of them. */
function forCart({ searchObject, getState }: Search, { name }: Criterion, query: Query): Query {
  const { criteria, multipleCart } = getState();
  const { length } = multipleCart.cart;
  if (length === 1) return withoutCartActivities(query);
  const isAfter = positionOf(criteria, name) > positionOf(criteria, "activities");
  const isCommon = length > 1 && isAfter && (name === "areas" || name === "insurances");
  return isCommon ? withoutSingleActivity(query, searchObject.get("all_activityids")) : query;
}

/** Whoever has chosen a doctor first has no use for an insurance that leaves the doctor to the clinic. */
function beginsWithDoctor({ getState }: Search): boolean {
  const { criteria } = getState();
  const { selected } = findCriterion(criteria, "resources") ?? {};
  const isFirst = positionOf(criteria, "resources") < positionOf(criteria, "insurances");
  return isFirst && Boolean(selected && !isNoSelection(selected));
}

const BEGINNINGS = [
  "typologyid",
  "activityid",
  "all_activityids",
  "bundle_activityid",
  "resourceid",
  "resource_consumerid",
];

/** Whoever has begun at a place is offered what it has, until the place itself is asked for. */
export function begunAt({ getState, settings, beginsAtPlace }: Search, name: CriterionName): Query {
  if (!beginsAtPlace) return {};
  const { criteria, originalQuery } = getState();
  const place = locationIn(criteria);
  const hasOther = BEGINNINGS.some((field) => !realEmpty(originalQuery.querystring[field]));
  if (!place || hasOther || isLocation(name) || isSuggested(place, settings)) return {};
  const { areaid } = waitingFields(place);
  return realEmpty(areaid) ? {} : { areaid };
}

/** What a one-level list is asked for: everything chosen so far but its own answer. */
export function oneLevelQuery(search: Search, criterion: Criterion): Query {
  const { name, keys, additionalFetchParams } = criterion;
  const { searchObject } = search;
  // Until a service is chosen, the doctors are those for anything that the prescription covers.
  const isForPrescribed = name === "resources" && realEmpty(searchObject.get("activityid"));
  let query = searchObject.getFiltersToSearch([...searchObjectKeys(keys), "all_typologyids"], false, isForPrescribed);
  const nominal = query.bundle_nominal_search_for as Id | undefined;
  if (name === "resources" && nominal) {
    const none = { activityTitle: null, typologyTitle: null, typologyid: null };
    query = { ...query, ...none, activityid: nominal, all_activityids: null, all_typologyids: null };
  }
  query = { ...placed(search, query, name === "areas"), ...begunAt(search, name), ...fixedInsurance(search) };
  return {
    ...forCart(search, criterion, query),
    ...(!criterion.overwriteAPI && additionalFetchParams[name as Entity]),
    ...(name === "insurances" && beginsWithDoctor(search) && { insurance_showResources: 1 }),
  };
}

/** The same for one level of a two-level list. */
export function levelQuery(search: Search, criterion: Criterion, entity: Entity): Query {
  const { name, keys, additionalFetchParams } = criterion;
  const isServices = name === "activities";
  const query = {
    ...search.searchObject.getFiltersToSearch(entityKeys(keys, entity), false, isServices),
    ...additionalFetchParams[entity],
  };
  const complete = {
    ...placed(search, query, isGroupedLocation(name)),
    ...begunAt(search, name),
    ...(isServices && search.settings.includesBundles && { includeBundles: 1 }),
    ...fixedInsurance(search),
  };
  return isServices ? withoutCartActivities(complete) : complete;
}

/** What the contents of a set of services are asked for. */
export function bundleQuery(search: Search, activities: Criterion): Query {
  const leftOut = entityKeys(activities.keys, "activities");
  const query = {
    ...search.searchObject.getFiltersToSearch(leftOut),
    ...activities.additionalFetchParams.activities,
    ...fixedInsurance(search),
  };
  return omitKeys(withoutCartActivities(placed(search, query, false)), ["bundle_activityid"]);
}
