/*
 * Defines how the slot list's state changes: each field gets a reducer and, unless it is fixed,
 * actions that thunks and components dispatch. The main, compared, neighbour and single-doctor
 * searches have the same shape and actions, so a thunk such as `refreshSearch` can work on a
 * search chosen by name. Reducers only combine the payload with the old state. Requests, and the
 * checks whether a response is still wanted, belong to the thunks, which must finish them before
 * dispatching. `availabilitiesReducers` is the map that joins all fields.
 */
import { createAction } from "@reduxjs/toolkit";
import type { Id } from "../../core/platform-data.ts";
import { uploadDocumentReducer } from "../../kit/clinic/documents-slice.ts";
import { searchPatientReducer } from "../../kit/clinic/patient-search.ts";
import { policiesReducer } from "../../records/insurance-cards-state.ts";
import type { SearchContinuation, SlotResponse } from "../slot.ts";
import { bookingStateReducers } from "./booking-reducers.ts";
import { createRecordField, createValueField, type FieldReducer } from "./field-reducers.ts";
import {
  type AvailabilitiesState,
  createEmptySearch,
  DEFAULT_VIEW,
  type DoctorNextSlot,
  type SearchResultSlice,
  SPONSORED_FILTER_ENABLED,
} from "./state.ts";

type State = AvailabilitiesState;

/** Creates the store field of one search, with the actions that all searches have. */
function createSearchField(name: string) {
  // An empty search is both the initial value and the way to reset. `searchWithOtherInsurance`
  // dispatches `change(createEmptySearch())` to drop a comparison that it does not offer.
  const fields = createRecordField<SearchResultSlice>(name, createEmptySearch());
  // By default the new responses replace the old ones, which `refreshSearch` relies on to remove
  // taken slots. Pass `true` as the second argument to keep the loaded responses and add the new
  // ones after them.
  const setResponses = createAction(
    `${name}/setResponses`,
    (responses: readonly SlotResponse[], isAppended = false) => ({
      payload: { responses, isAppended },
    }),
  );
  // Takes the result of `getAreaSearchStates`. Keys missing from the payload keep their
  // continuation, so a partial set of responses does not erase the rest.
  const mergeAreaStates = createAction<Record<string, SearchContinuation>>(`${name}/mergeAreaStates`);
  // Maps a page number to the first day of that page. Refreshing page 2 sends only `{ 2: day }`,
  // and the days of pages 1 and 3 stay available for going back and forth.
  const mergeStartDates = createAction<Record<number, string>>(`${name}/mergeStartDates`);
  const reducer: FieldReducer<SearchResultSlice> = (search, action) => {
    const value = fields.reducer(search, action);
    if (setResponses.match(action)) {
      const { responses, isAppended } = action.payload;
      // Builds a new array even when appending. `refreshSearch` holds on to the old `rawResponse`
      // while it waits, and pushing into that array would change it underneath.
      return { ...value, rawResponse: isAppended ? [...value.rawResponse, ...responses] : responses };
    }
    if (mergeAreaStates.match(action)) {
      return { ...value, multipleData: { ...value.multipleData, ...action.payload } };
    }
    if (mergeStartDates.match(action)) {
      return { ...value, startDatePages: { ...value.startDatePages, ...action.payload } };
    }
    return value;
  };
  return { change: fields.change, setResponses, mergeAreaStates, mergeStartDates, reducer };
}

const mainSearchField = createSearchField("availabilities");
const comparedSearchField = createSearchField("comparedAvailabilities");
const neighbourSearchField = createSearchField("neighbourAvailabilities");
/**
 * Nested in `resourceNextAvailabilities`, hence the longer name. It has no key of its own in
 * `availabilitiesReducers`, and `doctorNextSlotsReducer` runs it instead.
 */
const singleDoctorSearchField = createSearchField("resourceNextAvailabilities/request");

/**
 * The keys are the search names that thunks pass around. Adding a search here also extends
 * `SearchName`, but its reducer must be registered separately.
 */
export const searchActions = {
  main: mainSearchField,
  compared: comparedSearchField,
  neighbour: neighbourSearchField,
  singleDoctor: singleDoctorSearchField,
};
export type SearchName = keyof typeof searchActions;

export const setMultipleData = mainSearchField.mergeAreaStates;

const querystring = createValueField<State["querystring"]>("querystring", {});
export const setStoreQuery = querystring.set;
const view = createValueField<State["currentAvailabilitiesView"]>("currentAvailabilitiesView", DEFAULT_VIEW);
/**
 * Changes only the view. The rows are in `slots`, so they still belong to the previous view until
 * `updateSlotList` replaces them.
 */
export const setViewWithoutRows = view.set;
const rescheduling = createRecordField<State["rescheduling"]>("rescheduling", {
  prevReservation: {},
  nextReservation: {},
  confirmDialog: false,
  loading: false,
});
export const updateRescheduling = rescheduling.change;
const conflictingSlots = createValueField<Id[]>("conflictingSlots", []);
export const setCalendarConflictSlots = conflictingSlots.set;
const loader = createValueField<boolean>("loader", true);
export const setLoader = loader.set;
/**
 * While this is true, `refreshSlots` returns without a request, and `refreshSearch` discards
 * responses that arrive. As it starts as true, no background refresh runs until a caller sets it
 * to false.
 */
const isSearchingField = createValueField<boolean>("isSearching", true);
export const setSearching = isSearchingField.set;
const slots = createRecordField<State["slots"]>("slots", {
  data: [],
  header: {},
  retyFetchAttempts: { attempts: 0, confirmed: false },
});
export const updateSlotList = slots.change;
const listPartViewsField = createValueField<State["partViews"]>("opened", {});
export const setAllListPartViews = listPartViewsField.set;
const comparedSlots = createRecordField<State["comparedSlots"]>("comparedSlots", {
  comparedData: [],
  currentData: [],
  header: {},
  isFetching: false,
  selected: null,
  next: {},
});
export const updateComparedSlots = comparedSlots.change;
/**
 * Null until an insurance is found for which the clinic only accepts requests.
 * `searchWithOtherInsurance` sets it before it shows the banner, so the banner never appears
 * without its data.
 */
const deferredComparisonData = createValueField<State["deferredComparisonData"]>("deferredComparisonData", null);
export const setRequestOnlyInsurance = deferredComparisonData.set;
const weekNavigation = createRecordField<State["weekNavigation"]>("weekNavigation", { top: false, bottom: false });
export const updateWeekNavigationVisibility = weekNavigation.change;
const sponsoredResources = createRecordField<State["sponsoredResources"]>("sponsoredResources", {
  visible: null,
  enabled: SPONSORED_FILTER_ENABLED,
});
export const updateSponsoredDoctorsFilter = sponsoredResources.change;

const createFlagField = (name: string) => createValueField<boolean>(name, false);
const deferredBanner = createFlagField("deferredBanner");
export const setDeferredRequestBannerShown = deferredBanner.set;
const comparisonBanner = createFlagField("comparisonBanner");
export const setInsuranceComparisonBannerShown = comparisonBanner.set;
const conflictsBanner = createFlagField("conflictsBanner");
export const setCalendarConflictsBannerShown = conflictsBanner.set;
/**
 * Set to true only after the neighbour search has been stored, because the dialog offers the slots
 * of that search.
 */
const neighbourDialog = createFlagField("neighbourDialog");
export const setNeighbourLocationsDialogShown = neighbourDialog.set;
const retryDialog = createFlagField("retryDialog");
export const setRetryDialogShown = retryDialog.set;
const lockRequestErrorDialog = createFlagField("lockRequestErrorDialog");
export const setSlotLockedDialogShown = lockRequestErrorDialog.set;
const changeDate = createFlagField("changeDate");
export const setChangeDateButtonShown = changeDate.set;

type DoctorNextSlotsState = State["resourceNextAvailabilities"];
/**
 * `resourceid` and `areaid` identify the entry, so they are mandatory. Anything else in the change
 * is optional.
 */
type DoctorNextSlotChange = Pick<DoctorNextSlot, "resourceid" | "areaid"> & Partial<DoctorNextSlot>;

const doctorNextSlotsField = createRecordField<DoctorNextSlotsState>("resourceNextAvailabilities", {
  request: createEmptySearch(),
  previews: [],
  week: null,
  timer: null,
});
export const updateDoctorNextSlotsState = doctorNextSlotsField.change;
export const addDoctorNextSlot = createAction<DoctorNextSlot>("resourceNextAvailabilities/addNextSlot");
export const updateDoctorNextSlot = createAction<DoctorNextSlotChange>("resourceNextAvailabilities/changeNextSlot");

/**
 * Handles three kinds of action in turn: plain changes to the record, changes to the list of next
 * slots, and actions of the nested search.
 */
const doctorNextSlotsReducer: FieldReducer<DoctorNextSlotsState> = (previousValue, action) => {
  const value = doctorNextSlotsField.reducer(previousValue, action);
  // Adds to the end and does not check for duplicates. Of two entries for the same doctor and
  // area, later updates reach only the first.
  if (addDoctorNextSlot.match(action)) return { ...value, previews: [...value.previews, action.payload] };
  if (updateDoctorNextSlot.match(action)) {
    // Separates the ids from the new values. An entry stored without an area therefore stays
    // without one, even if the change names an area.
    const { resourceid, areaid, ...change } = action.payload;
    // For example, an entry with doctor 5 and no area accepts a change for doctor 5 in area 7,
    // while an entry for doctor 5 in area 2 does not.
    const isSameDoctor = (nextSlot: DoctorNextSlot) =>
      nextSlot.resourceid === resourceid && (!nextSlot.areaid || nextSlot.areaid === areaid);
    const nextSlotToUpdate = value.previews.find(isSameDoctor);
    // Copies only the matching entry, and the others keep their references. If the doctor is not
    // in the list, nothing is added.
    return {
      ...value,
      previews: value.previews.map((nextSlot) =>
        nextSlot === nextSlotToUpdate ? { ...nextSlot, ...change } : nextSlot,
      ),
    };
  }
  // Reads `value.request` rather than the previous one, so a `request` that was just replaced by a
  // plain change is not lost.
  const request = singleDoctorSearchField.reducer(value.request, action);
  // Returning `value` itself lets selectors see that nothing changed when the action was meant for
  // another field.
  return request === value.request ? value : { ...value, request };
};

/** Creates the reducer of a field that gets its value when the store is created, and never changes. */
const createFixedFieldReducer = (name: string) => createFlagField(name).reducer;

/**
 * Every key of the state needs a reducer here, or the code does not compile. Fields made with
 * `createFixedFieldReducer` have no exported setter, so their values must be supplied when the
 * store is created. Keys in `bookingStateReducers` would replace equal keys above them, because
 * the spread comes last.
 */
export const availabilitiesReducers: { [Name in keyof State]: FieldReducer<State[Name]> } = {
  querystring: querystring.reducer,
  isMultiple: createFixedFieldReducer("isMultiple"),
  isMultipleArea: createFixedFieldReducer("isMultipleArea"),
  currentAvailabilitiesView: view.reducer,
  rescheduling: rescheduling.reducer,
  availabilities: mainSearchField.reducer,
  comparedAvailabilities: comparedSearchField.reducer,
  neighbourAvailabilities: neighbourSearchField.reducer,
  resourceNextAvailabilities: doctorNextSlotsReducer,
  conflictingSlots: conflictingSlots.reducer,
  loader: loader.reducer,
  isSearching: isSearchingField.reducer,
  slots: slots.reducer,
  partViews: listPartViewsField.reducer,
  comparedSlots: comparedSlots.reducer,
  deferredBanner: deferredBanner.reducer,
  comparisonBanner: comparisonBanner.reducer,
  conflictsBanner: conflictsBanner.reducer,
  deferredComparisonData: deferredComparisonData.reducer,
  neighbourDialog: neighbourDialog.reducer,
  retryDialog: retryDialog.reducer,
  lockRequestErrorDialog: lockRequestErrorDialog.reducer,
  availabilitiesFeedbackDialog: createFixedFieldReducer("availabilitiesFeedbackDialog"),
  weekNavigation: weekNavigation.reducer,
  changeDate: changeDate.reducer,
  sponsoredResources: sponsoredResources.reducer,
  uploadDocument: uploadDocumentReducer,
  searchPatient: searchPatientReducer,
  policies: policiesReducer,
  ...bookingStateReducers,
};
