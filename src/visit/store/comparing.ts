/*
 * Compares the free times of two insurances and leads back to the list of one. `setComparedView`
 * and `followStep` keep the view and the browser's history in step. `initComparedSlot` fills both
 * columns of `comparedSlots` from the two stored searches and notes where each goes on;
 * `fetchNextComparedSlots` needs those notes to append later weeks. `selectSlot` ends the
 * comparison by view, and moves the list to the chosen day if it isn't in the week shown.
 */
import { getHumanDateDaysDiff } from "../../core/formats/calendar-days.ts";
import { humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { markPage } from "../../core/navigation/page-address.ts";
import { t } from "../../phrases/translator.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { type ComparedGroup, comparedTimes, groupForComparison } from "../comparison.ts";
import { firstSlot } from "../grouping/week-table.ts";
import { isSearchFailure } from "../search-answers.ts";
import { searchAvailabilitiesByArea } from "../search-requests.ts";
import { slotsOf } from "../slot.ts";
import { changeComparedSlots } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { currentSearch } from "./selectors.ts";
import {
  COMPARED_SIDE_BY_SIDE_VIEW,
  COMPARED_VIEW,
  DEFAULT_VIEW,
  isMultipleRequest,
  type SearchResultSlice,
} from "./state.ts";
import { goToDateResults, isComparedStep, setView } from "./views.ts";
import { isBefore, nextWeekOf } from "./weeks.ts";

/** Clinics that word the comparison for one insurance at a time have both stand in columns of their own. */
export const setComparedView =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    const hasColumns = wholeNumber(KIV.config.getInstanceConfig("kivInsuranceComparisonMode")) === 1;
    // A new step is added only when the browser isn't on one already. `followStep` comes here
    // after a step forward, and another push would then bury the history under duplicates.
    if (!isComparedStep()) {
      window.history.pushState({ isCompared: true }, "");
      markPage(KIV);
    }
    dispatch(setView(KIV, hasColumns ? COMPARED_SIDE_BY_SIDE_VIEW : COMPARED_VIEW));
  };

/** Shows the free times that belong to this step of the browser's history. */
export const followStep =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { currentAvailabilitiesView: view, comparedAvailabilities } = getState();
    const isShown = view === COMPARED_VIEW || view === COMPARED_SIDE_BY_SIDE_VIEW;
    // After a reload, nothing has been compared yet.
    const isWanted = isComparedStep() && comparedAvailabilities.rawResponse.length > 0;
    // Acts only on a difference, so a step that leaves the comparison as it was doesn't set the
    // view again.
    if (isWanted !== isShown) dispatch(isWanted ? setComparedView(KIV) : setView(KIV, DEFAULT_VIEW));
  };

/**
 * `next` is the date to search from, and `undefined` ends the column. `hasFailed` only reports to
 * the caller and isn't stored.
 */
interface Column {
  groups: readonly ComparedGroup[];
  next: string | undefined;
  hasFailed?: boolean;
}

/**
 * Searches one more week and returns a new column. With nothing to ask for, the same column comes
 * back, and after a failure the same `groups` array; `fetchNextComparedSlots` relies on that
 * identity.
 */
async function nextGroups(KIV: Kiv, { searchParams }: SearchResultSlice, column: Column): Promise<Column> {
  const { groups, next } = column;
  if (!next || !searchParams || isMultipleRequest(searchParams)) return column;
  const answers = await searchAvailabilitiesByArea(KIV, { ...searchParams, start_date: next }, {}, true);
  // One usable answer is enough to go on. A failure keeps `next`, so another try asks for the same
  // week.
  if (answers.every(isSearchFailure)) return { ...column, hasFailed: true };
  const slots = answers.flatMap(slotsOf);
  // The following week is reckoned from the first slot found, not from the date asked for: a
  // search from the 3rd that finds the 12th passes on the 12th as its page 1.
  const found = firstSlot(slots)?.start_date;
  const more = nextWeekOf(KIV, { pageCounter: 1, startDatePages: found ? { 1: found } : {} }).start_date;
  return { groups: [...groups, ...groupForComparison(KIV, slots)], next: more };
}

/** A column begins with the first free time, as its heading does, also where the list has gone on to later weeks. */
async function firstGroups(KIV: Kiv, search: SearchResultSlice): Promise<Column> {
  const { pageCounter, rawResponse, startDatePages } = search;
  // On page 3 the stored answer holds the third week, so the first is searched again from
  // `startDatePages[1]`. On page 1, or if that search brings no groups, the stored answer serves.
  const first = pageCounter > 1 && (await nextGroups(KIV, search, { groups: [], next: startDatePages[1] }));
  if (first && first.groups.length > 0) return first;
  return { groups: groupForComparison(KIV, rawResponse.flatMap(slotsOf)), next: nextWeekOf(KIV, search).start_date };
}

/** Fills both columns with what the two searches have found. */
export const initComparedSlot =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { availabilities: own, comparedAvailabilities: other } = state;
    const [ownSlots, otherSlots] = [own, other].map(({ rawResponse }) => rawResponse.flatMap(slotsOf));
    const header = {
      ...comparedTimes(KIV, state),
      currentInsuranceName: ownSlots?.[0]?.insurance_title || String(state.querystring.insurance_title ?? ""),
      comparedInsuranceName: otherSlots?.[0]?.insurance_title ?? "",
    };
    // Empties the columns before the searches start. The new arrays also tell a running
    // `fetchNextComparedSlots` that its result is out of date, and `isFetching` holds off further
    // calls.
    dispatch(changeComparedSlots({ currentData: [], comparedData: [], header, isFetching: true }));
    const [current, compared] = await Promise.all([firstGroups(KIV, own), firstGroups(KIV, other)]);
    dispatch(
      changeComparedSlots({
        currentData: current.groups,
        comparedData: compared.groups,
        isFetching: false,
        next: { current: current.next, compared: compared.next },
      }),
    );
  };

/** Adds the next week of each insurance that has one. */
export const fetchNextComparedSlots =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { availabilities, comparedAvailabilities, comparedSlots } = getState();
    const { currentData, comparedData, next, isFetching } = comparedSlots;
    // A second call meanwhile would ask for the same weeks and append them twice.
    if (isFetching) return;
    KIV.execute("KIV:clearAlert");
    dispatch(changeComparedSlots({ isFetching: true }));
    const [current, compared] = await Promise.all([
      nextGroups(KIV, availabilities, { groups: currentData, next: next.current }),
      nextGroups(KIV, comparedAvailabilities, { groups: comparedData, next: next.compared }),
    ]);
    // Whoever has left the columns has begun them anew, or looks at something else.
    if (getState().comparedSlots.currentData !== currentData) return;
    dispatch(
      changeComparedSlots({
        currentData: current.groups,
        comparedData: compared.groups,
        next: { current: current.next, compared: compared.next },
        isFetching: false,
      }),
    );
    // Compares identity, not length: both arrays are unchanged when neither column got an answer.
    // Without a failure, that means neither had a week left to search.
    const hasMore = current.groups !== currentData || compared.groups !== comparedData;
    // A failure in one column is reported even if the other has grown.
    if (current.hasFailed || compared.hasFailed) {
      KIV.execute("KIV:alert", { type: "warning", msg: t("Service Not Reachable") });
    } else if (!hasMore) {
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv No Later Availabilities") });
    }
  };

const WEEK = 7;

/** Shows the free times of the chosen insurance, in the week of the chosen day. */
export const selectSlot =
  (KIV: Kiv, { isComparedSlot, slotData }: { isComparedSlot: boolean; slotData: ComparedGroup }): StoreAction =>
  (dispatch, getState) => {
    const { startDate } = slotData;
    dispatch(changeComparedSlots({ selected: slotData }));
    dispatch(setView(KIV, isComparedSlot ? COMPARED_VIEW : DEFAULT_VIEW));
    // Read after the view has been set, so the search is picked from the new state.
    const { pageCounter, startDatePages } = currentSearch(getState());
    const shown = startDatePages[pageCounter];
    // With a week shown from the 10th, the 16th is six days on and counts as shown, the 17th
    // doesn't. The 8th needs `isBefore`, as its distance is under seven too.
    const isShown = shown && !isBefore(KIV, startDate, shown) && getHumanDateDaysDiff(KIV, shown, startDate) < WEEK;
    if (!isShown) void dispatch(goToDateResults(KIV, humanDateToDateObj(KIV, startDate)));
  };
