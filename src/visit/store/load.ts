/*
 * Works out the state that the slot list and the booking summary start from, using the query, the
 * instance's configuration and what local storage remembers of an appointment being moved. The
 * criteria become a request for one or for several services, and a move opens the list at the old
 * appointment's day. The store is then put on `AvailabilitiesApp`, replacing the one before. Two
 * actions work on it later: one puts the current patient into the main search, the other drops its
 * results. Neither searches by itself.
 */
import type { Id } from "../../core/envelope.ts";
import { formatTodayInstanceDate } from "../../core/formats/date-helpers.ts";
import { humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { StoreFactory } from "../../core/page/store-factory.ts";
import { getInitialPoliciesState } from "../../records/policies-state.ts";
import { User } from "../../records/user.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { criteriaOfList } from "../criteria-of-list.ts";
import { newFetchRetryAttempts } from "../search-answers.ts";
import { buildAvailabilitiesSearchParams, buildMultipleAvailabilitiesRequest } from "../search-requests.ts";
import type { BookableUser, BookingState } from "./booking-state.ts";
import { changeSlots, reducers, searches } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { forgetComparison } from "./other-insurance.ts";
import { isRescheduling } from "./selectors.ts";
import {
  type AvailabilitiesState,
  DEFAULT_VIEW,
  emptySearch,
  isMultipleRequest,
  type SearchCriteria,
  type SearchResultSlice,
} from "./state.ts";
import { weekOfDate } from "./weeks.ts";

/** The signed-in user first, then the relatives. */
export function getBookableUsers(KIV: Kiv): BookableUser[] {
  // Ids are compared as strings, since they may come as numbers or as text. Both filters keep the
  // given order, and if no id equals the user's own, the list simply stays in that order.
  const ownId = KIV.getLoggedUserId();
  const people = Object.values(User.getReservationUsersByPatient(KIV)).map(({ id, name }) => ({ id, name }));
  const isOwn = ({ id }: BookableUser) => String(id) === String(ownId);
  return [...people.filter(isOwn), ...people.filter((one) => !isOwn(one))];
}

const SURVEYED = "KIVShowSurveyCriteria";

/** Whether the patient is asked about the offered times; once for each service. */
function offersSurvey(KIV: Kiv, { activityid }: SearchCriteria, isMultiple: boolean): boolean {
  const instance = KIV.config.get("instance") as
    | { survey_availabilities_feedback?: { questions?: unknown } }
    | undefined;
  const survey = instance?.survey_availabilities_feedback;
  // Checked before storage is touched, so a survey that is switched off or has no questions does
  // not count as asked.
  const isOff =
    isMultiple ||
    KIV.isAdminLoggedIn() ||
    isMobileApp() ||
    !KIV.config.isSettingOn("displayAvailabilitiesFeedbackSurvey") ||
    empty(survey?.questions);
  if (isOff) return false;
  const asked = KIV.localStorage.get(SURVEYED);
  if (asked && String(asked.activityid) === String(activityid)) return false;
  // Answering true also records the service, so this is not a plain query: a second call for the
  // same `activityid` returns false. Call it once for each store.
  KIV.localStorage.set(SURVEYED, { activityid });
  return true;
}

function insertRetries(KIV: Kiv): BookingState["retryInsertReservation"] {
  // A missing configuration section falls back to `{}`, which leaves retries disabled with a
  // maximum of 0. When enabled, a limit of `"3"` becomes 3, and one that is no number becomes 0
  // rather than NaN.
  const { enableRetryClient, maxRetryClientAttempts } =
    KIV.config.getInstanceConfig("apiConcurrentTroughputLimit")?.insert_reservation ?? {};
  const enabled = !empty(enableRetryClient);
  return { enabled, attempts: 0, maxAttempts: enabled ? Number(maxRetryClientAttempts) || 0 : 0, showDialog: false };
}

function searchedPatient(KIV: Kiv): Id | null {
  // Patients search for themselves, and a visitor who is not signed in gives null. An
  // administrator searches for the patient named in the search object, which may be nobody yet.
  if (!KIV.isAdminLoggedIn()) return KIV.getLoggedUserId() ?? null;
  const userid = KIV.AvailabilitiesApp.searchObject?.get("userid");
  return empty(userid) ? null : (userid as Id);
}

/** Opens at a day, with the weeks from today on before it. Where nothing is free from that day on, it begins today. */
function openAtDay(KIV: Kiv, search: SearchResultSlice, day: string): SearchResultSlice {
  // Page 1 is today. `weekOfDate` gets only this page as known, so it counts the wanted day's page
  // from today and not from the start of the search.
  const today = { 1: formatTodayInstanceDate(KIV) };
  const pages = { ...search, startDatePages: today };
  const { page, start_date, startDatePages } = weekOfDate(KIV, pages, humanDateToDateObj(KIV, day));
  // The start date leaves the criteria and is kept under its page number instead. If the day falls
  // on page 3, the list opens at page 3 with that page's date recorded. `today` is spread last, so
  // page 1 begins today even when the day itself falls on page 1.
  return {
    ...search,
    searchParams: omitKeys<SearchCriteria, string>({ ...search.searchParams }, ["start_date"]),
    pageCounter: page,
    startDatePages: { ...startDatePages, [page]: start_date, ...today },
  };
}

/** Makes the store that the slot list and the booking summary share. */
export function loadAvailabilitiesSearch(KIV: Kiv, query: SearchCriteria, isMultiple: boolean): void {
  const app = KIV.AvailabilitiesApp;
  const prevReservation = KIV.localStorage.get("rescheduleReservation") ?? {};
  const criteria = criteriaOfList(KIV, app.searchObject, query, prevReservation, isMultiple);
  // One area in an array is still a single place: `["5"]` gives false and `["5", "8"]` gives true.
  const isMultipleArea = Array.isArray(query.areaid) && query.areaid.length > 1;
  const buildRequest = isMultiple ? buildMultipleAvailabilitiesRequest : buildAvailabilitiesSearchParams;
  const search = emptySearch(buildRequest(KIV, criteria, isMultipleArea));
  const rescheduling = {
    prevReservation: { ...prevReservation },
    nextReservation: {},
    confirmDialog: false,
    loading: false,
  };
  // The whole state does not exist yet, so `isRescheduling` gets just the two parts passed here.
  // The result is the old appointment's day, or something falsy when nothing is moved or no day is
  // known; then the list opens with the plain search.
  const movedDay = isRescheduling({ rescheduling, querystring: criteria }) && prevReservation.start_date;
  const state: Partial<AvailabilitiesState> = {
    querystring: criteria,
    isMultiple,
    isMultipleArea,
    rescheduling,
    availabilities: movedDay ? openAtDay(KIV, search, movedDay) : search,
    slots: { data: [], header: {}, retyFetchAttempts: newFetchRetryAttempts(KIV) },
    availabilitiesFeedbackDialog: offersSurvey(KIV, query, isMultiple),
    usersList: getBookableUsers(KIV),
    retryInsertReservation: insertRetries(KIV),
    ...getInitialPoliciesState(false, searchedPatient(KIV)),
  };
  // The store has to be in place before the dispatch below, which reads the state just built.
  // Fields left out of `state` are not set here.
  app.store = StoreFactory<AvailabilitiesState>(state, reducers);
  // Copies the `userid` of the stored criteria into the request. Without the second argument it
  // stops there and leaves rows and comparison alone.
  if (!isMultiple) app.store.dispatch(reloadForPatient(KIV));
}

/** The next search of this list finds what is free for the patient whom the booking is for now. */
export const reloadForPatient =
  (KIV: Kiv, isOtherPatient = false): StoreAction =>
  (dispatch, getState) => {
    const { querystring, availabilities } = getState();
    const { searchParams } = availabilities;
    // A request for several services carries its criteria one level deeper, in its own
    // `querystring`, so the patient has to be written there. Otherwise `userid` sits directly in
    // the search parameters.
    if (isMultipleRequest(searchParams)) {
      const request = { ...searchParams.querystring, userid: querystring.userid };
      dispatch(searches.main.change({ searchParams: { ...searchParams, querystring: request } }));
    } else {
      dispatch(searches.main.change({ searchParams: { ...searchParams, userid: querystring.userid } }));
    }
    // The answers stay: the summary's own slot is among them.
    if (!isOtherPatient) return;
    // Empties the rows and renews the retry budget, because both belonged to the former patient.
    dispatch(changeSlots({ data: [], header: {}, retyFetchAttempts: newFetchRetryAttempts(KIV) }));
    // The summary's own slot may come from the other insurance, whose answers stay as long as it is shown.
    if (getState().currentAvailabilitiesView === DEFAULT_VIEW) dispatch(forgetComparison());
  };

/** After a chosen slot turned out to be taken: the list searches again as soon as it is shown. */
export const forgetResults =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    // Both results go in one action and the search parameters are not touched, so the same search
    // can be made again. `multipleData` is overwritten here because `mergeAreaStates` could not
    // remove areas.
    dispatch(searches.main.change({ rawResponse: [], multipleData: {} }));
    dispatch(changeSlots({ data: [], header: {}, retyFetchAttempts: newFetchRetryAttempts(KIV) }));
  };
