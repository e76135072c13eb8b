import { formatWeekdayDayMonth } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { HandledException, isSessionLost } from "../../core/requests/answer-check.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { pause } from "../../utilities/pending.ts";
import { routeWith } from "../../utilities/query.ts";
import type { VisitFields } from "../answers.ts";
import {
  areaStatesOf,
  classifyAvailabilitiesFallback,
  classifyAvailabilitiesResponses,
  isSearchFailure,
  newFetchRetryAttempts,
  SEARCH_LATER,
  SHOW_RESULTS,
  TOO_MANY_SEARCHES,
} from "../search-answers.ts";
import { searchAvailabilitiesByArea, searchMultipleAvailabilitiesByArea } from "../search-requests.ts";
import { type Availability, type SlotAnswer, slotsOf, solutionsOf } from "../slot.ts";
import { isByRequest } from "./deferred.ts";
import {
  changeSlots,
  changeSponsoredResources,
  changeWeekNavigation,
  type SearchName,
  searches,
  setChangeDate,
  setConflictingSlots,
  setConflictsBanner,
  setDeferredBanner,
  setOpened,
  setRetryDialog,
  setSearching,
} from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { keepForLater, proposeNeighbours } from "./neighbours.ts";
import { compareWithOther } from "./other-insurance.ts";
import { buildRows, type ShownWeek } from "./rows.ts";
import { currentSearch, isPageOpen, isRescheduling, searchNameOf, searchOf } from "./selectors.ts";
import { type AvailabilitiesState, isMultipleRequest, type SearchResultSlice, type WantedWeek } from "./state.ts";
import { isBefore } from "./weeks.ts";

/** Time that a platform with too much to do gets before the next try. */
const PAUSE = 1000;

export function request(
  KIV: Kiv,
  search: SearchResultSlice,
  { start_date, continues }: WantedWeek,
  isQuiet = false,
): Promise<SlotAnswer[]> {
  const { searchParams, multipleData } = search;
  const areaStates = continues ? multipleData : {};
  const day = start_date ? { start_date } : {};
  if (!isMultipleRequest(searchParams)) {
    return searchAvailabilitiesByArea(KIV, { ...searchParams, ...day }, areaStates, true, isQuiet);
  }
  const querystring = { ...searchParams.querystring, ...day };
  return searchMultipleAvailabilitiesByArea(KIV, { ...searchParams, querystring }, areaStates, true, isQuiet);
}

/** The same search from a day on, perhaps with another insurance, without showing anything of it. */
export const searchBeside =
  (KIV: Kiv, start_date?: string, payer: VisitFields = {}): StoreAction<Promise<SlotAnswer[]>> =>
  async (_, getState) => {
    const search = searchOf(getState(), "main");
    const { searchParams: before } = search;
    const searchParams = isMultipleRequest(before)
      ? { ...before, querystring: { ...before.querystring, ...payer } }
      : { ...before, ...payer };
    return request(KIV, { ...search, searchParams }, { page: 1, start_date });
  };

/**
 * The same times in the language of now. One that this search does not offer stays as it is: it may have been taken, or
 * chosen for another insurance.
 */
export const translateTimes =
  (KIV: Kiv, chosen: readonly Availability[]): StoreAction<Promise<Availability[]>> =>
  async (dispatch) => {
    const answers = await dispatch(searchBeside(KIV, chosen[0]?.start_date));
    const found = [...answers.flatMap(slotsOf), ...answers.flatMap(solutionsOf).flatMap((one) => one.availabilities)];
    const isSame = (one: Availability, other: Availability) =>
      String(one.id) === String(other.id) && String(one.insuranceid) === String(other.insuranceid);
    return chosen.map((slot) => found.find((one) => isSame(one, slot)) ?? slot);
  };

/** Whether nobody has asked for something else in the meantime. */
const isStillWanted = (KIV: Kiv, state: AvailabilitiesState, name: SearchName, wanted: WantedWeek) =>
  isPageOpen(KIV, state) &&
  searchOf(state, name).wanted === wanted &&
  searchNameOf(state.currentAvailabilitiesView) === name;

/** Tells of what went wrong, once for all places that it concerns. */
function reportProblems(KIV: Kiv, answers: readonly SlotAnswer[]): void {
  if (answers.some(({ result }) => result === "OK") && answers.some(isSearchFailure)) {
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Places Not Searched") });
    return;
  }
  const problems = new Map(answers.map((answer) => [answer.exception ?? "", answer]));
  for (const [exception, answer] of problems) {
    if (exception === TOO_MANY_SEARCHES) continue;
    if (exception === NO_ANSWER) {
      // Without a connection the request layer has told already.
      if (navigator.onLine) KIV.execute("KIV:alert:danger", { msg: answer.msg, showReloadPage: true });
      continue;
    }
    try {
      KIV.checkAjaxResponse(answer);
    } catch (error) {
      if (!(error instanceof HandledException)) throw error;
    }
  }
}

/** Why the week that was asked for does not take the place of the shown one. */
function explainMissingWeek(KIV: Kiv, answers: readonly SlotAnswer[], { start_date, continues }: WantedWeek): void {
  const isBusy = answers.every(({ exception }) => exception === TOO_MANY_SEARCHES);
  if (!isBusy && answers.every(isSearchFailure)) return;
  // Between the shown week and a day that was chosen there may be free times.
  const none =
    start_date && !continues
      ? t("Kiv No Availabilities From", [formatWeekdayDayMonth(KIV, start_date)])
      : t("Kiv No Later Availabilities");
  KIV.execute("KIV:alert", { type: "warning", msg: isBusy ? t("Kiv Request Not Available") : none });
}

const markConflicts =
  (KIV: Kiv, name: SearchName, wanted: WantedWeek, answers: readonly SlotAnswer[]): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    // Only a phone has a calendar to look into.
    const phone = isMobileApp(true) ? await import("../device-conflicts.ts").catch(KIV.log) : undefined;
    const ids = (await phone?.findDeviceCalendarConflicts(KIV, answers)) ?? [];
    if (!isStillWanted(KIV, getState(), name, wanted)) return;
    dispatch(setConflictingSlots(ids));
    dispatch(setConflictsBanner(ids.length > 0));
  };

/** Draws a week, or the lack of one. */
export const drawWeek =
  (KIV: Kiv, { data, header, hasScores }: ShownWeek): StoreAction =>
  (dispatch) => {
    const hasRows = data.length > 0;
    dispatch(changeSlots({ data, header }));
    dispatch(changeWeekNavigation({ top: hasRows, bottom: hasRows }));
    dispatch(setChangeDate(hasRows));
    dispatch(changeSponsoredResources({ visible: hasScores && KIV.isAdminLoggedIn() }));
    dispatch(setSearching(false));
  };

/** The first refusal is the patient's to decide on; then the app goes on trying for as long as it may. */
const searchLater =
  (KIV: Kiv, name: SearchName, wanted: WantedWeek, answers: readonly SlotAnswer[]): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { data, retyFetchAttempts } = getState().slots;
    const { attempts, confirmed } = retyFetchAttempts;
    if (!confirmed) {
      // Who does not want to wait is told why there is no list.
      if (data.length === 0) dispatch(searches[name].setAnswers(answers));
      dispatch(setRetryDialog(true));
      dispatch(setSearching(false));
      return;
    }
    dispatch(changeSlots({ retyFetchAttempts: { attempts: attempts - 1, confirmed } }));
    await pause(PAUSE);
    if (isStillWanted(KIV, getState(), name, wanted)) await dispatch(showWeek(KIV, { ...wanted }));
  };

export const hasTimes = (answers: readonly SlotAnswer[]): boolean =>
  answers.some((answer) => slotsOf(answer).length + solutionsOf(answer).length > 0);

/** Whether an answer says nothing about free times. */
const isUnanswered = (answer: SlotAnswer): boolean => isSearchFailure(answer) || isSessionLost(answer);

/** Whether an insurance that nobody has chosen is all that keeps the patient from free times. */
const needsOtherPayer =
  (KIV: Kiv, { start_date }: WantedWeek, own: readonly SlotAnswer[]): StoreAction<Promise<boolean>> =>
  async (dispatch) => {
    if (hasTimes(own) || own.some(isUnanswered)) return false;
    return hasTimes(await dispatch(searchBeside(KIV, start_date, { insuranceid: "" })));
  };

/** Searches a week for the current view and shows it. */
export const showWeek =
  (KIV: Kiv, wanted: WantedWeek): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const name = searchNameOf(getState().currentAvailabilitiesView);
    const { change, setAnswers, mergeAreaStates, mergeStartDates } = searches[name];
    const { followed } = wanted;
    dispatch(change({ wanted }));
    dispatch(setSearching(true));
    dispatch(setOpened(followed ? { [followed.row.groupKey]: followed.opened } : {}));
    const answers = await request(KIV, searchOf(getState(), name), wanted);
    // Who looks at other places has agreed to them already.
    const isHeldBack = name !== "neighbour" && classifyAvailabilitiesFallback(KIV, answers) === "ask";
    const shown = isHeldBack ? [] : answers;
    const { page, before, isPayerFilledIn } = wanted;
    // Of a list that comes back in a later week, nothing may be free there any more, or not for this insurance.
    const isOver = page > 1 && getState().slots.data.length === 0 && !hasTimes(shown) && !answers.some(isUnanswered);
    const isForOthers = !isOver && isPayerFilledIn && (await dispatch(needsOtherPayer(KIV, wanted, answers)));
    const state = getState();
    if (!isStillWanted(KIV, state, name, wanted)) return;
    if (isOver) return dispatch(showWeek(KIV, { page: 1, isPayerFilledIn }));
    if (isForOthers) {
      const route = routeWith(KIV.getCurrentRoute() ?? "", "insuranceid", "");
      KIV.navigate(route, { replace: true }, true);
      KIV.forceNavigate(route, true);
      return;
    }

    const search = searchOf(state, name);
    const outcome = classifyAvailabilitiesResponses(KIV, answers);
    const { attempts, confirmed } = state.slots.retyFetchAttempts;
    if (outcome === SEARCH_LATER && (!confirmed || attempts > 0))
      return dispatch(searchLater(KIV, name, wanted, answers));
    dispatch(changeSlots({ retyFetchAttempts: newFetchRetryAttempts(KIV) }));
    reportProblems(KIV, answers);
    // The page says it in place of the list, with another try. Whoever is offline, or led to the sign-in, has to hear why.
    const isSaidHere = state.slots.data.length === 0 && answers.every(isSearchFailure) && !KIV.isPageOpening;
    if (isSaidHere && navigator.onLine) {
      KIV.execute("KIV:clearAlert");
    }

    const week = buildRows(KIV, state, shown);
    const { start_date } = week;
    if (start_date && before && page > 1 && !isBefore(KIV, start_date, before)) {
      return dispatch(showWeek(KIV, { ...wanted, page: page - 1, start_date: search.startDatePages[page - 1] }));
    }
    // A chosen day may fall on the page of the shown week.
    const isElsewhere =
      page !== search.pageCounter || (wanted.start_date && wanted.start_date !== search.startDatePages[page]);
    if (!start_date && isElsewhere && state.slots.data.length > 0) {
      // The shown week stays, or there would be no way back to it.
      explainMissingWeek(KIV, answers, wanted);
      dispatch(setSearching(false));
      return;
    }

    dispatch(setAnswers(shown));
    dispatch(mergeAreaStates(areaStatesOf(answers)));
    dispatch(mergeStartDates({ ...wanted.startDatePages, ...(start_date && { [page]: start_date }) }));
    const isFirst = page === 1;
    dispatch(
      change({ pageCounter: page, searchedAt: Date.now(), ...(isFirst && { firstStartDate: start_date ?? null }) }),
    );
    // Of several services a request would name none, nor that of an appointment which is moved.
    const offersRequest = !start_date && !state.isMultiple && !isRescheduling(state) && isByRequest(answers);
    dispatch(setDeferredBanner(offersRequest));
    if (offersRequest) import("./naming.ts").then(({ nameWanted }) => dispatch(nameWanted(KIV)), KIV.log);
    dispatch(drawWeek(KIV, week));
    // The button that led here may stand below a long list.
    if (page !== search.pageCounter && !followed) KIV.TM.scrollTop();
    if (start_date) void dispatch(markConflicts(KIV, name, wanted, answers));
    else if (isHeldBack) dispatch(keepForLater(answers, search.searchParams));
    else if (name === "main" && outcome === SHOW_RESULTS && !offersRequest)
      void dispatch(proposeNeighbours(KIV, wanted));
    if (name === "main" && page === 1) void dispatch(compareWithOther(KIV));
  };

/** The shown week, or the first one when nothing has been searched yet. */
export const searchAgain =
  (KIV: Kiv, isPayerFilledIn?: boolean): StoreAction<Promise<void>> =>
  (dispatch, getState) => {
    const { pageCounter: page, startDatePages } = currentSearch(getState());
    return dispatch(showWeek(KIV, { page, start_date: startDatePages[page], isPayerFilledIn }));
  };
