/*
 * Holds the state of one appointment page in a store created for that page. The operations
 * dispatch a `SummaryAction`, each field's reducer picks out the actions that concern it, and the
 * components read the result through `useSummaryState`. Plain on/off fields share one reducer
 * factory, while the appointment and the notes have reducers of their own, because their data and
 * their loading state change together. Reducers return a new object for a change and the old one
 * otherwise, which is how react-redux notices what to render again.
 */
import type { Reducer, ReducersMapObject } from "@reduxjs/toolkit";
import { useSelector } from "react-redux";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import type { Id } from "../../../core/platform-data.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import type { ResourceNote } from "./note.ts";

/**
 * Actions that carry only a boolean. Most set a field of their own through `createFlagReducer`,
 * but the two `NOTES_` types are handled inside `resourceNotes`.
 */
type LoaderOrDialogActionType =
  | "SEND_LINK_REQUEST"
  | "TOGGLE_DIALOG_SENDLINK"
  | "SEND_CANCEL_RES_REQUEST"
  | "TOGGLE_DIALOG_CANCEL_RES"
  | "TOGGLE_DIALOG_NO_SHOWUP"
  | "SEND_NO_SHOWUP_REQUEST"
  | "PRESCRIPTION_LOADER"
  | "EHR_LOADER"
  | "NOTES_LOADER"
  | "NOTES_MISSING"
  | "SET_CALL_PATIENT_LOADER";

export type SummaryAction =
  | { type: LoaderOrDialogActionType; state: boolean }
  | { type: "FETCH_RESERVATION"; state: boolean; failureText?: string }
  | { type: "RECEIVE_RESERVATION"; reservation: ReservationFields }
  | { type: "RECEIVE_OTHERS"; reservations: ReservationFields[] }
  | { type: "SET_MEMBER_ID"; id: Id }
  | { type: "SET_RESOURCE_NOTE"; state: ResourceNote[] }
  | { type: "ADD_NOTE" | "UPDATE_NOTE"; state: ResourceNote }
  | { type: "DELETE_NOTE"; state: Id };

export interface SummaryState {
  reservationid: Id;
  /** `failureText` explains why the appointment could not be loaded. */
  reservation: { isFetching: boolean; data: ReservationFields; failureText?: string };
  /** The patient's upcoming appointments, fetched for the cancellation dialog. */
  others: ReservationFields[];
  /** The patient's id, under which the notes are stored. */
  memberid: Id | null;
  sendingLinkRequesting: boolean;
  dialogSendLinkVisibility: boolean;
  cancelReservationRequest: boolean;
  dialogCancelReservationVisibility: boolean;
  noShowupDialogVisibility: boolean;
  updateReservationRequest: boolean;
  prescriptionButtonLoader: boolean;
  ehrButtonLoader: boolean;
  resourceNotes: { loader: boolean; data: ResourceNote[]; hasLoadFailed: boolean };
  callPatientLoader: boolean;
}

/**
 * Sets the given value, even for the types named `TOGGLE`: dispatching true twice leaves a dialog
 * open. The flag starts as false.
 */
const createFlagReducer =
  (type: LoaderOrDialogActionType): Reducer<boolean, SummaryAction> =>
  (value = false, action) =>
    action.type === type ? action.state : value;

/**
 * Starts as fetching, although no request has been sent yet. Otherwise the first render would show
 * the notice about a missing appointment before the page's effect starts the fetch.
 */
const reservation: Reducer<SummaryState["reservation"], SummaryAction> = (
  state = { isFetching: true, data: {} },
  action,
) => {
  // Keeps the record, so that a refresh or a failure does not empty the page. `failureText` is
  // overwritten even if the action has none, which removes the old explanation when a new fetch
  // begins.
  if (action.type === "FETCH_RESERVATION")
    return { ...state, isFetching: action.state, failureText: action.failureText };
  // Replaces the whole record, ends loading and drops `failureText`. A caller that knows only some
  // changed fields must merge them into the current record before dispatching.
  return action.type === "RECEIVE_RESERVATION" ? { isFetching: false, data: action.reservation } : state;
};

const resourceNotes: Reducer<SummaryState["resourceNotes"], SummaryAction> = (
  notes = { loader: false, data: [], hasLoadFailed: false },
  action,
) => {
  const { data } = notes;
  switch (action.type) {
    case "NOTES_LOADER":
      return { ...notes, loader: action.state };
    case "NOTES_MISSING":
      return { ...notes, hasLoadFailed: action.state };
    // A list that arrives also withdraws an earlier report of failure. `NOTES_MISSING`, in turn,
    // leaves the notes that are already shown in place.
    case "SET_RESOURCE_NOTE":
      return { ...notes, data: action.state, hasLoadFailed: false };
    // The note goes to the end even if it was in the list: adding 2 to the notes 1, 2, 3 gives 1,
    // 3, 2.
    case "ADD_NOTE":
      // Replaces the note if a refresh has already added it.
      return { ...notes, data: [...data.filter(({ id }) => id !== action.state.id), action.state] };
    // An id that is not in the list changes no note, and nothing is added.
    case "UPDATE_NOTE":
      return { ...notes, data: data.map((note) => (note.id === action.state.id ? action.state : note)) };
    // Compares ids as strings, so the number 2 also removes the note "2". Adding and updating
    // compare strictly and need ids of the same type.
    case "DELETE_NOTE":
      return { ...notes, data: data.filter(({ id }) => String(id) !== String(action.state)) };
    default:
      return notes;
  }
};

export type AgendaSummaryStore = PageStore<SummaryState>;

/**
 * The mapped type demands a reducer for every field of `SummaryState`, so a new field without one
 * does not compile.
 */
const reducers: { [Field in keyof SummaryState]: Reducer<SummaryState[Field], SummaryAction> } = {
  // No action changes the id: a store belongs to one appointment for its whole life, and another
  // appointment needs a new store. The default exists because a Redux reducer must not return
  // undefined.
  reservationid: (id = "") => id,
  reservation,
  others: (others = [], action) => (action.type === "RECEIVE_OTHERS" ? action.reservations : others),
  memberid: (id = null, action) => (action.type === "SET_MEMBER_ID" ? action.id : id),
  sendingLinkRequesting: createFlagReducer("SEND_LINK_REQUEST"),
  dialogSendLinkVisibility: createFlagReducer("TOGGLE_DIALOG_SENDLINK"),
  cancelReservationRequest: createFlagReducer("SEND_CANCEL_RES_REQUEST"),
  dialogCancelReservationVisibility: createFlagReducer("TOGGLE_DIALOG_CANCEL_RES"),
  noShowupDialogVisibility: createFlagReducer("TOGGLE_DIALOG_NO_SHOWUP"),
  updateReservationRequest: createFlagReducer("SEND_NO_SHOWUP_REQUEST"),
  prescriptionButtonLoader: createFlagReducer("PRESCRIPTION_LOADER"),
  ehrButtonLoader: createFlagReducer("EHR_LOADER"),
  resourceNotes,
  callPatientLoader: createFlagReducer("SET_CALL_PATIENT_LOADER"),
};

/**
 * The cast is needed because these reducers accept only a `SummaryAction`, while Redux's type
 * expects reducers that take any action.
 */
export const createSummaryStore = (reservationid: Id): AgendaSummaryStore =>
  StoreFactory<SummaryState>({ reservationid }, reducers as unknown as ReducersMapObject<SummaryState>);

/**
 * Select existing values rather than building new objects in the selector, since a new reference
 * makes the component render after every dispatch.
 */
export const useSummaryState = useSelector.withTypes<SummaryState>();
