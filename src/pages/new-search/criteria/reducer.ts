/*
 * Computes the next list of criteria from an action and leaves the old list untouched.
 * criteriaReducer inserts or replaces whole criteria by index, and passes an action with a known
 * name to change, which returns just the fields to merge into the criterion of that name. An
 * action that changes nothing gives back the same array, so callers can detect this by reference.
 * Loading a single list takes several actions in order: FAKE_FETCH, RECEIVE_RESPONSE, then
 * FETCH_FINISHED, which looks at the stored response.
 */
import { nameWish, placeholderTitle } from "./items.ts";
import { isAnswered } from "./keys.ts";
import type {
  CartPair,
  Criterion,
  CriterionName,
  Item,
  PlatformRecord,
  PreviousSelection,
  Selection,
} from "./types.ts";

/**
 * Type may be a union, so that several actions with the same payload share one member while the
 * switch can still narrow by type.
 */
interface Named<Type extends string> {
  type: Type;
  name: CriterionName;
}

export interface ListContent {
  response: PlatformRecord[];
  data: Item[];
}

/** What can happen to one question. */
export type CriterionAction =
  | (Named<"SELECT" | "AUTO_SELECT"> & { selected: Selection; selectedTitle: string })
  | (Named<"CLEAR_SELECTION" | "CLEAR_COMBINED_SELECTION"> & { selectedTitle: string })
  | (Named<"SAVE_PREV_SELECTION"> & { selected: PreviousSelection; selectedTitle?: string })
  | Named<"CLEAR_PREV_SELECTION">
  | (Named<"NAME_WISH"> & { id: string; title: string })
  | (Named<"NOTE_OWN_ANSWER"> & Pick<Criterion, "isFilledIn" | "missed">)
  | (Named<"SAVE_PREV_SELECTION_CRITERION_CART"> & { values: Item[] })
  | (Named<"SAVE_PREV_SELECTION_CART"> & { prevSelectionCart: CartPair[] | null })
  | (Named<"SAVE_PREV_SELECTION_BUNDLE_ID"> & { id: string })
  | Named<"CLEAR_PREV_SELECTION_BUNDLE">
  | Named<"FAKE_FETCH" | "FETCH_FINISHED" | "CLEAR_RESPONSE" | "HIDE_CRITERION" | "SHOW_CRITERION">
  | (Named<"RECEIVE_RESPONSE"> & ListContent & { error?: string | null })
  | (Named<"RECEIVE_RESPONSE_COMBINED"> & { response: ListContent[] })
  | (Named<"SET_SPECIAL_DATA"> & { specialData: Item[] })
  | (Named<"SET_COMPULSORY"> & { compulsory: boolean })
  | (Named<"INSERT_IN_CRITERION_CART"> & { values: Item; insideCart: boolean })
  | (Named<"DELETE_FROM_CRITERION_CART"> & { selected: Item })
  | (Named<"AUTO_SELECT_CART"> & { cartValue: Item[] })
  | Named<"ERASE_CRITERION_CART">;

/** What can happen to the list of questions. */
export type CriteriaAction =
  | CriterionAction
  | { type: "ADD_CRITERION_AT_INDEX" | "REPLACE_CRITERION_AT_INDEX"; criterion: Criterion; index: number };

/**
 * The areas criterion keeps its earlier choice as a list, so its empty state is an empty list and
 * not null. This one object is reused for each clearing and must not be mutated.
 */
const noAreas = { type: "SIMPLE" as const, values: [] };

/** An answer is the person's own until the page says otherwise. */
const ownAnswer = { isFilledIn: false, missed: null };

/**
 * Lists belong to the inner criteria by position, so their order must match combinedCriteria. With
 * lists of 3 and 2 records, the outer response holds 5, while each inner criterion keeps its own
 * records and items.
 */
function combinedResponse(criterion: Criterion, response: ListContent[]): Partial<Criterion> {
  return {
    isFetching: false,
    hasFetched: true,
    response: response.flatMap((one) => one.response),
    combinedCriteria: criterion.combinedCriteria.map((inner, position) => ({
      ...inner,
      ...response[position],
      hasFetched: true,
    })),
  };
}

/** The fields that an action changes. */
function change(criterion: Criterion, action: CriterionAction): Partial<Criterion> | undefined {
  switch (action.type) {
    case "SELECT":
    case "AUTO_SELECT": {
      const { selected, selectedTitle, type } = action;
      // Resets isFilledIn and missed as well, so a NOTE_OWN_ANSWER about this selection has to
      // come after it.
      return { selected, selectedTitle, autoSelect: type === "AUTO_SELECT", ...ownAnswer };
    }
    case "CLEAR_SELECTION":
      // The cart is emptied too, because for areas the answer is held there and not in selected.
      return { selected: null, selectedTitle: action.selectedTitle, cart: [], autoSelect: false, ...ownAnswer };
    case "CLEAR_COMBINED_SELECTION":
      // Unlike CLEAR_SELECTION, this leaves autoSelect, isFilledIn and missed as they are, and
      // also clears the selection of each inner criterion.
      return {
        selected: null,
        selectedTitle: action.selectedTitle,
        cart: [],
        combinedCriteria: criterion.combinedCriteria.map((inner) => ({ ...inner, selected: null })),
      };
    case "NAME_WISH": {
      // Both fields can hold a wish, so the id and title are applied to each of them.
      const name = (wish: PreviousSelection | null) => nameWish(wish, action.id, action.title);
      return { prevSelection: name(criterion.prevSelection), missed: name(criterion.missed) };
    }
    case "NOTE_OWN_ANSWER":
      return { isFilledIn: action.isFilledIn, missed: action.missed };
    case "SAVE_PREV_SELECTION":
      // Without a new title the stored one becomes null, so that the title of an earlier choice
      // does not stay beside this one.
      return { prevSelection: action.selected, prevSelectionTitle: action.selectedTitle ?? null };
    case "CLEAR_PREV_SELECTION":
      return { prevSelection: criterion.name === "areas" ? noAreas : null, prevSelectionTitle: null };
    case "SAVE_PREV_SELECTION_CRITERION_CART":
      // Two or more values make a CART; one or none makes a SIMPLE list.
      return { prevSelection: { type: action.values.length > 1 ? "CART" : "SIMPLE", values: action.values } };
    case "SAVE_PREV_SELECTION_CART":
      return { prevSelectionCart: action.prevSelectionCart };
    case "SAVE_PREV_SELECTION_BUNDLE_ID":
      return { prevSelectionBundleId: action.id };
    case "CLEAR_PREV_SELECTION_BUNDLE":
      return { prevSelectionBundleId: null };
    case "FAKE_FETCH":
      return { isFetching: true, hasFetched: false };
    // An empty array counts as fetched, since the test is for null alone.
    case "FETCH_FINISHED":
      // Nothing, when an earlier answer has emptied the list meanwhile: it comes again.
      return { isFetching: false, hasFetched: criterion.response !== null };
    case "RECEIVE_RESPONSE":
      // A response without an error clears the previous one. The loading flags stay unchanged
      // until FETCH_FINISHED.
      return { response: action.response, data: action.data, error: action.error ?? null };
    case "RECEIVE_RESPONSE_COMBINED":
      return combinedResponse(criterion, action.response);
    case "SET_SPECIAL_DATA":
      return { specialData: action.specialData };
    case "CLEAR_RESPONSE":
      return { response: null, data: null, error: null, specialData: null, hasFetched: false, isFetching: false };
    case "HIDE_CRITERION":
      return { isHidden: true };
    case "SHOW_CRITERION":
      return { isHidden: false };
    case "SET_COMPULSORY":
      // The action is merged in so that placeholderTitle sees the new compulsory value, not the
      // stored one. An answered criterion keeps the title of its answer.
      return {
        compulsory: action.compulsory,
        ...(!isAnswered(criterion) && { selectedTitle: placeholderTitle({ ...criterion, ...action }) }),
      };
    case "INSERT_IN_CRITERION_CART":
      // With 4 in the cart, inserting 9 gives 4 and 9 if insideCart is true, and 9 alone if it is
      // false.
      return {
        cart: action.insideCart ? [...criterion.cart, action.values] : [action.values],
        autoSelect: false,
        ...ownAnswer,
      };
    case "DELETE_FROM_CRITERION_CART":
      return { cart: criterion.cart.filter(({ id }) => id !== action.selected.id) };
    case "AUTO_SELECT_CART":
      return { cart: action.cartValue, autoSelect: true, ...ownAnswer };
    case "ERASE_CRITERION_CART":
      return { cart: [] };
    default:
      // Tells the reducer that this action has no effect on a criterion, even if the name matches.
      return undefined;
  }
}

/**
 * Takes the arguments of splice, which works in place and therefore runs on a copy. A count of 0
 * inserts and a count of 1 replaces.
 */
function replaced(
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
      // An index past the end appends. A negative one counts from the end, so a -1 from a failed
      // lookup would insert before the last criterion.
      return replaced(criteria, action.index, 0, action.criterion);
    case "REPLACE_CRITERION_AT_INDEX":
      return replaced(criteria, action.index, 1, action.criterion);
    default: {
      // Other parts of the store have actions with a name too.
      if (!("name" in action) || !criteria.some(({ name }) => name === action.name)) return criteria;
      // map creates a new array even if no field changes, so this flag decides which array is
      // returned.
      let isChanged = false;
      const next = criteria.map((criterion) => {
        const fields = criterion.name === action.name ? change(criterion, action) : undefined;
        if (!fields) return criterion;
        isChanged = true;
        return { ...criterion, ...fields };
      });
      return isChanged ? next : criteria;
    }
  }
}
