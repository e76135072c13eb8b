import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { isNoSelection } from "../criteria/items.ts";
import { findCriterion, positionOf, reinsertionIndex } from "../criteria/keys.ts";
import { type CriterionName, type Item, isPair, type Selection } from "../criteria/types.ts";
import {
  applyBookabilityVisibility,
  clear,
  clearCriterion,
  emptyCart,
  resetLaterCriteria,
  titleOf,
} from "./answers.ts";
import { selectBundleActivity } from "./bundles.ts";
import { updateSearchObjectFromCriteria } from "./route.ts";
import type { Search } from "./search.ts";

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
