/*
 * Builds the reducers for the slot list's state, together with the actions that change it. Simple
 * fields come from shared factories for records and single values. The four searches use one local
 * factory that adds merging actions, and one of these searches is nested inside the state of the
 * doctor previews. `availabilitiesReducers` then gathers the reducers under the keys of the state,
 * along with some from other modules. Reducers recognise their actions by type, so the names
 * passed to the factories must stay distinct.
 */
import { createAction } from "@reduxjs/toolkit";
import type { Id } from "../../core/platform-data.ts";
import { uploadDocumentReducer } from "../../kit/clinic/documents-slice.ts";
import { searchPatientReducer } from "../../kit/clinic/patient-search.ts";
import { policiesReducer } from "../../records/policies-state.ts";
import type { SlotResponse } from "../slot.ts";
import { bookingStateReducers } from "./booking-fields.ts";
import { createRecordField, createValueField, type FieldReducer } from "./field-reducers.ts";
import {
  type AreaSearchState,
  type AvailabilitiesState,
  createEmptySearch,
  DEFAULT_VIEW,
  type DoctorPreview,
  type SearchResultSlice,
  SPONSORED_ENABLED,
} from "./state.ts";

type State = AvailabilitiesState;

/** Creates the store field of one search, with the actions that all searches have. */
function createSearchField(name: string) {
  // Handles the plain members of the search. The three actions below exist because they combine
  // their payload with the stored value, which callers would otherwise have to read and copy
  // first.
  const fields = createRecordField<SearchResultSlice>(name, createEmptySearch());
  // Replaces the stored responses unless `isAppended` is true. With [A, B] stored, sending [C]
  // leaves [C], and sending [C] with `true` leaves [A, B, C].
  const setResponses = createAction(
    `${name}/setResponses`,
    (responses: readonly SlotResponse[], isAppended = false) => ({
      payload: { responses, isAppended },
    }),
  );
  // Merges one level deep. An entry in the payload replaces the whole old entry with the same key,
  // and keys that the payload leaves out keep their state.
  const mergeAreaStates = createAction<Record<string, AreaSearchState>>(`${name}/mergeAreaStates`);
  const mergeStartDates = createAction<Record<number, string>>(`${name}/mergeStartDates`);
  // The plain change runs first, and the merges start from its result. Each branch copies the
  // search instead of modifying it, because Redux detects changes by comparing references.
  const reducer: FieldReducer<SearchResultSlice> = (search, action) => {
    const value = fields.reducer(search, action);
    if (setResponses.match(action)) {
      const { responses, isAppended } = action.payload;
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

/**
 * The name becomes the prefix of the action types, such as `availabilities/setResponses`. Two
 * searches with the same name would both react to each other's responses.
 */
const main = createSearchField("availabilities");
const compared = createSearchField("comparedAvailabilities");
const neighbour = createSearchField("neighbourAvailabilities");
const singleDoctor = createSearchField("resourceNextAvailabilities/request");

export const searchActions = { main, compared, neighbour, singleDoctor };
export type SearchName = keyof typeof searchActions;

/**
 * The same action as `searchActions.main.mergeAreaStates`, so it leaves the other three searches
 * alone.
 */
export const setMultipleData = main.mergeAreaStates;

const querystring = createValueField<State["querystring"]>("querystring", {});
export const setStoreQuery = querystring.set;
const view = createValueField<State["currentAvailabilitiesView"]>("currentAvailabilitiesView", DEFAULT_VIEW);
export const setCurrentView = view.set;
const rescheduling = createRecordField<State["rescheduling"]>("rescheduling", {
  prevReservation: {},
  nextReservation: {},
  confirmDialog: false,
  loading: false,
});
export const updateRescheduling = rescheduling.change;
const conflictingSlots = createValueField<Id[]>("conflictingSlots", []);
export const setConflictingSlots = conflictingSlots.set;
/**
 * Like `isSearching` below, starts as true, so the state already counts as loading before the
 * first search has been dispatched.
 */
const loader = createValueField<boolean>("loader", true);
export const setLoader = loader.set;
const isSearchingField = createValueField<boolean>("isSearching", true);
export const setSearching = isSearchingField.set;
const slots = createRecordField<State["slots"]>("slots", {
  data: [],
  header: {},
  retyFetchAttempts: { attempts: 0, confirmed: false },
});
export const updateSlots = slots.change;
/**
 * The state key is `partViews`, as registered in `availabilitiesReducers`. The name `opened` only
 * identifies the field to the factory.
 */
const partViewsField = createValueField<State["partViews"]>("opened", {});
export const setPartViews = partViewsField.set;
const comparedSlots = createRecordField<State["comparedSlots"]>("comparedSlots", {
  comparedData: [],
  currentData: [],
  header: {},
  isFetching: false,
  selected: null,
  next: {},
});
export const updateComparedSlots = comparedSlots.change;
const deferredComparisonData = createValueField<State["deferredComparisonData"]>("deferredComparisonData", null);
export const setRequestOnlyInsurance = deferredComparisonData.set;
const weekNavigation = createRecordField<State["weekNavigation"]>("weekNavigation", { top: false, bottom: false });
export const updateWeekNavigation = weekNavigation.change;
const sponsoredResources = createRecordField<State["sponsoredResources"]>("sponsoredResources", {
  visible: null,
  enabled: SPONSORED_ENABLED,
});
export const updateSponsoredResources = sponsoredResources.change;

/**
 * Flags start as false, so a banner, dialog or button stays hidden until its setter is dispatched
 * with true.
 */
const createFlagField = (name: string) => createValueField<boolean>(name, false);
const deferredBanner = createFlagField("deferredBanner");
export const setDeferredBanner = deferredBanner.set;
const comparisonBanner = createFlagField("comparisonBanner");
export const setComparisonBanner = comparisonBanner.set;
const conflictsBanner = createFlagField("conflictsBanner");
export const setConflictsBanner = conflictsBanner.set;
const neighbourDialog = createFlagField("neighbourDialog");
export const setNeighbourLocationsDialog = neighbourDialog.set;
const retryDialog = createFlagField("retryDialog");
export const setRetryDialog = retryDialog.set;
const lockRequestErrorDialog = createFlagField("lockRequestErrorDialog");
export const setLockRequestErrorDialog = lockRequestErrorDialog.set;
const changeDate = createFlagField("changeDate");
export const setDateChangeShown = changeDate.set;

type DoctorPreviewsState = State["resourceNextAvailabilities"];
/**
 * Both ids are required because they select the preview. The other members are optional, and those
 * left out keep their stored values.
 */
type DoctorPreviewChange = Pick<DoctorPreview, "resourceid" | "areaid"> & Partial<DoctorPreview>;

/**
 * `request` is a complete search of its own. The actions of `searchActions.singleDoctor` change it
 * through the reducer below.
 */
const doctorPreviewsField = createRecordField<DoctorPreviewsState>("resourceNextAvailabilities", {
  request: createEmptySearch(),
  previews: [],
  week: null,
  timer: null,
});
export const updateDoctorPreviews = doctorPreviewsField.change;
/**
 * Appends without looking for an existing preview of the same doctor, so callers must avoid
 * duplicates themselves.
 */
export const addDoctorPreview = createAction<DoctorPreview>("resourceNextAvailabilities/addPreview");
export const updateDoctorPreview = createAction<DoctorPreviewChange>("resourceNextAvailabilities/changePreview");

const doctorPreviewsReducer: FieldReducer<DoctorPreviewsState> = (previousValue, action) => {
  // Has to come first, because `updateDoctorPreviews` may also replace `request`, and the nested
  // search must continue from the new one.
  const value = doctorPreviewsField.reducer(previousValue, action);
  if (addDoctorPreview.match(action)) return { ...value, previews: [...value.previews, action.payload] };
  if (updateDoctorPreview.match(action)) {
    // Takes the ids out of the change, so they only serve to find the preview and never overwrite
    // the ids stored in it.
    const { resourceid, areaid, ...change } = action.payload;
    // A preview without an area matches a change for any area of its doctor. The comparison is
    // strict, so 5 and "5" are different ids.
    const isSamePreview = (preview: DoctorPreview) =>
      preview.resourceid === resourceid && (!preview.areaid || preview.areaid === areaid);
    // Only the first match is updated. With previews for doctor 5 in areas 1 and 2, a change for
    // area 2 skips the first and finds the second. Without a match this is undefined, and the map
    // below returns each preview as it was.
    const previewToUpdate = value.previews.find(isSamePreview);
    return {
      ...value,
      previews: value.previews.map((preview) => (preview === previewToUpdate ? { ...preview, ...change } : preview)),
    };
  }
  // Passes the remaining actions on to the nested search. Its types start with
  // `resourceNextAvailabilities/request/`, so they cannot be confused with the preview actions
  // above.
  const request = singleDoctor.reducer(value.request, action);
  // Keeps the same object if the nested search did not change. A new one for each unrelated action
  // would make subscribers of this field update for nothing.
  return request === value.request ? value : { ...value, request };
};

/** Creates the reducer of a field that gets its value when the store is created, and never changes. */
const createFixedFieldReducer = (name: string) => createFlagField(name).reducer;

/**
 * The mapped type makes the compiler reject a state key without a reducer, or with a reducer for
 * another value type. A new state field therefore needs an entry here. The booking reducers are
 * spread last, so they would win if a key occurred twice.
 */
export const availabilitiesReducers: { [Name in keyof State]: FieldReducer<State[Name]> } = {
  querystring: querystring.reducer,
  isMultiple: createFixedFieldReducer("isMultiple"),
  isMultipleArea: createFixedFieldReducer("isMultipleArea"),
  currentAvailabilitiesView: view.reducer,
  rescheduling: rescheduling.reducer,
  availabilities: main.reducer,
  comparedAvailabilities: compared.reducer,
  neighbourAvailabilities: neighbour.reducer,
  resourceNextAvailabilities: doctorPreviewsReducer,
  conflictingSlots: conflictingSlots.reducer,
  loader: loader.reducer,
  isSearching: isSearchingField.reducer,
  slots: slots.reducer,
  partViews: partViewsField.reducer,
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
