import { findPairs, toCartEntry } from "../criteria/auto-choice.ts";
import { MANUAL_CART } from "../criteria/constants.ts";
import { findCriterion, locationIn, positionOf } from "../criteria/keys.ts";
import { type CartPair, isPair, type PairChoice } from "../criteria/types.ts";
import { updateSearchObjectFromCriteria } from "./route.ts";
import type { Search } from "./search.ts";
import { applyBookabilityVisibility, autoSelectCriterion, clearCriterion, resetLaterCriteria } from "./selection.ts";

/** Several services can only be found at a place that the patient names, as soon as places are asked for after them. */
export function requireLocationForCart({ dispatch, getState }: Search): void {
  const { criteria } = getState();
  const location = locationIn(criteria);
  if (location && positionOf(criteria, "activities") < positionOf(criteria, location.name)) {
    dispatch({ type: "SET_COMPULSORY", name: location.name, compulsory: true });
  }
}

export function resetLocationCompulsory({ settings, dispatch, getState }: Search): void {
  const location = locationIn(getState().criteria);
  if (location) dispatch({ type: "SET_COMPULSORY", name: location.name, compulsory: settings.isCompulsory("areas") });
}

/** Nothing of several services, or of a set, may stay for the next search. */
export function emptyCart(search: Search): void {
  if (search.getState().multipleCart.cart.length === 0 && !search.getState().bundle) return;
  search.dispatch({ type: "ERASE_CART" });
  search.dispatch({ type: "SET_CART_MODE", payload: null });
  search.dispatch({ type: "CLEAN_BUNDLE" });
  resetLocationCompulsory(search);
}

function cartChanged(search: Search): void {
  const { selected } = findCriterion(search.getState().criteria, "activities") ?? {};
  if (selected) applyBookabilityVisibility(search, "activities", selected);
  resetLaterCriteria(search, "activities");
  updateSearchObjectFromCriteria(search);
}

/** Begins a search for several services with the one that is chosen, or adds one to them. */
export function addToCart(search: Search, pair: PairChoice): void {
  search.dispatch({ type: "SET_CART_MODE", payload: MANUAL_CART });
  search.dispatch({ type: "ADD_TO_CART", payload: toCartEntry(pair) });
  requireLocationForCart(search);
  cartChanged(search);
}

/** Takes a service out of the several; with the last one the question is open again. */
export function deleteFromCart(search: Search, activityid: string): void {
  search.dispatch({ type: "DELETE_FROM_CART", activityid });
  const { criteria, multipleCart } = search.getState();
  const activities = findCriterion(criteria, "activities");
  const { selected, data } = activities ?? {};
  if (multipleCart.cart.length === 0) {
    removeCart(search);
    return;
  }
  const [first] = findPairs(data ?? [], multipleCart.cart);
  if (first && isPair(selected) && selected.subItem.id === activityid) autoSelectCriterion(search, "activities", first);
  cartChanged(search);
}

/** Takes back all services of the cart, or the set. */
export function removeCart(search: Search): void {
  emptyCart(search);
  clearCriterion(search, "activities");
  resetLaterCriteria(search, "activities");
  updateSearchObjectFromCriteria(search);
}

/** Brings back the services that were chosen before the list was asked for again. */
export function restoreManualCart(search: Search, pairs: CartPair[]): void {
  const { data } = findCriterion(search.getState().criteria, "activities") ?? {};
  const found = findPairs(data ?? [], pairs);
  const [first] = found;
  if (!first) return;
  search.dispatch({ type: "RESTORE_MANUAL_CART", cart: found.map(toCartEntry) });
  requireLocationForCart(search);
  autoSelectCriterion(search, "activities", first);
}
