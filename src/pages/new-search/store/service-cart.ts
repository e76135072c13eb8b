import { createServiceCartEntry, findGroupedItems } from "../criteria/auto-selection.ts";
import { MANUAL_CART } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/criterion-helpers.ts";
import { type GroupedItem, isGroupedItem, type ServiceReference } from "../criteria/criterion-types.ts";
import type { Search } from "./create-search.ts";
import { updateSearchObjectFromCriteria } from "./search-route.ts";
import {
  applyBookabilityVisibility,
  autoSelectCriterion,
  clearAndUpdateVisibility,
  clearCart,
  requireLocationForCart,
  resetLaterCriteria,
} from "./selection-updates.ts";

function updateSearchAfterCartChange(search: Search): void {
  search.dispatch({ type: "SET_PREFILLED_STATE", name: "activities", isPrefilled: false, unavailableSelection: null });
  requireLocationForCart(search);
  const { selected } = findCriterion(search.getState().criteria, "activities") ?? {};
  if (selected) applyBookabilityVisibility(search, "activities", selected);
  resetLaterCriteria(search, "activities");
  updateSearchObjectFromCriteria(search);
}

/** Adds a service to the cart. The first one starts a search for several services. */
export function addToCart(search: Search, service: GroupedItem): void {
  search.dispatch({ type: "SET_CART_MODE", payload: MANUAL_CART });
  search.dispatch({ type: "ADD_TO_CART", payload: createServiceCartEntry(service) });
  updateSearchAfterCartChange(search);
}

/** Removes a service from the cart. After the last one, no service is selected. */
export function deleteFromCart(search: Search, activityid: string): void {
  search.dispatch({ type: "DELETE_FROM_CART", activityid });
  const { criteria, multipleCart } = search.getState();
  const activities = findCriterion(criteria, "activities");
  const { selected, data } = activities ?? {};
  if (multipleCart.cart.length === 0) {
    clearServiceCriterion(search);
    return;
  }
  const [firstService] = findGroupedItems(data ?? [], multipleCart.cart);
  if (firstService && isGroupedItem(selected) && selected.subItem.id === activityid)
    autoSelectCriterion(search, "activities", firstService);
  updateSearchAfterCartChange(search);
}

/** Clears all services of the cart, or the bundle. */
export function clearServiceCriterion(search: Search): void {
  clearCart(search);
  clearAndUpdateVisibility(search, "activities");
  resetLaterCriteria(search, "activities");
  updateSearchObjectFromCriteria(search);
}

/** Selects the services from the URL or from before the list was fetched again, if the new list contains them. */
export function restoreManualCart(search: Search, services: ServiceReference[]): void {
  const { data } = findCriterion(search.getState().criteria, "activities") ?? {};
  const foundServices = findGroupedItems(data ?? [], services);
  const [firstService] = foundServices;
  if (!firstService) return;
  search.dispatch({ type: "RESTORE_MANUAL_CART", cart: foundServices.map(createServiceCartEntry) });
  requireLocationForCart(search);
  autoSelectCriterion(search, "activities", firstService);
}
