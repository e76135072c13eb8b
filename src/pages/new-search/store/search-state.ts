/*
 * Keeps the state of one criteria search in a Redux store and defines the actions that change it.
 * criteriaSearchReducer hands an action to the reducer of each part, so one dispatch can change
 * several parts or none. The reducers for cart, bundle and dialogs return the same object for
 * actions that do not concern them, so that components that select these parts do not render
 * again. originalQuery and criteriaSkeleton have no reducing function and keep the value with
 * which the store was created.
 */
import { combineReducers, type UnknownAction } from "@reduxjs/toolkit";
import { type PatientSearchState, searchPatientReducer } from "../../../kit/clinic/patient-search.ts";
import { MANUAL_CART } from "../criteria/constants.ts";
import { type CriteriaAction, criteriaReducer } from "../criteria/criteria-reducer.ts";
import type { Bundle, CartEntry, Criterion, CriterionName, MultipleCart } from "../criteria/criterion-types.ts";

export interface OriginalQuery {
  querystring: Record<string, unknown>;
  /** Criteria from the route that filter every list, whatever the user selects. */
  forceQuerystring: Record<string, unknown>;
}

export interface CriteriaSearchState {
  originalQuery: OriginalQuery;
  /** The criteria in the order in which the page shows them. */
  criteria: Criterion[];
  /** The original order of the criteria. It contains the two criteria of a combined one separately. */
  criteriaSkeleton: CriterionName[];
  ui: { areaPositionDialogOpen: boolean; prescriptionFormOpen: boolean };
  multipleCart: MultipleCart;
  bundle: Bundle | null;
  searchPatient: PatientSearchState;
}

type CartAction =
  | { type: "ADD_TO_CART"; payload: CartEntry }
  | { type: "DELETE_FROM_CART"; activityid: string }
  | { type: "RESTORE_MANUAL_CART"; cart: CartEntry[] }
  | { type: "ADD_BUNDLE"; payload: CartEntry[] }
  | { type: "ERASE_CART" }
  | { type: "SET_CART_MODE"; payload: MultipleCart["mode"] };

export type SearchAction =
  | CriteriaAction
  | CartAction
  | { type: "UI_AREA_POSITION_DIALOG_VISIBILITY" | "UI_PRESCRIPTION_FORM_VISIBILITY"; state: boolean }
  | { type: "SAVE_BUNDLE_DATA"; data: Bundle }
  | { type: "CLEAN_BUNDLE" };

/** Creates a reducer with an initial value. Without `reduce` the value never changes. */
const createReducerWithInitialValue =
  <Value>(initialValue: Value, reduce: (value: Value, action: SearchAction) => Value = (value) => value) =>
  (value: Value = initialValue, action: UnknownAction): Value =>
    reduce(value, action as SearchAction);

/**
 * Entries are added without a look for duplicates. If 101 is in the cart twice, DELETE_FROM_CART
 * for 101 removes both entries.
 */
function multipleCart(state: MultipleCart, action: SearchAction): MultipleCart {
  switch (action.type) {
    case "ADD_TO_CART":
      return { ...state, cart: [...state.cart, action.payload] };
    case "DELETE_FROM_CART":
      return { ...state, cart: state.cart.filter(({ activityid }) => activityid !== action.activityid) };
    // Sets cart and mode in one step, so that no subscriber sees the restored entries under the
    // previous mode.
    case "RESTORE_MANUAL_CART":
      return { cart: action.cart, mode: MANUAL_CART };
    // Replaces the cart instead of appending to it, and leaves the mode to SET_CART_MODE.
    case "ADD_BUNDLE":
      return { ...state, cart: action.payload };
    // Keeps the mode. Going back to the initial state also takes a SET_CART_MODE with null.
    case "ERASE_CART":
      return { ...state, cart: [] };
    case "SET_CART_MODE":
      return { ...state, mode: action.payload };
    default:
      return state;
  }
}

function ui(state: CriteriaSearchState["ui"], action: SearchAction): CriteriaSearchState["ui"] {
  if (action.type === "UI_AREA_POSITION_DIALOG_VISIBILITY") return { ...state, areaPositionDialogOpen: action.state };
  return action.type === "UI_PRESCRIPTION_FORM_VISIBILITY" ? { ...state, prescriptionFormOpen: action.state } : state;
}

/**
 * Stores the data of the bundle alone. Its services enter the cart through ADD_BUNDLE, and
 * CLEAN_BUNDLE leaves that cart as it is.
 */
function bundle(state: Bundle | null, action: SearchAction): Bundle | null {
  if (action.type === "SAVE_BUNDLE_DATA") return action.data;
  return action.type === "CLEAN_BUNDLE" ? null : state;
}

export const criteriaSearchReducer = combineReducers({
  originalQuery: createReducerWithInitialValue<OriginalQuery>({ querystring: {}, forceQuerystring: {} }),
  criteria: createReducerWithInitialValue<Criterion[]>([], (criteria, action) =>
    criteriaReducer(criteria, action as CriteriaAction),
  ),
  criteriaSkeleton: createReducerWithInitialValue<CriterionName[]>([]),
  ui: createReducerWithInitialValue({ areaPositionDialogOpen: false, prescriptionFormOpen: false }, ui),
  multipleCart: createReducerWithInitialValue<MultipleCart>({ cart: [], mode: null }, multipleCart),
  bundle: createReducerWithInitialValue<Bundle | null>(null, bundle),
  searchPatient: searchPatientReducer,
});
