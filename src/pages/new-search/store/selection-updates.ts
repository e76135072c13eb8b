import { hasDeclinedSuggestion } from "../criteria/auto-selection.ts";
import { BUNDLE_CART, COMBINED_CRITERION, WORKS_ELSEWHERE_FIELD } from "../criteria/constants.ts";
import {
  findCriterion,
  findLocationCriterion,
  getCriterionIndex,
  hasMultipleServices,
} from "../criteria/criterion-helpers.ts";
import { getGroupedTitle, noSelectionItem, placeholderTitle } from "../criteria/criterion-items.ts";
import {
  type Criterion,
  type CriterionItem,
  type CriterionName,
  type CriterionSelection,
  isGroupedItem,
} from "../criteria/criterion-types.ts";
import { getVisibilityChanges } from "../criteria/visibility-changes.ts";
import { isLastBookedAreaAutoSelected } from "../criteria/wizard-state.ts";
import type { Search } from "./create-search.ts";
import { updateSearchObjectFromCriteria } from "./search-route.ts";

export const formatSelectionTitle = (selection: CriterionSelection): string =>
  isGroupedItem(selection) ? getGroupedTitle(selection.item, selection.subItem) : selection.title;

/** Shows and hides the other criteria that depend on this selection. */
export function applyBookabilityVisibility(search: Search, name: CriterionName, selection: CriterionSelection): void {
  const { lastBookedArea } = search.settings;
  for (const action of getVisibilityChanges({ ...search.getState(), lastBookedArea }, name, selection))
    search.dispatch(action);
}

export function clearSelection(search: Search, criterion: Criterion): void {
  const { name } = criterion;
  const type = name === COMBINED_CRITERION ? "CLEAR_COMBINED_SELECTION" : "CLEAR_SELECTION";
  search.dispatch({ type, name, selectedTitle: placeholderTitle(criterion) });
}

/** Clears the selection and shows the criteria that it had hidden. */
export function clearAndUpdateVisibility(search: Search, name: CriterionName): void {
  const criterion = findCriterion(search.getState().criteria, name);
  if (!criterion) return;
  clearSelection(search, criterion);
  applyBookabilityVisibility(search, name, noSelectionItem(""));
}

/**
 * Clears the location of the last appointment if the user selects a doctor who does not work there. The app had only
 * suggested that location.
 */
export function clearLastBookedAreaForDoctor(search: Search, selection: CriterionSelection): void {
  const location = findLocationCriterion(search.getState().criteria);
  const worksElsewhere = !isGroupedItem(selection) && selection.raw?.[WORKS_ELSEWHERE_FIELD];
  if (location && worksElsewhere && isLastBookedAreaAutoSelected(location, search.settings))
    clearAndUpdateVisibility(search, location.name);
}

/**
 * Makes the location compulsory if several services are searched and the location comes after them. Otherwise the
 * platform finds no slots.
 */
export function requireLocationForCart({ settings, dispatch, getState }: Search): void {
  const { criteria, multipleCart } = getState();
  const location = findLocationCriterion(criteria);
  if (!location) return;
  const isAfter = getCriterionIndex(criteria, "activities") < getCriterionIndex(criteria, location.name);
  const compulsory = (isAfter && hasMultipleServices(multipleCart)) || settings.isCompulsory("areas");
  dispatch({ type: "SET_COMPULSORY", name: location.name, compulsory });
}

/** Clears the services of the cart or bundle, so that the next search does not contain them. */
export function clearCart(search: Search): void {
  if (search.getState().multipleCart.mode === null) return;
  search.dispatch({ type: "ERASE_CART" });
  search.dispatch({ type: "SET_CART_MODE", payload: null });
  search.dispatch({ type: "CLEAN_BUNDLE" });
  requireLocationForCart(search);
}

/**
 * Copies what the user wants to `prevSelection`, so that the app can select it again if the new list contains it.
 * Leaves out items that the app has selected instead.
 */
function setPreviousSelection({ dispatch, getState }: Search, criterion: Criterion): void {
  const { name, selected, selectedTitle, cart, labels, isPrefilled, unavailableSelection } = criterion;
  const isChosenByUser = !unavailableSelection && !isPrefilled;
  if (unavailableSelection) dispatch({ type: "SAVE_PREV_SELECTION", name, selected: unavailableSelection });
  if (isChosenByUser && hasDeclinedSuggestion(criterion)) {
    dispatch({ type: "SAVE_PREV_SELECTION", name, selected: noSelectionItem(labels.notCompulsoryPlaceholder) });
  }
  if (isChosenByUser && selected) dispatch({ type: "SAVE_PREV_SELECTION", name, selected, selectedTitle });
  if (isChosenByUser && cart.length > 0) dispatch({ type: "SAVE_PREV_SELECTION_CRITERION_CART", name, values: cart });
  const { multipleCart, bundle } = getState();
  const services =
    (unavailableSelection && "item" in unavailableSelection && unavailableSelection.services) || multipleCart.cart;
  if (name !== "activities" || services.length === 0) return;
  if (multipleCart.mode === BUNDLE_CART && bundle) {
    dispatch({ type: "SAVE_PREV_SELECTION_BUNDLE_ID", name, id: bundle.activityid });
  } else dispatch({ type: "SAVE_PREV_SELECTION_CART", name, prevSelectionCart: services });
}

/**
 * Clears the criteria after this one and their lists, because the lists depend on this selection. The page then fetches
 * the lists again.
 */
export function resetLaterCriteria(search: Search, name: CriterionName): void {
  const { criteria } = search.getState();
  for (const laterCriterion of criteria.slice(getCriterionIndex(criteria, name) + 1)) {
    setPreviousSelection(search, laterCriterion);
    if (laterCriterion.name === "activities") clearCart(search);
    clearSelection(search, laterCriterion);
    search.dispatch({ type: "CLEAR_RESPONSE", name: laterCriterion.name });
  }
}

/** Selects an item without the user, such as the only one or the one that the user had selected before. */
export function autoSelectCriterion(search: Search, name: CriterionName, selected: CriterionSelection): void {
  clearLastBookedAreaForDoctor(search, selected);
  applyBookabilityVisibility(search, name, selected);
  search.dispatch({ type: "AUTO_SELECT", name, selected, selectedTitle: formatSelectionTitle(selected) });
  updateSearchObjectFromCriteria(search);
}

export function autoSelectCriterionCart(search: Search, areas: CriterionItem[]): void {
  search.dispatch({ type: "AUTO_SELECT_CART", name: "areas", cartValue: areas });
  if (areas[0]) applyBookabilityVisibility(search, "areas", areas[0]);
  updateSearchObjectFromCriteria(search);
}
