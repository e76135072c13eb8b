import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { leaveLatestRequest } from "../../../visit/deferred/latest-request.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { isNoSelection, isPositionOrAddress, noSelectionItem } from "../criteria/items.ts";
import { findCriterion, isLocation, positionOf, reinsertionIndex } from "../criteria/keys.ts";
import { type Criterion, type CriterionName, type Item, isPair, type Selection } from "../criteria/types.ts";
import {
  applyBookabilityVisibility,
  clear,
  clearCriterion,
  emptyCart,
  leaveLastPlace,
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
  leaveLatestRequest(search.KIV);
  AnalyticsSender.send(analyticsEvents.CRITERION_CHOSEN, { [name]: selectedTitle });
  if (name === "activities") emptyCart(search);
  leaveLastPlace(search, selection);
  if (isNoSelection(selection)) clear(search, criterion);
  else if (name === "areas" && !isPair(selection)) {
    search.dispatch({ type: "INSERT_IN_CRITERION_CART", name, values: selection, insideCart: insideCriterionCart });
  }
  applyBookabilityVisibility(search, name, selection);
  if (name !== "areas" && !isNoSelection(selection)) {
    search.dispatch({ type: "SELECT", name, selected: selection, selectedTitle });
  }
  resetLaterCriteria(search, name);
  updateSearchObjectFromCriteria(search, isLocation(name) && search.isNarrowed);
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

/** The list of a question that stood in a box with another one, whose answer could not be taken back there. */
function listOnItsOwn({ data, compulsory, labels, ...criterion }: Criterion): Criterion {
  const canBeOpen = !compulsory && !data?.some(isNoSelection);
  const none = { ...noSelectionItem(labels.notCompulsoryPlaceholder), subData: [] };
  const nearby = (data ?? []).filter(isPositionOrAddress);
  const others = (data ?? []).filter((item) => !isPositionOrAddress(item));
  const all = canBeOpen && others.length > 0 ? [...nearby, none, ...others] : data;
  return { ...criterion, data: all, compulsory, labels, insideCombined: false };
}

/** The box for two questions gives way to the two; false when there is none. */
function splitCombined(search: Search, name: CriterionName): boolean {
  const { criteria, criteriaSkeleton } = search.getState();
  const index = positionOf(criteria, COMBINED_CRITERION);
  const inner = criteria[index]?.combinedCriteria ?? [];
  const chosen = inner.find((one) => one.name === name);
  const other = inner.find((one) => one.name !== name);
  if (!chosen || !other) return false;
  search.searchObject.set({ combinedEntity: name });
  search.dispatch({ type: "REPLACE_CRITERION_AT_INDEX", index, criterion: listOnItsOwn(chosen) });
  search.dispatch({
    type: "ADD_CRITERION_AT_INDEX",
    index: reinsertionIndex(other.name, name, index, search.getState().criteria, criteriaSkeleton),
    criterion: { ...other, insideCombined: false, response: null, data: null, hasFetched: false },
  });
  return true;
}

/** An answer given in the box for two criteria. */
export function selectedCombinedCriterion(
  search: Search,
  name: CriterionName,
  selection: Selection,
  selectedTitle = titleOf(selection),
): void {
  if (isNoSelection(selection) || !splitCombined(search, name)) return;
  selectCriterion(search, name, selection, selectedTitle);
}

/** An address is an answer only once it is typed, for which there is a field of its own. */
export function askForAddress(search: Search, name: CriterionName): void {
  search.opensAddress = true;
  if (splitCombined(search, name)) updateSearchObjectFromCriteria(search);
}
