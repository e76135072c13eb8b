import { isDeclined } from "../criteria/auto-choice.ts";
import { BUNDLE_CART, COMBINED_CRITERION, ELSEWHERE_THAN } from "../criteria/constants.ts";
import { noSelectionItem, pairTitle, placeholderTitle } from "../criteria/items.ts";
import { findCriterion, hasSeveralServices, locationIn, positionOf } from "../criteria/keys.ts";
import { type Criterion, type CriterionName, type Item, isPair, type Selection } from "../criteria/types.ts";
import { visibilityChanges } from "../criteria/visibility.ts";
import { isLastPlace } from "../criteria/wizard.ts";
import { updateSearchObjectFromCriteria } from "./route.ts";
import type { Search } from "./search.ts";

export const titleOf = (selection: Selection): string =>
  isPair(selection) ? pairTitle(selection.item, selection.subItem) : selection.title;

/** Shows and hides what the answer makes sensible or pointless. */
export function applyBookabilityVisibility(search: Search, name: CriterionName, selection: Selection): void {
  const { lastArea } = search.settings;
  for (const change of visibilityChanges({ ...search.getState(), lastArea }, name, selection)) search.dispatch(change);
}

export function clear(search: Search, criterion: Criterion): void {
  const { name } = criterion;
  const type = name === COMBINED_CRITERION ? "CLEAR_COMBINED_SELECTION" : "CLEAR_SELECTION";
  search.dispatch({ type, name, selectedTitle: placeholderTitle(criterion) });
}

/** Takes the answer back and shows what it had hidden. */
export function clearCriterion(search: Search, name: CriterionName): void {
  const criterion = findCriterion(search.getState().criteria, name);
  if (!criterion) return;
  clear(search, criterion);
  applyBookabilityVisibility(search, name, noSelectionItem(""));
}

/** Whoever wants a doctor of another place has never chosen that of the last visit. */
export function leaveLastPlace(search: Search, selection: Selection): void {
  const place = locationIn(search.getState().criteria);
  const isElsewhere = !isPair(selection) && selection.raw?.[ELSEWHERE_THAN];
  if (place && isElsewhere && isLastPlace(place, search.settings)) clearCriterion(search, place.name);
}

/** Several services can only be found at a place that the patient names, where places are asked for after them. */
export function requireLocationForCart({ settings, dispatch, getState }: Search): void {
  const { criteria, multipleCart } = getState();
  const location = locationIn(criteria);
  if (!location) return;
  const isAfter = positionOf(criteria, "activities") < positionOf(criteria, location.name);
  const compulsory = (isAfter && hasSeveralServices(multipleCart)) || settings.isCompulsory("areas");
  dispatch({ type: "SET_COMPULSORY", name: location.name, compulsory });
}

/** Nothing of several services, or of a set, may stay for the next search. */
export function emptyCart(search: Search): void {
  if (search.getState().multipleCart.mode === null) return;
  search.dispatch({ type: "ERASE_CART" });
  search.dispatch({ type: "SET_CART_MODE", payload: null });
  search.dispatch({ type: "CLEAN_BUNDLE" });
  requireLocationForCart(search);
}

/** Keeps an answer until the list has come again, which then still may hold it. */
function keepAnswer({ dispatch, getState }: Search, criterion: Criterion): void {
  const { name, selected, selectedTitle, cart, labels, isFilledIn, missed } = criterion;
  const isOwn = !missed && !isFilledIn;
  if (missed) dispatch({ type: "SAVE_PREV_SELECTION", name, selected: missed });
  if (isOwn && isDeclined(criterion)) {
    dispatch({ type: "SAVE_PREV_SELECTION", name, selected: noSelectionItem(labels.notCompulsoryPlaceholder) });
  }
  if (isOwn && selected) dispatch({ type: "SAVE_PREV_SELECTION", name, selected, selectedTitle });
  if (isOwn && cart.length > 0) dispatch({ type: "SAVE_PREV_SELECTION_CRITERION_CART", name, values: cart });
  const { multipleCart, bundle } = getState();
  const services = (missed && "item" in missed && missed.services) || multipleCart.cart;
  if (name !== "activities" || services.length === 0) return;
  if (multipleCart.mode === BUNDLE_CART && bundle) {
    dispatch({ type: "SAVE_PREV_SELECTION_BUNDLE_ID", name, id: bundle.activityid });
  } else dispatch({ type: "SAVE_PREV_SELECTION_CART", name, prevSelectionCart: services });
}

/** The later questions are asked again: their lists depend on this answer. */
export function resetLaterCriteria(search: Search, name: CriterionName): void {
  const { criteria } = search.getState();
  for (const later of criteria.slice(positionOf(criteria, name) + 1)) {
    keepAnswer(search, later);
    if (later.name === "activities") emptyCart(search);
    clear(search, later);
    search.dispatch({ type: "CLEAR_RESPONSE", name: later.name });
  }
}

/** The page's own answer, when there is only one, or when the person has given it before. */
export function autoSelectCriterion(search: Search, name: CriterionName, selected: Selection): void {
  leaveLastPlace(search, selected);
  applyBookabilityVisibility(search, name, selected);
  search.dispatch({ type: "AUTO_SELECT", name, selected, selectedTitle: titleOf(selected) });
  updateSearchObjectFromCriteria(search);
}

export function autoSelectCriterionCart(search: Search, areas: Item[]): void {
  search.dispatch({ type: "AUTO_SELECT_CART", name: "areas", cartValue: areas });
  if (areas[0]) applyBookabilityVisibility(search, "areas", areas[0]);
  updateSearchObjectFromCriteria(search);
}
