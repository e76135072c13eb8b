import { formatTodayInstanceDate } from "../../core/formats/date-helpers.ts";
import { humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { StoreFactory } from "../../core/page/store-factory.ts";
import type { Id } from "../../core/platform-data.ts";
import { getInitialPoliciesState } from "../../records/insurance-cards-state.ts";
import { User } from "../../records/user.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { buildAvailabilitiesSearchParams, buildMultipleAvailabilitiesRequest } from "../search-requests.ts";
import { newFetchRetryAttempts } from "../search-responses.ts";
import { buildSlotListCriteria } from "../slot-list-criteria.ts";
import type { BookableUser, BookingState } from "./booking-state.ts";
import { clearInsuranceComparison } from "./compared-view.ts";
import type { StoreThunk } from "./hooks.ts";
import { availabilitiesReducers, searchActions, updateSlotList } from "./list-reducers.ts";
import { isRescheduling } from "./selectors.ts";
import {
  type AvailabilitiesState,
  createEmptySearch,
  DEFAULT_VIEW,
  isMultipleAppointmentsSearch,
  type SearchCriteria,
  type SearchResultSlice,
} from "./state.ts";
import { getWeekStartingAt } from "./weeks.ts";

/** Returns the signed-in user first, followed by the family members. */
export function getBookableUsers(KIV: Kiv): BookableUser[] {
  const ownId = KIV.getLoggedUserId();
  const people = Object.values(User.getReservationUsersByPatient(KIV)).map(({ id, name }) => ({ id, name }));
  const isSignedInUser = ({ id }: BookableUser) => String(id) === String(ownId);
  return [...people.filter(isSignedInUser), ...people.filter((user) => !isSignedInUser(user))];
}

const SURVEY_STORAGE_KEY = "KIVShowSurveyCriteria";

/**
 * Returns true if the patient should be asked about the offered slots, and then saves that the survey was shown. A
 * repeated search for the same service does not show the survey again.
 */
function markSurveyShownIfDue(KIV: Kiv, { activityid }: SearchCriteria, isMultiple: boolean): boolean {
  const instance = KIV.config.get("instance") as
    | { survey_availabilities_feedback?: { questions?: unknown } }
    | undefined;
  const survey = instance?.survey_availabilities_feedback;
  const isOff =
    isMultiple ||
    KIV.isAdminLoggedIn() ||
    isMobileApp() ||
    !KIV.config.isSettingOn("displayAvailabilitiesFeedbackSurvey") ||
    empty(survey?.questions);
  if (isOff) return false;
  const previousSurvey = KIV.localStorage.get(SURVEY_STORAGE_KEY);
  if (previousSurvey && String(previousSurvey.activityid) === String(activityid)) return false;
  KIV.localStorage.set(SURVEY_STORAGE_KEY, { activityid });
  return true;
}

function createBookingRetryState(KIV: Kiv): BookingState["retryInsertReservation"] {
  const { enableRetryClient, maxRetryClientAttempts } =
    KIV.config.getInstanceConfig("apiConcurrentTroughputLimit")?.insert_reservation ?? {};
  const enabled = !empty(enableRetryClient);
  return { enabled, attempts: 0, maxAttempts: enabled ? Number(maxRetryClientAttempts) || 0 : 0, showDialog: false };
}

function findInsuranceCardPatientId(KIV: Kiv): Id | null {
  if (!KIV.isAdminLoggedIn()) return KIV.getLoggedUserId() ?? null;
  const userid = KIV.AvailabilitiesApp.searchObject?.get("userid");
  return empty(userid) ? null : (userid as Id);
}

/**
 * Returns a search that begins at this day, with pages for the weeks from today until then. If there are no slots from
 * this day on, the list starts today.
 */
function createSearchFromDay(KIV: Kiv, search: SearchResultSlice, day: string): SearchResultSlice {
  const today = { 1: formatTodayInstanceDate(KIV) };
  const pages = { ...search, startDatePages: today };
  const { page, start_date, startDatePages } = getWeekStartingAt(KIV, pages, humanDateToDateObj(KIV, day));
  return {
    ...search,
    searchParams: omitKeys<SearchCriteria, string>({ ...search.searchParams }, ["start_date"]),
    pageCounter: page,
    startDatePages: { ...startDatePages, [page]: start_date, ...today },
  };
}

/** Creates the store that the list of slots and the booking summary share. */
export function loadAvailabilitiesSearch(KIV: Kiv, query: SearchCriteria, isMultiple: boolean): void {
  const app = KIV.AvailabilitiesApp;
  const prevReservation = KIV.localStorage.get("rescheduleReservation") ?? {};
  const criteria = buildSlotListCriteria(KIV, app.searchObject, query, prevReservation, isMultiple);
  const isMultipleArea = Array.isArray(query.areaid) && query.areaid.length > 1;
  const buildRequest = isMultiple ? buildMultipleAvailabilitiesRequest : buildAvailabilitiesSearchParams;
  const search = createEmptySearch(buildRequest(KIV, criteria, isMultipleArea));
  const rescheduling = {
    prevReservation: { ...prevReservation },
    nextReservation: {},
    confirmDialog: false,
    loading: false,
  };
  const rescheduledDay = isRescheduling({ rescheduling, querystring: criteria }) && prevReservation.start_date;
  const state: Partial<AvailabilitiesState> = {
    querystring: criteria,
    isMultiple,
    isMultipleArea,
    rescheduling,
    availabilities: rescheduledDay ? createSearchFromDay(KIV, search, rescheduledDay) : search,
    slots: { data: [], header: {}, retyFetchAttempts: newFetchRetryAttempts(KIV) },
    availabilitiesFeedbackDialog: markSurveyShownIfDue(KIV, query, isMultiple),
    usersList: getBookableUsers(KIV),
    retryInsertReservation: createBookingRetryState(KIV),
    ...getInitialPoliciesState(false, findInsuranceCardPatientId(KIV)),
  };
  app.store = StoreFactory<AvailabilitiesState>(state, availabilitiesReducers);
  if (!isMultiple) app.store.dispatch(reloadForPatient(KIV));
}

/**
 * Makes the next search use the patient in `querystring`. With `isOtherPatient`, also removes the rows, because they
 * were found for the previous patient.
 */
export const reloadForPatient =
  (KIV: Kiv, isOtherPatient = false): StoreThunk =>
  (dispatch, getState) => {
    const { querystring, availabilities } = getState();
    const { searchParams } = availabilities;
    if (isMultipleAppointmentsSearch(searchParams)) {
      const request = { ...searchParams.querystring, userid: querystring.userid };
      dispatch(searchActions.main.change({ searchParams: { ...searchParams, querystring: request } }));
    } else {
      dispatch(searchActions.main.change({ searchParams: { ...searchParams, userid: querystring.userid } }));
    }
    // For another patient, removes the rows, but not the responses, because these contain the slot of the summary.
    if (!isOtherPatient) return;
    dispatch(updateSlotList({ data: [], header: {}, retyFetchAttempts: newFetchRetryAttempts(KIV) }));
    // Keeps the other insurance's responses while its slots are shown, because the booking summary may show one of
    // these slots.
    if (getState().currentAvailabilitiesView === DEFAULT_VIEW) dispatch(clearInsuranceComparison());
  };

/**
 * Removes the found slots. The list then searches again as soon as it is shown. Call this if the chosen slot is no
 * longer free, or if the user wants to choose another one.
 */
export const clearFoundSlots =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    dispatch(searchActions.main.change({ rawResponse: [], multipleData: {} }));
    dispatch(updateSlotList({ data: [], header: {}, retyFetchAttempts: newFetchRetryAttempts(KIV) }));
  };
