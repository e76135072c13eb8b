import { omitKeys } from "../../../utilities/record-keys.ts";
import {
  BOOKABILITY_DEFERRED_EMAIL,
  BOOKABILITY_DEFERRED_EMAIL_OTHER,
  BOOKABILITY_DEFERRED_LINK,
  BOOKABILITY_NOT_BOOKABLE,
  BUNDLE_CART,
} from "./constants.ts";
import type {
  CatalogueEntity,
  Criterion,
  CriterionFieldMapping,
  CriterionName,
  LocationCriterionName,
  MultipleCart,
} from "./criterion-types.ts";

type QueryFields = Record<string, unknown>;

export const searchObjectKeys = (keys: CriterionFieldMapping[]): string[] =>
  keys.filter((key) => key.useInSearchObject).map((key) => key.key_logic);

export const entityKeys = (keys: CriterionFieldMapping[], entity: CatalogueEntity): string[] =>
  keys.filter((key) => key.key_entity === entity).map((key) => key.key_logic);

const getItemIdField = (name: CriterionName) => (name === "dates" ? "start_date" : name === "times" ? "minTime" : "id");

/**
 * Returns the name of the search field for the id of the selected item, such as `areaid`. For a list with groups,
 * `entity` chooses the level.
 */
export const idKeyLogic = (name: CriterionName, keys: CriterionFieldMapping[], entity?: CatalogueEntity): string =>
  keys.find(
    (key) =>
      key.useInSearchObject &&
      key.key_ui === getItemIdField(name) &&
      (entity === undefined || key.key_entity === entity),
  )?.key_logic ?? "";

export const isDeferredBookability = (code: unknown): boolean =>
  code === BOOKABILITY_DEFERRED_EMAIL ||
  code === BOOKABILITY_DEFERRED_LINK ||
  code === BOOKABILITY_DEFERRED_EMAIL_OTHER;

export const isBookable = (code: unknown): boolean => code !== BOOKABILITY_NOT_BOOKABLE;

/** True if the patient chooses a slot, instead of sending a request to the clinic. */
export const canChooseSlot = (code: unknown): boolean => isBookable(code) && !isDeferredBookability(code);

/**
 * True if several services are searched together. A bundle always counts as several, and a cart with one service does
 * not.
 */
export const hasMultipleServices = ({ cart, mode }: MultipleCart): boolean =>
  cart.length > (mode === BUNDLE_CART ? 0 : 1);

const LOCATION_CRITERION_NAMES: readonly string[] = [
  "areas",
  "provinces_areas",
  "regions_areas",
] satisfies LocationCriterionName[];
export const isLocationCriterion = (name: string): name is LocationCriterionName =>
  LOCATION_CRITERION_NAMES.includes(name);
/** True if the locations are grouped by province or region. */
export const isGroupedLocationCriterion = (name: string): boolean => isLocationCriterion(name) && name !== "areas";

/**
 * Returns the location criterion. A search has one at most. Returns undefined while it is part of a combined criterion.
 */
export const findLocationCriterion = (criteria: readonly Criterion[]): Criterion | undefined =>
  criteria.find(({ name }) => isLocationCriterion(name));

export const findCriterion = (criteria: readonly Criterion[], name: string): Criterion | undefined =>
  criteria.find((criterion) => criterion.name === name);

export const hasSelection = ({ name, selected, cart }: Criterion): boolean =>
  name === "areas" ? cart.length > 0 : selected !== null;

export const getCriterionIndex = (criteria: readonly Criterion[], name: string): number =>
  criteria.findIndex((criterion) => criterion.name === name);

export const withoutCoordinates = (query: QueryFields): QueryFields => ({
  ...query,
  ...(query.latitude ? { latitude: "" } : {}),
  ...(query.longitude ? { longitude: "" } : {}),
});

/** Replaces the selected service by all services of the cart, so that the list fits all of them. */
export const withoutSingleActivity = (query: QueryFields, allActivityids: unknown): QueryFields => ({
  ...omitKeys(query, ["typologyid", "typologyTitle", "activityid", "activityTitle"]),
  all_activityids: allActivityids,
});

export const withoutCartActivities = (query: QueryFields): QueryFields =>
  omitKeys(query, ["all_typologyids", "all_activityids", "bundle_nominal_search_for"]);

/**
 * Returns the index for the second criterion when a combined criterion is split in two. The first one takes the
 * combined criterion's position.
 */
export function reinsertionIndex(
  otherName: CriterionName,
  selectedName: CriterionName,
  combinedIndex: number,
  criteria: readonly Criterion[],
  skeleton: readonly CriterionName[],
): number {
  if (otherName === "activities") return criteria[1]?.name === "insurances" ? 2 : combinedIndex + 1;
  const index = skeleton.indexOf(otherName);
  return index > combinedIndex ? index : skeleton.indexOf(selectedName);
}
