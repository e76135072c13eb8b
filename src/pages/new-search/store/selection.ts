import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { BUNDLE_CART, COMBINED_CRITERION } from "../criteria/constants.ts";
import { isNoSelection, pairTitle, placeholderTitle } from "../criteria/items.ts";
import { findCriterion, positionOf, reinsertionIndex } from "../criteria/keys.ts";
import { type Criterion, type CriterionName, type Item, isPair, type Selection } from "../criteria/types.ts";
import { visibilityChanges } from "../criteria/visibility.ts";
import { selectBundleActivity } from "./bundles.ts";
import { emptyCart } from "./carts.ts";
import { updateSearchObjectFromCriteria } from "./route.ts";
import type { Search } from "./search.ts";

export const titleOf = (selection: Selection): string =>
  isPair(selection) ? pairTitle(selection.item, selection.subItem) : selection.title;

/** Shows and hides what the answer makes sensible or pointless, for the pages after this one as well. */
export function applyBookabilityVisibility(search: Search, name: CriterionName, selection: Selection): void {
  for (const change of visibilityChanges(search.getState(), name, selection)) {
    search.dispatch(change);
    const isShown = change.type === "SHOW_CRITERION";
    if (!isShown && change.type !== "HIDE_CRITERION") continue;
    if (change.name === "resources" || change.name === "areas") {
      search.KIV.forceSearchEntitiesVisibility(change.name, isShown ? 1 : 0);
    }
  }
}

function clear(search: Search, criterion: Criterion): void {
  const { name } = criterion;
  const type = name === COMBINED_CRITERION ? "CLEAR_COMBINED_SELECTION" : "CLEAR_SELECTION";
  search.dispatch({ type, name, selectedTitle: placeholderTitle(criterion) });
}

/** Keeps an answer until the list has come again, which then still may hold it. */
function keepAnswer({ dispatch, getState }: Search, { name, selected, selectedTitle, cart }: Criterion): void {
  if (selected) dispatch({ type: "SAVE_PREV_SELECTION", name, selected, selectedTitle });
  if (cart.length > 0) dispatch({ type: "SAVE_PREV_SELECTION_CRITERION_CART", name, values: cart });
  const { multipleCart, bundle } = getState();
  if (name !== "activities" || multipleCart.cart.length === 0) return;
  if (multipleCart.mode === BUNDLE_CART && bundle) {
    dispatch({ type: "SAVE_PREV_SELECTION_BUNDLE_ID", name, id: bundle.activityid });
  } else {
    const pairs = multipleCart.cart.map(({ typologyid, activityid }) => ({ typologyid, activityid }));
    dispatch({ type: "SAVE_PREV_SELECTION_CART", name, prevSelectionCart: pairs });
  }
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

export interface ChoiceOptions {
  /** Adds the place to those already chosen, instead of replacing them. */
  insideCriterionCart?: boolean;
}

/** A person's answer. The entry `CRITERION_NO_SELECTION` takes the answer back. */
export function selectCriterion(
  search: Search,
  name: CriterionName,
  selection: Selection,
  selectedTitle = titleOf(selection),
  { insideCriterionCart = false }: ChoiceOptions = {},
): void {
  const criterion = findCriterion(search.getState().criteria, name);
  if (!criterion) return;
  if (name === "activities" && isPair(selection) && selection.subItem.bundle_setid) {
    void selectBundleActivity(search, selection, selectedTitle);
    return;
  }
  AnalyticsSender.send(analyticsEvents.CRITERION_CHOSEN, { [name]: selectedTitle });
  if (name === "activities") emptyCart(search);
  if (isNoSelection(selection)) clear(search, criterion);
  else if (name === "areas" && !isPair(selection)) {
    search.dispatch({ type: "INSERT_IN_CRITERION_CART", name, values: selection, insideCart: insideCriterionCart });
  }
  applyBookabilityVisibility(search, name, selection);
  if (name !== "areas" && !isNoSelection(selection)) {
    search.dispatch({ type: "SELECT", name, selected: selection, selectedTitle });
  }
  resetLaterCriteria(search, name);
  updateSearchObjectFromCriteria(search);
}

/** The page's own answer, when there is only one, or when the person has given it before. */
export function autoSelectCriterion(search: Search, name: CriterionName, selected: Selection): void {
  applyBookabilityVisibility(search, name, selected);
  search.dispatch({ type: "AUTO_SELECT", name, selected, selectedTitle: titleOf(selected) });
  updateSearchObjectFromCriteria(search);
}

export function autoSelectCriterionCart(search: Search, areas: Item[]): void {
  search.dispatch({ type: "AUTO_SELECT_CART", name: "areas", cartValue: areas });
  if (areas[0]) applyBookabilityVisibility(search, "areas", areas[0]);
  updateSearchObjectFromCriteria(search);
}

/** Takes a place out of those chosen. */
export function deleteFromCriterionCart(search: Search, area: Item): void {
  const name = "areas";
  search.dispatch({ type: "DELETE_FROM_CRITERION_CART", name, selected: area });
  const left = findCriterion(search.getState().criteria, name)?.cart[0];
  if (left) applyBookabilityVisibility(search, name, left);
  else clearCriterion(search, name);
  resetLaterCriteria(search, name);
  updateSearchObjectFromCriteria(search);
}

/** Takes the answer back and shows what it had hidden. */
export function clearCriterion(search: Search, name: CriterionName): void {
  const criterion = findCriterion(search.getState().criteria, name);
  if (!criterion) return;
  clear(search, criterion);
  applyBookabilityVisibility(search, name, { id: "CRITERION_NO_SELECTION", title: "" });
}

/** An answer given in the box for two criteria, which gives way to the two. */
export function selectedCombinedCriterion(
  search: Search,
  name: CriterionName,
  selection: Selection,
  selectedTitle = titleOf(selection),
): void {
  const { criteria, criteriaSkeleton } = search.getState();
  const index = positionOf(criteria, COMBINED_CRITERION);
  const inner = criteria[index]?.combinedCriteria ?? [];
  const chosen = inner.find((one) => one.name === name);
  const other = inner.find((one) => one.name !== name);
  if (isNoSelection(selection) || !chosen || !other) return;
  search.searchObject.set({ combinedEntity: name });
  search.dispatch({ type: "REPLACE_CRITERION_AT_INDEX", index, criterion: { ...chosen, insideCombined: false } });
  search.dispatch({
    type: "ADD_CRITERION_AT_INDEX",
    index: reinsertionIndex(other.name, name, index, search.getState().criteria, criteriaSkeleton),
    criterion: { ...other, insideCombined: false, response: null, data: null, hasFetched: false },
  });
  selectCriterion(search, name, selection, selectedTitle);
}
