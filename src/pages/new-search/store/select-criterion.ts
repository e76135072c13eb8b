import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import { clearLatestRequestAlert } from "../../../scheduling/deferred/latest-request-alert.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import {
  findCriterion,
  getCriterionIndex,
  isLocationCriterion,
  reinsertionIndex,
} from "../criteria/criterion-helpers.ts";
import { isNoSelection, isPositionOrAddress, noSelectionItem } from "../criteria/criterion-items.ts";
import {
  type Criterion,
  type CriterionItem,
  type CriterionName,
  type CriterionSelection,
  isGroupedItem,
} from "../criteria/criterion-types.ts";
import type { Search } from "./create-search.ts";
import { updateSearchObjectFromCriteria } from "./search-route.ts";
import { selectBundleActivity } from "./select-bundle.ts";
import {
  applyBookabilityVisibility,
  clearAndUpdateVisibility,
  clearCart,
  clearLastBookedAreaForDoctor,
  clearSelection,
  formatSelectionTitle,
  resetLaterCriteria,
} from "./selection-updates.ts";

export interface SelectionOptions {
  /** Adds the location to the selected ones instead of replacing them. */
  insideCriterionCart?: boolean;
}

/** Selects an item for the user. The item `CRITERION_NO_SELECTION` clears the selection. */
export function selectCriterion(
  search: Search,
  name: CriterionName,
  selection: CriterionSelection,
  selectedTitle = formatSelectionTitle(selection),
  { insideCriterionCart = false }: SelectionOptions = {},
): void {
  const criterion = findCriterion(search.getState().criteria, name);
  if (!criterion) return;
  if (name === "activities" && isGroupedItem(selection) && selection.subItem.bundle_setid) {
    void selectBundleActivity(search, selection, selectedTitle);
    return;
  }
  clearLatestRequestAlert(search.KIV);
  AnalyticsSender.send(ANALYTICS_EVENTS.CRITERION_CHOSEN, { [name]: selectedTitle });
  if (name === "activities") clearCart(search);
  clearLastBookedAreaForDoctor(search, selection);
  if (isNoSelection(selection)) clearSelection(search, criterion);
  else if (name === "areas" && !isGroupedItem(selection)) {
    search.dispatch({ type: "INSERT_IN_CRITERION_CART", name, values: selection, insideCart: insideCriterionCart });
  }
  applyBookabilityVisibility(search, name, selection);
  if (name !== "areas" && !isNoSelection(selection)) {
    search.dispatch({ type: "SELECT", name, selected: selection, selectedTitle });
  }
  resetLaterCriteria(search, name);
  updateSearchObjectFromCriteria(search, isLocationCriterion(name) && search.hasListsForLocation);
}

/** Removes one of the selected locations. */
export function deleteFromCriterionCart(search: Search, area: CriterionItem): void {
  const name = "areas";
  search.dispatch({ type: "DELETE_FROM_CRITERION_CART", name, selected: area });
  const remainingArea = findCriterion(search.getState().criteria, name)?.cart[0];
  if (remainingArea) applyBookabilityVisibility(search, name, remainingArea);
  else clearAndUpdateVisibility(search, name);
  resetLaterCriteria(search, name);
  updateSearchObjectFromCriteria(search);
}

/**
 * Creates a separate criterion from a part of the combined criterion. Adds the item "no selection" if the criterion is
 * optional, because the lists of a combined criterion do not contain this item.
 */
function createUncombinedCriterion({ data, compulsory, labels, ...criterion }: Criterion): Criterion {
  const needsNoSelectionItem = !compulsory && !data?.some(isNoSelection);
  const noSelection = { ...noSelectionItem(labels.notCompulsoryPlaceholder), subData: [] };
  const nearbyItems = (data ?? []).filter(isPositionOrAddress);
  const otherItems = (data ?? []).filter((item) => !isPositionOrAddress(item));
  const allItems = needsNoSelectionItem && otherItems.length > 0 ? [...nearbyItems, noSelection, ...otherItems] : data;
  return { ...criterion, data: allItems, compulsory, labels, insideCombined: false };
}

/** Replaces the combined criterion by its two criteria. Returns false if there is no combined criterion. */
function splitCombinedCriterion(search: Search, name: CriterionName): boolean {
  const { criteria, criteriaSkeleton } = search.getState();
  const index = getCriterionIndex(criteria, COMBINED_CRITERION);
  const combinedCriteria = criteria[index]?.combinedCriteria ?? [];
  const selectedCriterion = combinedCriteria.find((criterion) => criterion.name === name);
  const otherCriterion = combinedCriteria.find((criterion) => criterion.name !== name);
  if (!selectedCriterion || !otherCriterion) return false;
  search.searchObject.set({ combinedEntity: name });
  search.dispatch({
    type: "REPLACE_CRITERION_AT_INDEX",
    index,
    criterion: createUncombinedCriterion(selectedCriterion),
  });
  search.dispatch({
    type: "ADD_CRITERION_AT_INDEX",
    index: reinsertionIndex(otherCriterion.name, name, index, search.getState().criteria, criteriaSkeleton),
    criterion: { ...otherCriterion, insideCombined: false, response: null, data: null, hasFetched: false },
  });
  return true;
}

/** Replaces the combined criterion by its two criteria, and selects an item in one of them. */
export function selectedCombinedCriterion(
  search: Search,
  name: CriterionName,
  selection: CriterionSelection,
  selectedTitle = formatSelectionTitle(selection),
): void {
  if (isNoSelection(selection) || !splitCombinedCriterion(search, name)) return;
  selectCriterion(search, name, selection, selectedTitle);
}

/**
 * Opens the address field in place of the combined criterion. Nothing is selected until the operator has entered an
 * address.
 */
export function openAddressInput(search: Search, name: CriterionName): void {
  search.shouldOpenAddressInput = true;
  if (splitCombinedCriterion(search, name)) updateSearchObjectFromCriteria(search);
}
