/*
 * Computes the next list of criteria for an action without changing the old one. `criteriaReducer`
 * inserts or replaces a criterion by index; for the other actions it finds the criterion by name,
 * and `getChangedFields` returns just the fields to merge into it. Criteria that are not addressed
 * keep their object identity, and if nothing applies the same list comes back, so references can
 * be compared to detect a change. Loading a list needs an order: `RECEIVE_RESPONSE` has to come
 * before `FETCH_FINISHED`, which judges by the stored response.
 */
import { hasSelection } from "./criterion-helpers.ts";
import { addTitleToSelectedItem, placeholderTitle } from "./criterion-items.ts";
import type {
  Criterion,
  CriterionItem,
  CriterionName,
  CriterionSelection,
  PlatformRecord,
  PreviousSelection,
  ServiceReference,
} from "./criterion-types.ts";

interface CriterionActionBase<Type extends string> {
  type: Type;
  name: CriterionName;
}

export interface ListContent {
  response: PlatformRecord[];
  data: CriterionItem[];
}

/** The actions that change one criterion. */
export type CriterionAction =
  | (CriterionActionBase<"SELECT" | "AUTO_SELECT"> & { selected: CriterionSelection; selectedTitle: string })
  | (CriterionActionBase<"CLEAR_SELECTION" | "CLEAR_COMBINED_SELECTION"> & { selectedTitle: string })
  | (CriterionActionBase<"SAVE_PREV_SELECTION"> & { selected: PreviousSelection; selectedTitle?: string })
  | CriterionActionBase<"CLEAR_PREV_SELECTION">
  | (CriterionActionBase<"ADD_SELECTION_TITLE"> & { id: string; title: string })
  | (CriterionActionBase<"SET_PREFILLED_STATE"> & Pick<Criterion, "isPrefilled" | "unavailableSelection">)
  | (CriterionActionBase<"SAVE_PREV_SELECTION_CRITERION_CART"> & { values: CriterionItem[] })
  | (CriterionActionBase<"SAVE_PREV_SELECTION_CART"> & { prevSelectionCart: ServiceReference[] | null })
  | (CriterionActionBase<"SAVE_PREV_SELECTION_BUNDLE_ID"> & { id: string })
  | CriterionActionBase<"CLEAR_PREV_SELECTION_BUNDLE">
  | CriterionActionBase<"FAKE_FETCH" | "FETCH_FINISHED" | "CLEAR_RESPONSE" | "HIDE_CRITERION" | "SHOW_CRITERION">
  | (CriterionActionBase<"RECEIVE_RESPONSE"> & ListContent & { error?: string | null })
  | (CriterionActionBase<"RECEIVE_RESPONSE_COMBINED"> & { response: ListContent[] })
  | (CriterionActionBase<"SET_SPECIAL_DATA"> & { specialData: CriterionItem[] })
  | (CriterionActionBase<"SET_COMPULSORY"> & { compulsory: boolean })
  | (CriterionActionBase<"INSERT_IN_CRITERION_CART"> & { values: CriterionItem; insideCart: boolean })
  | (CriterionActionBase<"DELETE_FROM_CRITERION_CART"> & { selected: CriterionItem })
  | (CriterionActionBase<"AUTO_SELECT_CART"> & { cartValue: CriterionItem[] })
  | CriterionActionBase<"ERASE_CRITERION_CART">;

/** All actions of `criteriaReducer`. They change one criterion, or add or replace one in the list. */
export type CriteriaAction =
  | CriterionAction
  | { type: "ADD_CRITERION_AT_INDEX" | "REPLACE_CRITERION_AT_INDEX"; criterion: Criterion; index: number };

/**
 * Areas go back to an empty selection instead of null. The resets share this one object, so it
 * must not be changed in place.
 */
const NO_PREVIOUS_AREAS = { type: "SIMPLE" as const, values: [] };

/** Every new selection counts as the user's own until the app marks it as prefilled. */
const NOT_PREFILLED_STATE = { isPrefilled: false, unavailableSelection: null };

/**
 * Matches the loaded lists to the inner criteria by position, so `response` must have the order of
 * `combinedCriteria`. If an entry is absent, that inner criterion keeps its old list but still
 * counts as fetched. The outer `response` joins the records of the lists: 3 and 5 records give 8.
 */
function getLoadedCombinedFields(criterion: Criterion, response: ListContent[]): Partial<Criterion> {
  return {
    isFetching: false,
    hasFetched: true,
    response: response.flatMap((listContent) => listContent.response),
    combinedCriteria: criterion.combinedCriteria.map((innerCriterion, index) => ({
      ...innerCriterion,
      ...response[index],
      hasFetched: true,
    })),
  };
}

/** Returns the new values of the fields that an action changes. Returns undefined for unknown actions. */
function getChangedFields(criterion: Criterion, action: CriterionAction): Partial<Criterion> | undefined {
  switch (action.type) {
    case "SELECT":
    case "AUTO_SELECT": {
      const { selected, selectedTitle, type } = action;
      // Selecting resets the prefilled mark, so `SET_PREFILLED_STATE` has to be dispatched after
      // the selection. The cart stays as it is.
      return { selected, selectedTitle, autoSelect: type === "AUTO_SELECT", ...NOT_PREFILLED_STATE };
    }
    case "CLEAR_SELECTION":
      return {
        selected: null,
        selectedTitle: action.selectedTitle,
        cart: [],
        autoSelect: false,
        ...NOT_PREFILLED_STATE,
      };
    case "CLEAR_COMBINED_SELECTION":
      return {
        selected: null,
        selectedTitle: action.selectedTitle,
        cart: [],
        combinedCriteria: criterion.combinedCriteria.map((innerCriterion) => ({ ...innerCriterion, selected: null })),
      };
    case "ADD_SELECTION_TITLE": {
      const addTitle = (selection: PreviousSelection | null) =>
        addTitleToSelectedItem(selection, action.id, action.title);
      return {
        prevSelection: addTitle(criterion.prevSelection),
        unavailableSelection: addTitle(criterion.unavailableSelection),
      };
    }
    case "SET_PREFILLED_STATE":
      return { isPrefilled: action.isPrefilled, unavailableSelection: action.unavailableSelection };
    case "SAVE_PREV_SELECTION":
      return { prevSelection: action.selected, prevSelectionTitle: action.selectedTitle ?? null };
    case "CLEAR_PREV_SELECTION":
      return { prevSelection: criterion.name === "areas" ? NO_PREVIOUS_AREAS : null, prevSelectionTitle: null };
    case "SAVE_PREV_SELECTION_CRITERION_CART":
      // Two or more values make a cart; one value, or none, is stored as a simple selection.
      // `prevSelectionTitle` keeps its value.
      return { prevSelection: { type: action.values.length > 1 ? "CART" : "SIMPLE", values: action.values } };
    case "SAVE_PREV_SELECTION_CART":
      return { prevSelectionCart: action.prevSelectionCart };
    case "SAVE_PREV_SELECTION_BUNDLE_ID":
      return { prevSelectionBundleId: action.id };
    case "CLEAR_PREV_SELECTION_BUNDLE":
      return { prevSelectionBundleId: null };
    case "FAKE_FETCH":
      // Sets only the flags; the old list stays until a response replaces it or `CLEAR_RESPONSE`
      // removes it.
      return { isFetching: true, hasFetched: false };
    case "FETCH_FINISHED":
      // `hasFetched` stays false if a change of an earlier criterion has cleared the list, because the list is then
      // fetched again.
      return { isFetching: false, hasFetched: criterion.response !== null };
    case "RECEIVE_RESPONSE":
      // Leaves `isFetching` and `hasFetched` to `FETCH_FINISHED`. An empty array is not null, so a
      // list without records counts as fetched there.
      return { response: action.response, data: action.data, error: action.error ?? null };
    case "RECEIVE_RESPONSE_COMBINED":
      return getLoadedCombinedFields(criterion, action.response);
    case "SET_SPECIAL_DATA":
      return { specialData: action.specialData };
    case "CLEAR_RESPONSE":
      // Clears what was loaded, not what was chosen: `selected`, its title and the cart survive.
      return { response: null, data: null, error: null, specialData: null, hasFetched: false, isFetching: false };
    case "HIDE_CRITERION":
      return { isHidden: true };
    case "SHOW_CRITERION":
      return { isHidden: false };
    case "SET_COMPULSORY":
      // With a selection, `selectedTitle` names the choice, so the placeholder replaces it only
      // while nothing is selected.
      return {
        compulsory: action.compulsory,
        ...(!hasSelection(criterion) && { selectedTitle: placeholderTitle({ ...criterion, ...action }) }),
      };
    case "INSERT_IN_CRITERION_CART":
      // With `insideCart`, a cart of A becomes A, B; without it, B alone remains. Ids are not
      // compared, so the same item can be added twice.
      return {
        cart: action.insideCart ? [...criterion.cart, action.values] : [action.values],
        autoSelect: false,
        ...NOT_PREFILLED_STATE,
      };
    case "DELETE_FROM_CRITERION_CART":
      // Removes every entry with this id; an unknown id leaves the contents as they were.
      return { cart: criterion.cart.filter(({ id }) => id !== action.selected.id) };
    case "AUTO_SELECT_CART":
      return { cart: action.cartValue, autoSelect: true, ...NOT_PREFILLED_STATE };
    case "ERASE_CRITERION_CART":
      return { cart: [] };
    default:
      return undefined;
  }
}

/**
 * `splice` changes its array and returns the removed items, so it works on a copy here. A count of
 * 0 inserts and 1 replaces.
 */
function spliceCriteria(
  criteria: Criterion[],
  ...change: [index: number, count: number, ...added: Criterion[]]
): Criterion[] {
  const copy = [...criteria];
  copy.splice(...change);
  return copy;
}

export function criteriaReducer(criteria: Criterion[], action: CriteriaAction): Criterion[] {
  switch (action.type) {
    case "ADD_CRITERION_AT_INDEX":
      return spliceCriteria(criteria, action.index, 0, action.criterion);
    case "REPLACE_CRITERION_AT_INDEX":
      return spliceCriteria(criteria, action.index, 1, action.criterion);
    default: {
      // Ignores actions for other parts of the store, which can have a `name` too.
      if (!("name" in action) || !criteria.some(({ name }) => name === action.name)) return criteria;
      // A matching name is not enough: an action type that `getChangedFields` does not know yields
      // no fields, and the flag then lets the old list through. Names inside a combined criterion
      // are not searched.
      let isChanged = false;
      const nextCriteria = criteria.map((criterion) => {
        const fields = criterion.name === action.name ? getChangedFields(criterion, action) : undefined;
        if (!fields) return criterion;
        isChanged = true;
        return { ...criterion, ...fields };
      });
      return isChanged ? nextCriteria : criteria;
    }
  }
}
