import { getHumanDateDaysDiff } from "../../core/formats/calendar-days.ts";
import { humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { setOwnerOrReplaceHistoryEntry } from "../../core/navigation/page-url.ts";
import { t } from "../../translations/translator.ts";
import { toWholeNumber } from "../../utilities/numbers.ts";
import { findEarliestSlot } from "../grouping/week-table.ts";
import { type ComparedSlotGroup, compareFirstSlots, groupSlotsForComparison } from "../insurance-comparison.ts";
import { searchAvailabilitiesByArea } from "../search-requests.ts";
import { isSearchFailure } from "../search-responses.ts";
import { getSlots } from "../slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { updateComparedSlots } from "./list-fields.ts";
import { getShownSearch } from "./selectors.ts";
import {
  COMPARED_SIDE_BY_SIDE_VIEW,
  COMPARED_VIEW,
  DEFAULT_VIEW,
  isMultipleAppointmentsSearch,
  type SearchResultSlice,
} from "./state.ts";
import { goToDateResults, isOtherInsuranceHistoryEntry, setView } from "./views.ts";
import { getNextWeek, isDateBefore } from "./weeks.ts";

/**
 * Shows the slots with the other insurance. If the clinic's setting says so, they appear in a column beside the slots
 * with the searched insurance.
 */
export const setComparedView =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    const hasColumns = toWholeNumber(KIV.config.getInstanceConfig("kivInsuranceComparisonMode")) === 1;
    if (!isOtherInsuranceHistoryEntry()) {
      window.history.pushState({ isCompared: true }, "");
      setOwnerOrReplaceHistoryEntry(KIV);
    }
    dispatch(setView(KIV, hasColumns ? COMPARED_SIDE_BY_SIDE_VIEW : COMPARED_VIEW));
  };

/** Shows the slots that belong to the current history entry. */
export const syncViewWithHistory =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { currentAvailabilitiesView: view, comparedAvailabilities } = getState();
    const isComparisonShown = view === COMPARED_VIEW || view === COMPARED_SIDE_BY_SIDE_VIEW;
    // After a reload there is no comparison yet.
    const isComparisonExpected = isOtherInsuranceHistoryEntry() && comparedAvailabilities.rawResponse.length > 0;
    if (isComparisonExpected !== isComparisonShown)
      dispatch(isComparisonExpected ? setComparedView(KIV) : setView(KIV, DEFAULT_VIEW));
  };

interface ComparedColumn {
  groups: readonly ComparedSlotGroup[];
  next: string | undefined;
  hasFailed?: boolean;
}

async function fetchNextSlotGroups(
  KIV: Kiv,
  { searchParams }: SearchResultSlice,
  column: ComparedColumn,
): Promise<ComparedColumn> {
  const { groups, next: nextDate } = column;
  if (!nextDate || !searchParams || isMultipleAppointmentsSearch(searchParams)) return column;
  const responses = await searchAvailabilitiesByArea(KIV, { ...searchParams, start_date: nextDate }, {}, true);
  if (responses.every(isSearchFailure)) return { ...column, hasFailed: true };
  const slots = responses.flatMap(getSlots);
  const firstDate = findEarliestSlot(slots)?.start_date;
  const followingWeekStart = getNextWeek(KIV, {
    pageCounter: 1,
    startDatePages: firstDate ? { 1: firstDate } : {},
  }).start_date;
  return { groups: [...groups, ...groupSlotsForComparison(KIV, slots)], next: followingWeekStart };
}

/**
 * Fetches the first groups of a column. The column begins with the earliest slot, whose date is in its heading, even if
 * the list shows a later week.
 */
async function fetchFirstSlotGroups(KIV: Kiv, search: SearchResultSlice): Promise<ComparedColumn> {
  const { pageCounter, rawResponse, startDatePages } = search;
  const firstColumn =
    pageCounter > 1 && (await fetchNextSlotGroups(KIV, search, { groups: [], next: startDatePages[1] }));
  if (firstColumn && firstColumn.groups.length > 0) return firstColumn;
  return {
    groups: groupSlotsForComparison(KIV, rawResponse.flatMap(getSlots)),
    next: getNextWeek(KIV, search).start_date,
  };
}

/** Fills both columns with the results of the two searches. */
export const initComparedSlot =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { availabilities: ownSearch, comparedAvailabilities: otherSearch } = state;
    const [ownSlots, otherSlots] = [ownSearch, otherSearch].map(({ rawResponse }) => rawResponse.flatMap(getSlots));
    const header = {
      ...compareFirstSlots(KIV, state),
      currentInsuranceName: ownSlots?.[0]?.insurance_title || String(state.querystring.insurance_title ?? ""),
      comparedInsuranceName: otherSlots?.[0]?.insurance_title ?? "",
    };
    dispatch(updateComparedSlots({ currentData: [], comparedData: [], header, isFetching: true }));
    const [current, compared] = await Promise.all([
      fetchFirstSlotGroups(KIV, ownSearch),
      fetchFirstSlotGroups(KIV, otherSearch),
    ]);
    dispatch(
      updateComparedSlots({
        currentData: current.groups,
        comparedData: compared.groups,
        isFetching: false,
        next: { current: current.next, compared: compared.next },
      }),
    );
  };

/** Adds the slots of the next week to both columns of the insurance comparison. */
export const fetchNextComparedSlots =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { availabilities, comparedAvailabilities, comparedSlots } = getState();
    const { currentData, comparedData, next, isFetching } = comparedSlots;
    if (isFetching) return;
    KIV.execute("KIV:clearAlert");
    dispatch(updateComparedSlots({ isFetching: true }));
    const [current, compared] = await Promise.all([
      fetchNextSlotGroups(KIV, availabilities, { groups: currentData, next: next.current }),
      fetchNextSlotGroups(KIV, comparedAvailabilities, { groups: comparedData, next: next.compared }),
    ]);
    // Ignores the result if the user has reopened the comparison while it was loading.
    if (getState().comparedSlots.currentData !== currentData) return;
    dispatch(
      updateComparedSlots({
        currentData: current.groups,
        comparedData: compared.groups,
        next: { current: current.next, compared: compared.next },
        isFetching: false,
      }),
    );
    const hasMore = current.groups.length + compared.groups.length > currentData.length + comparedData.length;
    if (current.hasFailed || compared.hasFailed) {
      KIV.execute("KIV:alert", { type: "warning", msg: t("Service Not Reachable") });
    } else if (!hasMore) {
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv No Later Availabilities") });
    }
  };

const DAYS_PER_WEEK = 7;

/** Shows the slots of the chosen insurance, in the week of the chosen day. */
export const selectSlot =
  (KIV: Kiv, { isComparedSlot, slotData }: { isComparedSlot: boolean; slotData: ComparedSlotGroup }): StoreThunk =>
  (dispatch, getState) => {
    const { startDate } = slotData;
    dispatch(updateComparedSlots({ selected: slotData }));
    dispatch(setView(KIV, isComparedSlot ? COMPARED_VIEW : DEFAULT_VIEW));
    const { pageCounter, startDatePages } = getShownSearch(getState());
    const shownWeekStart = startDatePages[pageCounter];
    const isInShownWeek =
      shownWeekStart &&
      !isDateBefore(KIV, startDate, shownWeekStart) &&
      getHumanDateDaysDiff(KIV, shownWeekStart, startDate) < DAYS_PER_WEEK;
    if (!isInShownWeek) void dispatch(goToDateResults(KIV, humanDateToDateObj(KIV, startDate)));
  };
