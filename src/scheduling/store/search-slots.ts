import { formatWeekdayDayMonth } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { HandledException, isSessionLost } from "../../core/requests/response-check.ts";
import { t } from "../../translations/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { sleep } from "../../utilities/promises.ts";
import { getRouteWithCriterion } from "../../utilities/query.ts";
import type { CriteriaFields } from "../criteria.ts";
import { getSuggestedInsurance } from "../insurance-comparison.ts";
import {
  classifyAvailabilitiesFallback,
  classifyAvailabilitiesResponses,
  getAreaSearchStates,
  isSearchFailure,
  newFetchRetryAttempts,
  RETRY_LATER,
  SHOW_RESULTS,
  THROUGHPUT_LIMIT_EXCEPTION,
} from "../search-responses.ts";
import { type Availability, getSlots, getSolutions, type SlotResponse } from "../slot.ts";
import { canRequestAppointment } from "./deferred-request.ts";
import { fetchSlotsOfWeek } from "./fetch-slots.ts";
import type { StoreThunk } from "./hooks.ts";
import {
  type SearchName,
  searchActions,
  setAllListPartViews,
  setCalendarConflictSlots,
  setCalendarConflictsBannerShown,
  setChangeDateButtonShown,
  setDeferredRequestBannerShown,
  setRetryDialogShown,
  setSearching,
  updateSlotList,
  updateSponsoredDoctorsFilter,
  updateWeekNavigationVisibility,
} from "./list-reducers.ts";
import { offerSlotsAtNeighbourLocations, searchNeighbourLocations } from "./neighbour-locations.ts";
import { buildSlotListRows, type SlotListRows } from "./rows.ts";
import { getSearch, getSearchName, getShownSearch, isRescheduling, isStateOfCurrentStore } from "./selectors.ts";
import { type AvailabilitiesState, isMultipleAppointmentsSearch, type RequestedWeek } from "./state.ts";
import { isDateBefore } from "./weeks.ts";

/** Delay before the next retry, if the platform is overloaded. */
const RETRY_DELAY_MS = 1000;

/**
 * Repeats the search from this day on, perhaps with another insurance, and returns the responses without changing the
 * list.
 */
export const fetchSlotResponses =
  (KIV: Kiv, start_date?: string, insuranceCriteria: CriteriaFields = {}): StoreThunk<Promise<SlotResponse[]>> =>
  async (_, getState) => {
    const search = getSearch(getState(), "main");
    const { searchParams: originalParams } = search;
    const searchParams = isMultipleAppointmentsSearch(originalParams)
      ? { ...originalParams, querystring: { ...originalParams.querystring, ...insuranceCriteria } }
      : { ...originalParams, ...insuranceCriteria };
    return fetchSlotsOfWeek(KIV, { ...search, searchParams }, { page: 1, start_date });
  };

/**
 * Searches the chosen slots again, and returns them in the current language. A slot that the search does not find stays
 * unchanged: it may be taken, or belong to another insurance.
 */
export const fetchTranslatedSlots =
  (KIV: Kiv, chosenSlots: readonly Availability[]): StoreThunk<Promise<Availability[]>> =>
  async (dispatch) => {
    const responses = await dispatch(fetchSlotResponses(KIV, chosenSlots[0]?.start_date));
    const translatedSlots = [
      ...responses.flatMap(getSlots),
      ...responses.flatMap(getSolutions).flatMap((solution) => solution.availabilities),
    ];
    const isSameSlot = (slot: Availability, otherSlot: Availability) =>
      String(slot.id) === String(otherSlot.id) && String(slot.insuranceid) === String(otherSlot.insuranceid);
    return chosenSlots.map(
      (slot) => translatedSlots.find((translatedSlot) => isSameSlot(translatedSlot, slot)) ?? slot,
    );
  };

/** Whether this is still the latest request of the shown list. */
const isLatestRequest = (KIV: Kiv, state: AvailabilitiesState, name: SearchName, requestedWeek: RequestedWeek) =>
  isStateOfCurrentStore(KIV, state) &&
  getSearch(state, name).requestedWeek === requestedWeek &&
  getSearchName(state.currentAvailabilitiesView) === name;

/**
 * Shows a single warning if only some locations could be searched. Otherwise shows one message for each kind of
 * problem, but none if the platform is overloaded.
 */
function notifySearchProblems(KIV: Kiv, responses: readonly SlotResponse[]): void {
  if (responses.some(({ result }) => result === "OK") && responses.some(isSearchFailure)) {
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Places Not Searched") });
    return;
  }
  const problems = new Map(responses.map((response) => [response.exception ?? "", response]));
  for (const [exception, response] of problems) {
    if (exception === THROUGHPUT_LIMIT_EXCEPTION) continue;
    if (exception === NO_RESPONSE_EXCEPTION) {
      // Without a connection, the request layer has already shown a message.
      if (navigator.onLine) KIV.execute("KIV:alert:danger", { msg: response.msg, showReloadPage: true });
      continue;
    }
    try {
      KIV.checkAjaxResponse(response);
    } catch (error) {
      if (!(error instanceof HandledException)) throw error;
    }
  }
}

/**
 * Shows why the list still contains the previous week: the requested week has no slots, or the platform is overloaded.
 */
function notifyNoSlotsInWeek(
  KIV: Kiv,
  responses: readonly SlotResponse[],
  { start_date, continuesSearch }: RequestedWeek,
): void {
  const isBusy = responses.every(({ exception }) => exception === THROUGHPUT_LIMIT_EXCEPTION);
  if (!isBusy && responses.every(isSearchFailure)) return;
  // Mentions a chosen date in the message, because there may be slots between the shown week and that date.
  const notFoundMsg =
    start_date && !continuesSearch
      ? t("Kiv No Availabilities From", [formatWeekdayDayMonth(KIV, start_date)])
      : t("Kiv No Later Availabilities");
  KIV.execute("KIV:alert", { type: "warning", msg: isBusy ? t("Kiv Request Not Available") : notFoundMsg });
}

const markCalendarConflicts =
  (
    KIV: Kiv,
    name: SearchName,
    requestedWeek: RequestedWeek,
    responses: readonly SlotResponse[],
  ): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // Only the mobile app can read the phone's calendar.
    const conflictsCode = isMobileApp(true) ? await import("../calendar-conflicts.ts").catch(KIV.log) : undefined;
    const ids = (await conflictsCode?.findDeviceCalendarConflicts(KIV, responses)) ?? [];
    if (!isLatestRequest(KIV, getState(), name, requestedWeek)) return;
    dispatch(setCalendarConflictSlots(ids));
    dispatch(setCalendarConflictsBannerShown(ids.length > 0));
  };

/** Shows the rows of a week, or that nothing was found. */
export const showSlotListRows =
  (KIV: Kiv, { data, header, hasScores }: SlotListRows): StoreThunk =>
  (dispatch, getState) => {
    const hasRows = data.length > 0;
    dispatch(updateSlotList({ data, header }));
    dispatch(updateWeekNavigationVisibility({ top: hasRows, bottom: hasRows }));
    dispatch(setChangeDateButtonShown(hasRows));
    dispatch(updateSponsoredDoctorsFilter({ visible: hasScores && KIV.isAdminLoggedIn() }));
    dispatch(setSearching(false));
    const [slot] = getShownSearch(getState()).rawResponse.flatMap(getSlots);
    if (slot && slot.isHiddenArea === undefined)
      import("./remote-service.ts").then(
        ({ hideLocationsOfRemoteService }) => dispatch(hideLocationsOfRemoteService(KIV)),
        KIV.log,
      );
  };

/**
 * Asks the patient whether to retry after the first refusal. If the patient agrees, the app retries automatically while
 * retries are left.
 */
const askOrRetrySearch =
  (
    KIV: Kiv,
    name: SearchName,
    requestedWeek: RequestedWeek,
    responses: readonly SlotResponse[],
  ): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { data, retyFetchAttempts } = getState().slots;
    const { attempts, confirmed } = retyFetchAttempts;
    if (!confirmed) {
      // Saves the responses before the dialog asks whether to retry. If the patient declines, the list can then show
      // why it is empty.
      if (data.length === 0) dispatch(searchActions[name].setResponses(responses));
      dispatch(setRetryDialogShown(true));
      dispatch(setSearching(false));
      return;
    }
    dispatch(updateSlotList({ retyFetchAttempts: { attempts: attempts - 1, confirmed } }));
    await sleep(RETRY_DELAY_MS);
    if (isLatestRequest(KIV, getState(), name, requestedWeek)) await dispatch(searchWeek(KIV, { ...requestedWeek }));
  };

export const hasSlots = (responses: readonly SlotResponse[]): boolean =>
  responses.some((response) => getSlots(response).length + getSolutions(response).length > 0);

/** Whether it is unknown if there are slots, because the search failed or the session has expired. */
const hasNoSlotInformation = (response: SlotResponse): boolean => isSearchFailure(response) || isSessionLost(response);

/**
 * Searches again without insurance if there are no slots with the prefilled insurance. Returns true if only this search
 * finds slots.
 */
const checkForSlotsWithoutInsurance =
  (KIV: Kiv, { start_date }: RequestedWeek, ownResponses: readonly SlotResponse[]): StoreThunk<Promise<boolean>> =>
  async (dispatch) => {
    if (hasSlots(ownResponses) || ownResponses.some(hasNoSlotInformation)) return false;
    return hasSlots(await dispatch(fetchSlotResponses(KIV, start_date, { insuranceid: "" })));
  };

/** Searches a week for the current view and shows it. */
export const searchWeek =
  (KIV: Kiv, requestedWeek: RequestedWeek): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const name = getSearchName(getState().currentAvailabilitiesView);
    const { change, setResponses, mergeAreaStates, mergeStartDates } = searchActions[name];
    const { pinnedRow } = requestedWeek;
    dispatch(change({ requestedWeek }));
    dispatch(setSearching(true));
    dispatch(setAllListPartViews(pinnedRow ? { [pinnedRow.row.groupKey]: pinnedRow.partView } : {}));
    const responses = await fetchSlotsOfWeek(KIV, getSearch(getState(), name), requestedWeek);
    // In the neighbour view the patient has already agreed to see other locations.
    const needsConsent = name !== "neighbour" && classifyAvailabilitiesFallback(KIV, responses) === "ask";
    const shownResponses = needsConsent ? [] : responses;
    const { page, mustStartBefore, isInsurancePrefilled } = requestedWeek;
    // The list may open at a later week, for example at the day of an appointment that is being moved. If this week has
    // no slots any more, or none for this insurance, the list begins with the first week again.
    const isLaterPageEmpty =
      page > 1 &&
      getState().slots.data.length === 0 &&
      !hasSlots(shownResponses) &&
      !responses.some(hasNoSlotInformation);
    const hasSlotsOnlyWithoutInsurance =
      !isLaterPageEmpty &&
      isInsurancePrefilled &&
      (await dispatch(checkForSlotsWithoutInsurance(KIV, requestedWeek, responses)));
    const state = getState();
    if (!isLatestRequest(KIV, state, name, requestedWeek)) return;
    if (isLaterPageEmpty) return dispatch(searchWeek(KIV, { page: 1, isInsurancePrefilled }));
    if (hasSlotsOnlyWithoutInsurance) {
      const route = getRouteWithCriterion(KIV.getCurrentRoute() ?? "", "insuranceid", "");
      KIV.navigate(route, { replace: true }, true);
      KIV.forceNavigate(route, true);
      return;
    }

    const search = getSearch(state, name);
    const searchOutcome = classifyAvailabilitiesResponses(KIV, responses);
    const { attempts, confirmed } = state.slots.retyFetchAttempts;
    if (searchOutcome === RETRY_LATER && (!confirmed || attempts > 0))
      return dispatch(askOrRetrySearch(KIV, name, requestedWeek, responses));
    dispatch(updateSlotList({ retyFetchAttempts: newFetchRetryAttempts(KIV) }));
    notifySearchProblems(KIV, responses);
    // An empty list shows the error with a retry button, so the alert is cleared. The alert stays if the device is
    // offline, or if the sign-in opens.
    const isErrorShownInList = state.slots.data.length === 0 && responses.every(isSearchFailure) && !KIV.isPageOpening;
    if (isErrorShownInList && navigator.onLine) {
      KIV.execute("KIV:clearAlert");
    }

    const week = buildSlotListRows(KIV, state, shownResponses);
    const { start_date } = week;
    if (start_date && mustStartBefore && page > 1 && !isDateBefore(KIV, start_date, mustStartBefore)) {
      return dispatch(
        searchWeek(KIV, { ...requestedWeek, page: page - 1, start_date: search.startDatePages[page - 1] }),
      );
    }
    // Compares the start dates too, because a chosen date can have the same page number as the shown week.
    const isOtherWeek =
      page !== search.pageCounter ||
      (requestedWeek.start_date && requestedWeek.start_date !== search.startDatePages[page]);
    if (!start_date && isOtherWeek && state.slots.data.length > 0) {
      // Keeps the shown week if the requested week is empty, because the user could not return to it from an empty
      // list.
      notifyNoSlotsInWeek(KIV, responses, requestedWeek);
      dispatch(setSearching(false));
      return;
    }

    dispatch(setResponses(shownResponses));
    dispatch(mergeAreaStates(getAreaSearchStates(responses)));
    dispatch(mergeStartDates({ ...requestedWeek.startDatePages, ...(start_date && { [page]: start_date }) }));
    const isFirstPage = page === 1;
    dispatch(
      change({ pageCounter: page, searchedAt: Date.now(), ...(isFirstPage && { firstStartDate: start_date ?? null }) }),
    );
    // Offers no request for several services or for rescheduling, because a request cannot contain these.
    const offersRequest =
      !start_date && !state.isMultiple && !isRescheduling(state) && canRequestAppointment(responses);
    dispatch(setDeferredRequestBannerShown(offersRequest));
    if (offersRequest)
      import("./add-missing-titles.ts").then(
        ({ addMissingTitlesToCriteria }) => dispatch(addMissingTitlesToCriteria(KIV)),
        KIV.log,
      );
    dispatch(showSlotListRows(KIV, week));
    // Scrolls up, because the button for the next week may be below a long list.
    if (page !== search.pageCounter && !pinnedRow) KIV.TM.scrollTop();
    if (start_date) void dispatch(markCalendarConflicts(KIV, name, requestedWeek, responses));
    else if (needsConsent) dispatch(offerSlotsAtNeighbourLocations(responses, search.searchParams));
    else if (name === "main" && searchOutcome === SHOW_RESULTS && !offersRequest)
      void dispatch(searchNeighbourLocations(KIV, requestedWeek));
    if (name === "main" && page === 1 && getSuggestedInsurance(responses).insurance_comparison_insurance_title)
      import("./other-insurance.ts").then(
        ({ searchWithOtherInsurance }) => dispatch(searchWithOtherInsurance(KIV)),
        KIV.log,
      );
  };

/** Repeats the search for the shown week, or searches the first week. */
export const fetchAvailabilities =
  (KIV: Kiv, isInsurancePrefilled?: boolean): StoreThunk<Promise<void>> =>
  (dispatch, getState) => {
    const { pageCounter: page, startDatePages } = getShownSearch(getState());
    return dispatch(searchWeek(KIV, { page, start_date: startDatePages[page], isInsurancePrefilled }));
  };
