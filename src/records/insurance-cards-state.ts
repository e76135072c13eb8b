import type { UnknownAction } from "@reduxjs/toolkit";
import type { Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import type { Availability } from "./availability.ts";
import type { CardAuthInsurer, PolicySubscription } from "./insurance-card.ts";
import { addPolicyFields, type InsuranceCardFieldName, type InsuranceCardFormState } from "./insurance-card-fields.ts";

export interface InsuranceCardAlert {
  /** "warning" if the app does not know yet whether a change was made, "danger" for errors. */
  type?: "warning" | "danger";
  text: string;
}

export const POLICY_VIEW_LIST = "POLICY_VIEW_LIST";
export const POLICY_VIEW_INFO_ADD = "POLICY_VIEW_INFO_ADD";
/** The form of a stored card. Only photos can be added. */
export const POLICY_VIEW_INFO_UPDATE = "POLICY_VIEW_INFO_UPDATE";
export const POLICY_VIEW_STREAM = "POLICY_VIEW_STREAM";
export type InsuranceCardView =
  typeof POLICY_VIEW_LIST | typeof POLICY_VIEW_INFO_ADD | typeof POLICY_VIEW_INFO_UPDATE | typeof POLICY_VIEW_STREAM;

/** State of the dialog with a patient's insurance cards. */
export interface InsuranceCardsState {
  /** Insurers that can be chosen when the user manages cards. During a booking, the slot determines the insurer. */
  data: readonly CardAuthInsurer[];
  /** The card that is used for the booking. */
  selected: PolicySubscription | null;
  userPolicies: readonly PolicySubscription[];
  innerLoader: boolean;
  showDialog: boolean;
  /** Whether the dialog has margins and a close button. False while the camera fills the phone's whole screen. */
  dialogIsFullClasses: boolean;
  /** Message about the latest attempt to load, add or delete a card. */
  error: InsuranceCardAlert | null;
  /** The patient to whom the cards belong. */
  userid: Id | null;
  /** The slot that is being booked. Empty if the user only manages cards. */
  availabilitySelected: Partial<Availability>;
  showDeletePolicyConfirm: { show: boolean; toDeleteId: Id | null };
  addPolicyFields: InsuranceCardFormState;
  policyView: { type: InsuranceCardView; updateId: Id | null; prevView: InsuranceCardView | null };
}

/** The part of a store that contains the insurance cards. */
export interface StateWithInsuranceCards {
  policies: InsuranceCardsState;
}

export const getInitialPoliciesState = (
  showDialog = false,
  userid: Id | null = null,
  availabilitySelected: Partial<Availability> = {},
): StateWithInsuranceCards => ({
  policies: {
    data: [],
    selected: null,
    userPolicies: [],
    innerLoader: false,
    showDialog,
    dialogIsFullClasses: true,
    error: null,
    userid,
    availabilitySelected,
    showDeletePolicyConfirm: { show: false, toDeleteId: null },
    addPolicyFields: addPolicyFields(),
    policyView: { type: POLICY_VIEW_LIST, updateId: null, prevView: null },
  },
});

type View = InsuranceCardsState["policyView"];

export const setInsurers = (state: readonly CardAuthInsurer[]) => ({ type: "SET_DATA", state }) as const;
export const setSelected = (state: PolicySubscription | null) => ({ type: "SET_SELECTED", state }) as const;
export const setUserInsuranceCards = (state: readonly PolicySubscription[]) =>
  ({ type: "SET_USER_POLICIES", state }) as const;
export const setInnerLoader = (state: boolean) => ({ type: "SET_INSURANCES_INNER_LOADER", state }) as const;
export const setShowDialog = (state: boolean) => ({ type: "SET_SHOW_DIALOG", state }) as const;
export const setDialogFrameVisible = (value: boolean) => ({ type: "SET_DIALOG_FULL_CLASSES", value }) as const;
export const setError = (state: InsuranceCardAlert | null) => ({ type: "SET_INSURANCE_ERROR", state }) as const;
export const setShowDeletePolicyConfirm = (show: boolean, toDeleteId: Id | null = null) =>
  ({ type: "SHOW_CONFIRM_DELETE_POLICY", show, toDeleteId }) as const;
export const setPolicyUserId = (userid: Id | null) => ({ type: "SET_POLICY_USER_ID", userid }) as const;
export const setAvailabilitySelected = (selected: Partial<Availability>) =>
  ({ type: "SET_AVAILABILITY_SELECTED", selected }) as const;
export const setInsuranceCardView = (viewType: InsuranceCardView, id: View["updateId"], prevView: View["prevView"]) =>
  ({ type: "SET_POLICY_VIEW", viewType, id, prevView }) as const;
export const returnToPreviousInsuranceCardView = () => ({ type: "SET_PREV_POLICY_VIEW" }) as const;

export const setFieldValue = <Name extends InsuranceCardFieldName>(
  name: Name,
  value: InsuranceCardFormState[Name]["value"],
) => ({ type: "FILL_FIELD", name, value }) as const;
export const setFieldError = (name: InsuranceCardFieldName, value: boolean) =>
  ({ type: "SET_ERROR_FIELD", name, value }) as const;
export const setFieldOptions = <Name extends InsuranceCardFieldName>(
  name: Name,
  options: InsuranceCardFormState[Name]["options"],
) => ({ type: "SET_FIELD_OPTIONS", name, options }) as const;
export const setCalendarFieldOpen = (name: InsuranceCardFieldName, value: boolean) =>
  ({ type: "SET_CALENDAR_OPEN", name, value }) as const;
export const setFieldDisabled = (name: InsuranceCardFieldName, value: boolean) =>
  ({ type: "SET_FIELD_DISABLED", name, value }) as const;
export const setFieldRequired = (name: InsuranceCardFieldName, value: boolean) =>
  ({ type: "SET_FIELD_REQUIRED", name, value }) as const;
export const setExactFieldLength = (name: InsuranceCardFieldName, value: number | null) =>
  ({ type: "SET_CHARS_LIMIT", name, value }) as const;

type InsuranceCardsAction = ReturnType<
  | typeof setInsurers
  | typeof setSelected
  | typeof setUserInsuranceCards
  | typeof setInnerLoader
  | typeof setShowDialog
  | typeof setDialogFrameVisible
  | typeof setError
  | typeof setShowDeletePolicyConfirm
  | typeof setPolicyUserId
  | typeof setAvailabilitySelected
  | typeof setInsuranceCardView
  | typeof returnToPreviousInsuranceCardView
  | typeof setFieldValue
  | typeof setFieldError
  | typeof setFieldOptions
  | typeof setCalendarFieldOpen
  | typeof setFieldDisabled
  | typeof setFieldRequired
  | typeof setExactFieldLength
>;

const isSameId = (firstId: unknown, secondId: unknown) => String(firstId ?? "") === String(secondId ?? "");

/** Removes the cards if another patient is selected. Otherwise the booking could contain the previous patient's card. */
const applyPatientChange = (state: InsuranceCardsState, userid: Id | null): InsuranceCardsState =>
  isSameId(state.userid, userid) ? state : { ...state, userid, selected: null, userPolicies: [] };

/** Deselects the card if the slot is for another insurer. */
function applySlotChange(state: InsuranceCardsState, slot: Partial<Availability>): InsuranceCardsState {
  const { selected } = state;
  const isValidForSlot = !selected || empty(slot.insuranceid) || isSameId(selected.insuranceid, slot.insuranceid);
  return { ...state, availabilitySelected: slot, selected: isValidForSlot ? selected : null };
}

/**
 * Returns a function that converts a card to the portal's ids and titles. A card that was added while booking at a
 * portal's clinic may have that clinic's id.
 */
function createPortalCardConverter({
  clinicIdsAndTitles,
  insuranceid = "",
  insurance_title = "",
}: Partial<Availability>) {
  const hasClinicTerms = (card: PolicySubscription) =>
    isSameId(card.insuranceid, clinicIdsAndTitles?.insuranceid) &&
    card.insurance_title === clinicIdsAndTitles?.insurance_title;
  return (card: PolicySubscription) => (hasClinicTerms(card) ? { ...card, insuranceid, insurance_title } : card);
}

const getInsuranceCardFieldChange = (
  action: InsuranceCardsAction,
  { validation, options }: InsuranceCardFormState[InsuranceCardFieldName],
) => {
  switch (action.type) {
    case "FILL_FIELD":
      return { value: action.value };
    case "SET_ERROR_FIELD":
      return { validation: { ...validation, error: action.value } };
    case "SET_FIELD_OPTIONS":
      return { options: { ...options, ...action.options } };
    case "SET_CALENDAR_OPEN":
      return { options: { ...options, isCalendarOpen: action.value } };
    case "SET_FIELD_DISABLED":
      return { disabled: action.value };
    case "SET_FIELD_REQUIRED":
      return { required: action.value };
    case "SET_CHARS_LIMIT":
      return { charsLimit: action.value };
    default:
      return undefined;
  }
};

function reduceNonFieldAction(state: InsuranceCardsState, action: InsuranceCardsAction): InsuranceCardsState {
  switch (action.type) {
    case "SET_DATA":
      return { ...state, data: action.state };
    case "SET_SELECTED":
      return { ...state, selected: action.state };
    case "SET_USER_POLICIES":
      return { ...state, userPolicies: action.state.map(createPortalCardConverter(state.availabilitySelected)) };
    case "SET_INSURANCES_INNER_LOADER":
      return { ...state, innerLoader: action.state };
    case "SET_SHOW_DIALOG":
      return { ...state, showDialog: action.state };
    case "SET_DIALOG_FULL_CLASSES":
      return { ...state, dialogIsFullClasses: action.value };
    case "SET_INSURANCE_ERROR":
      return { ...state, error: action.state };
    case "SHOW_CONFIRM_DELETE_POLICY":
      return { ...state, showDeletePolicyConfirm: { show: action.show, toDeleteId: action.toDeleteId } };
    case "SET_POLICY_USER_ID":
      return applyPatientChange(state, action.userid);
    case "SET_AVAILABILITY_SELECTED":
      return applySlotChange(state, action.selected);
    case "SET_POLICY_VIEW":
      return { ...state, policyView: { type: action.viewType, updateId: action.id, prevView: action.prevView } };
    case "SET_PREV_POLICY_VIEW": {
      const { prevView, updateId } = state.policyView;
      return { ...state, policyView: { type: prevView ?? POLICY_VIEW_LIST, updateId, prevView: null } };
    }
    default:
      return state;
  }
}

/** Only used if the store is created without an initial state. */
const initial = getInitialPoliciesState().policies;

export function policiesReducer(
  state: InsuranceCardsState = initial,
  unknownAction: UnknownAction,
): InsuranceCardsState {
  const action = unknownAction as InsuranceCardsAction;
  const fields = state.addPolicyFields;
  if (!("name" in action) || !Object.hasOwn(fields, action.name)) return reduceNonFieldAction(state, action);
  const field = fields[action.name];
  const changedFields = { ...fields, [action.name]: { ...field, ...getInsuranceCardFieldChange(action, field) } };
  return { ...state, addPolicyFields: changedFields };
}
