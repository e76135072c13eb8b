/*
 * Builds the reducer for each field of the slot list's state, together with the action creators
 * that change it. Simple fields pair one `set` or `change` action with a reducer. The searches
 * share a richer factory, which can also append answers and merge per-area states and page start
 * dates. One of those searches has no top-level field: it lives inside
 * `resourceNextAvailabilities`, whose reducer passes actions on to it. Everything ends in one map
 * from field name to reducer, from which `load.ts` creates the store.
 */
import { createAction } from "@reduxjs/toolkit";
import type { Id } from "../../core/envelope.ts";
import { searchPatientReducer } from "../../kit/clinic/patient-search.ts";
import { uploadDocumentReducer } from "../../kit/clinic/upload-document.ts";
import { policiesReducer } from "../../records/policies-state.ts";
import type { SlotAnswer } from "../slot.ts";
import { bookingReducers } from "./booking-fields.ts";
import { type FieldReducer, recordField, valueField } from "./field.ts";
import {
  type AreaSearchState,
  type AvailabilitiesState,
  DEFAULT_VIEW,
  emptySearch,
  type ResourcePreview,
  type SearchResultSlice,
  SPONSORED_ENABLED,
} from "./state.ts";

type State = AvailabilitiesState;

/** What all searches have in common. */
function searchField(name: string) {
  // The name prefixes every action type made here, so the searches share this code without
  // reacting to each other's actions. Two searches with the same name would change together.
  const fields = recordField<SearchResultSlice>(name, emptySearch());
  // The prepare callback lets callers pass two plain arguments. With `[a]` stored,
  // `setAnswers([b])` leaves `[b]`, while `setAnswers([b], true)` leaves `[a, b]`.
  const setAnswers = createAction(`${name}/setAnswers`, (answers: readonly SlotAnswer[], appended = false) => ({
    payload: { answers, appended },
  }));
  const mergeAreaStates = createAction<Record<string, AreaSearchState>>(`${name}/mergeAreaStates`);
  const mergeStartDates = createAction<Record<number, string>>(`${name}/mergeStartDates`);
  const reducer: FieldReducer<SearchResultSlice> = (search, action) => {
    // The plain field changes run first, and the branches below build on their result. An action
    // has one type, so at most one branch applies to it.
    const value = fields.reducer(search, action);
    if (setAnswers.match(action)) {
      const { answers, appended } = action.payload;
      return { ...value, rawResponse: appended ? [...value.rawResponse, ...answers] : answers };
    }
    // The merge is shallow: an area in the payload replaces its whole former state, and areas not
    // named stay. Merging `{}` therefore removes nothing; to empty the record, `forgetResults`
    // goes through `change` instead.
    if (mergeAreaStates.match(action)) {
      return { ...value, multipleData: { ...value.multipleData, ...action.payload } };
    }
    // Keyed by page number: `{ 1: a, 2: b }` merged with `{ 2: c, 3: d }` gives `{ 1: a, 2: c, 3:
    // d }`.
    if (mergeStartDates.match(action)) {
      return { ...value, startDatePages: { ...value.startDatePages, ...action.payload } };
    }
    return value;
  };
  return { change: fields.change, setAnswers, mergeAreaStates, mergeStartDates, reducer };
}

const main = searchField("availabilities");
const compared = searchField("comparedAvailabilities");
const neighbour = searchField("neighbourAvailabilities");
/**
 * The slash in the name mirrors the nesting in the state. This reducer is not in the map below;
 * `nextAvailabilitiesReducer` calls it on the `request` part.
 */
const ofResource = searchField("resourceNextAvailabilities/request");

/** The changes of each search. */
export const searches = { main, compared, neighbour, ofResource };
export type SearchName = keyof typeof searches;

/**
 * Reaches the main search only; the others need their own `mergeAreaStates`.
 */
export const setMultipleData = main.mergeAreaStates;

/**
 * Holds the criteria as one value, so a caller that wants to alter some of them spreads the
 * current ones first, as `nameWanted` does.
 */
const querystring = valueField<State["querystring"]>("querystring", {});
export const setStoreQuery = querystring.set;
const view = valueField<State["currentAvailabilitiesView"]>("currentAvailabilitiesView", DEFAULT_VIEW);
export const setCurrentView = view.set;
const rescheduling = recordField<State["rescheduling"]>("rescheduling", {
  prevReservation: {},
  nextReservation: {},
  confirmDialog: false,
  loading: false,
});
export const changeRescheduling = rescheduling.change;
const conflictingSlots = valueField<Id[]>("conflictingSlots", []);
export const setConflictingSlots = conflictingSlots.set;
const loader = valueField<boolean>("loader", true);
export const setLoader = loader.set;
const isSearching = valueField<boolean>("isSearching", true);
export const setSearching = isSearching.set;
/**
 * These are only defaults: `loadAvailabilitiesSearch` supplies its own `slots`, with retry
 * attempts made by `newFetchRetryAttempts`.
 */
const slots = recordField<State["slots"]>("slots", {
  data: [],
  header: {},
  retyFetchAttempts: { attempts: 0, confirmed: false },
});
export const changeSlots = slots.change;
const opened = valueField<State["opened"]>("opened", {});
export const setOpened = opened.set;
const comparedSlots = recordField<State["comparedSlots"]>("comparedSlots", {
  comparedData: [],
  currentData: [],
  header: {},
  isFetching: false,
  selected: null,
  next: {},
});
export const changeComparedSlots = comparedSlots.change;
const deferredComparisonData = valueField<State["deferredComparisonData"]>("deferredComparisonData", null);
export const setDeferredComparisonData = deferredComparisonData.set;
const weekNavigation = recordField<State["weekNavigation"]>("weekNavigation", { top: false, bottom: false });
export const changeWeekNavigation = weekNavigation.change;
const sponsoredResources = recordField<State["sponsoredResources"]>("sponsoredResources", {
  visible: null,
  enabled: SPONSORED_ENABLED,
});
export const changeSponsoredResources = sponsoredResources.change;

const flag = (name: string) => valueField<boolean>(name, false);
const deferredBanner = flag("deferredBanner");
export const setDeferredBanner = deferredBanner.set;
const comparisonBanner = flag("comparisonBanner");
export const setComparisonBanner = comparisonBanner.set;
const conflictsBanner = flag("conflictsBanner");
export const setConflictsBanner = conflictsBanner.set;
const neighbourDialog = flag("neighbourDialog");
export const setNeighbourDialog = neighbourDialog.set;
const retryDialog = flag("retryDialog");
export const setRetryDialog = retryDialog.set;
const lockRequestErrorDialog = flag("lockRequestErrorDialog");
export const setLockRequestErrorDialog = lockRequestErrorDialog.set;
const changeDate = flag("changeDate");
export const setChangeDate = changeDate.set;

type NextAvailabilities = State["resourceNextAvailabilities"];
/**
 * The two ids say which preview is meant, and whatever else is present is the change.
 * `loadPreviews` sends no `areaid`, only the resource with its data and status.
 */
type PreviewChange = Pick<ResourcePreview, "resourceid" | "areaid"> & Partial<ResourcePreview>;

/**
 * `week` is the `wanted` object for which previews were last started, compared by identity, so the
 * same week is not looked up twice. `timer` is the handle of the pending pause, kept here so that
 * it can be cancelled when the patient leaves the list.
 */
const nextAvailabilities = recordField<NextAvailabilities>("resourceNextAvailabilities", {
  request: emptySearch(),
  previews: [],
  week: null,
  timer: null,
});
export const changeNextAvailabilities = nextAvailabilities.change;
export const addPreview = createAction<ResourcePreview>("resourceNextAvailabilities/addPreview");
export const changePreview = createAction<PreviewChange>("resourceNextAvailabilities/changePreview");

const nextAvailabilitiesReducer: FieldReducer<NextAvailabilities> = (before, action) => {
  const value = nextAvailabilities.reducer(before, action);
  // Appends without looking for an existing entry. If a resource were added twice, a later change
  // would reach only the first match.
  if (addPreview.match(action)) return { ...value, previews: [...value.previews, action.payload] };
  if (changePreview.match(action)) {
    const { resourceid, areaid, ...change } = action.payload;
    // An entry without an area matches on the resource alone; one with an area needs that area
    // too. The comparison is strict, so `7` and `"7"` are different ids.
    const isMeant = (one: ResourcePreview) => one.resourceid === resourceid && (!one.areaid || one.areaid === areaid);
    const changed = value.previews.find(isMeant);
    // Only the first match is replaced, and it keeps its own ids because they were taken out of
    // `change`. For entries `{ resourceid: 7 }` and `{ resourceid: 7, areaid: 3 }`, a change for 7
    // and 3 lands on the first. Without a match `changed` is undefined, which equals no entry, so
    // the contents stay as they were.
    return { ...value, previews: value.previews.map((one) => (one === changed ? { ...one, ...change } : one)) };
  }
  const request = ofResource.reducer(value.request, action);
  // Handing back `value` itself when the nested search did not change keeps its identity, so
  // comparisons by reference see no change.
  return request === value.request ? value : { ...value, request };
};

/** Set when the store is made, and kept. */
const fixed = (name: string) => flag(name).reducer;

/**
 * The mapped type demands a reducer for each key of the state, so a new state field without one
 * does not compile. `bookingReducers` is spread last and would win over an entry of the same name
 * above it.
 */
export const reducers: { [Name in keyof State]: FieldReducer<State[Name]> } = {
  querystring: querystring.reducer,
  isMultiple: fixed("isMultiple"),
  isMultipleArea: fixed("isMultipleArea"),
  currentAvailabilitiesView: view.reducer,
  rescheduling: rescheduling.reducer,
  availabilities: main.reducer,
  comparedAvailabilities: compared.reducer,
  neighbourAvailabilities: neighbour.reducer,
  resourceNextAvailabilities: nextAvailabilitiesReducer,
  conflictingSlots: conflictingSlots.reducer,
  loader: loader.reducer,
  isSearching: isSearching.reducer,
  slots: slots.reducer,
  opened: opened.reducer,
  comparedSlots: comparedSlots.reducer,
  deferredBanner: deferredBanner.reducer,
  comparisonBanner: comparisonBanner.reducer,
  conflictsBanner: conflictsBanner.reducer,
  deferredComparisonData: deferredComparisonData.reducer,
  neighbourDialog: neighbourDialog.reducer,
  retryDialog: retryDialog.reducer,
  lockRequestErrorDialog: lockRequestErrorDialog.reducer,
  availabilitiesFeedbackDialog: fixed("availabilitiesFeedbackDialog"),
  weekNavigation: weekNavigation.reducer,
  changeDate: changeDate.reducer,
  sponsoredResources: sponsoredResources.reducer,
  uploadDocument: uploadDocumentReducer,
  searchPatient: searchPatientReducer,
  policies: policiesReducer,
  ...bookingReducers,
};
