import { findPairs, toCartEntry } from "../criteria/auto-choice.ts";
import { MANUAL_CART } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/keys.ts";
import { type CartPair, isPair, type PairChoice } from "../criteria/types.ts";
import {
  applyBookabilityVisibility,
  autoSelectCriterion,
  clearCriterion,
  emptyCart,
  requireLocationForCart,
  resetLaterCriteria,
} from "./answers.ts";
import { updateSearchObjectFromCriteria } from "./route.ts";
import type { Search } from "./search.ts";

function cartChanged(search: Search): void {
  search.dispatch({ type: "NOTE_OWN_ANSWER", name: "activities", isFilledIn: false, missed: null });
  requireLocationForCart(search);
  const { selected } = findCriterion(search.getState().criteria, "activities") ?? {};
  if (selected) applyBookabilityVisibility(search, "activities", selected);
  resetLaterCriteria(search, "activities");
  updateSearchObjectFromCriteria(search);
}

/** Begins a search for several services with the one that is chosen, or adds one to them. */
export function addToCart(search: Search, pair: PairChoice): void {
  search.dispatch({ type: "SET_CART_MODE", payload: MANUAL_CART });
  search.dispatch({ type: "ADD_TO_CART", payload: toCartEntry(pair) });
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
