import { omitKeys } from "../../../utilities/record-keys.ts";
import {
  BOOKABILITY_DEFERRED_EMAIL,
  BOOKABILITY_DEFERRED_EMAIL_OTHER,
  BOOKABILITY_DEFERRED_LINK,
  BOOKABILITY_NOT_BOOKABLE,
  BUNDLE_CART,
} from "./constants.ts";
import type { Criterion, CriterionKey, CriterionName, Entity, LocationName, MultipleCart } from "./types.ts";

type Query = Record<string, unknown>;

export const searchObjectKeys = (keys: CriterionKey[]): string[] =>
  keys.filter((key) => key.useInSearchObject).map((key) => key.key_logic);

export const entityKeys = (keys: CriterionKey[], entity: Entity): string[] =>
  keys.filter((key) => key.key_entity === entity).map((key) => key.key_logic);

const identifyingField = (name: CriterionName) =>
  name === "dates" ? "start_date" : name === "times" ? "minTime" : "id";

/** Field under which the search carries the criterion's answer; for a two-level criterion that of the given level. */
export const idKeyLogic = (name: CriterionName, keys: CriterionKey[], entity?: Entity): string =>
  keys.find(
    (key) =>
      key.useInSearchObject &&
      key.key_ui === identifyingField(name) &&
      (entity === undefined || key.key_entity === entity),
  )?.key_logic ?? "";

export const isDeferredBookability = (code: unknown): boolean =>
  code === BOOKABILITY_DEFERRED_EMAIL ||
  code === BOOKABILITY_DEFERRED_LINK ||
  code === BOOKABILITY_DEFERRED_EMAIL_OTHER;

export const isBookable = (code: unknown): boolean => code !== BOOKABILITY_NOT_BOOKABLE;

/** Free times can be looked for. */
export const hasFreeTimes = (code: unknown): boolean => isBookable(code) && !isDeferredBookability(code);

/** A set counts as several whatever it holds; one service left of several is searched like any other. */
export const hasSeveralServices = ({ cart, mode }: MultipleCart): boolean =>
  cart.length > (mode === BUNDLE_CART ? 0 : 1);

const locationNames: readonly string[] = ["areas", "provinces_areas", "regions_areas"] satisfies LocationName[];
export const isLocation = (name: string): name is LocationName => locationNames.includes(name);
/** Places by province or region. */
export const isGroupedLocation = (name: string): boolean => isLocation(name) && name !== "areas";

/** The location criterion of a list, which has one at most. */
export const locationIn = (criteria: readonly Criterion[]): Criterion | undefined =>
  criteria.find(({ name }) => isLocation(name));

export const findCriterion = (criteria: readonly Criterion[], name: string): Criterion | undefined =>
  criteria.find((one) => one.name === name);

export const isAnswered = ({ name, selected, cart }: Criterion): boolean =>
  name === "areas" ? cart.length > 0 : selected !== null;

export const positionOf = (criteria: readonly Criterion[], name: string): number =>
  criteria.findIndex((one) => one.name === name);

export const withoutCoordinates = (query: Query): Query => ({
  ...query,
  ...(query.latitude ? { latitude: "" } : {}),
  ...(query.longitude ? { longitude: "" } : {}),
});

/** Asks for what fits all services of the cart, instead of the one chosen last. */
export const withoutSingleActivity = (query: Query, allActivityids: unknown): Query => ({
  ...omitKeys(query, ["typologyid", "typologyTitle", "activityid", "activityTitle"]),
  all_activityids: allActivityids,
});

export const withoutCartActivities = (query: Query): Query =>
  omitKeys(query, ["all_typologyids", "all_activityids", "bundle_nominal_search_for"]);

/** Where the other criterion of a combined one comes in when the patient has chosen in one of them. */
export function reinsertionIndex(
  other: CriterionName,
  chosen: CriterionName,
  combinedIndex: number,
  criteria: readonly Criterion[],
  skeleton: readonly CriterionName[],
): number {
  if (other === "activities") return criteria[1]?.name === "insurances" ? 2 : combinedIndex + 1;
  const index = skeleton.indexOf(other);
  return index > combinedIndex ? index : skeleton.indexOf(chosen);
}
