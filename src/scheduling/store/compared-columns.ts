/*
 * Loads and extends the two columns of the insurance comparison and leads from a chosen group back
 * to the list of slots. Each column keeps its groups together with the search from which its next
 * week is derived. `initComparedSlot` must run first: it stores both searches as `next`, and
 * `fetchNextComparedSlots` does nothing without them. Each further load appends groups and
 * replaces `next`, while `isFetching` keeps loads from overlapping.
 */
import { getHumanDateDaysDiff } from "../../core/formats/calendar-days.ts";
import { humanDateToDateObj } from "../../core/formats/human-dates.ts";
import { canShowPrice, formatPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../translations/translator.ts";
import { getMinPropertyValueInObjArray } from "../../utilities/lists.ts";
import { getOrCreateGroup } from "../grouping/group-by-key.ts";
import { findEarliestSlot } from "../grouping/week-table.ts";
import { type ComparedSlotGroup, compareFirstSlots } from "../insurance-comparison.ts";
import { getAreaSearchStates, isSearchFailure } from "../search-responses.ts";
import { type Availability, getSlots, isHiddenResource, limitToFirstWeek, type SlotResponse } from "../slot.ts";
import { fetchSlotsOfWeek } from "./fetch-slots.ts";
import type { StoreThunk } from "./hooks.ts";
import { updateComparedSlots } from "./list-reducers.ts";
import { getShownSearch } from "./selectors.ts";
import { COMPARED_VIEW, DEFAULT_VIEW, type SearchResultSlice } from "./state.ts";
import { goToDateResults, setView } from "./views.ts";
import { getNextWeek, isDateBefore } from "./weeks.ts";

/** The slots of the searched insurance and those of the other one, side by side. */

interface ComparedColumn {
  groups: readonly ComparedSlotGroup[];
  /** The search with its latest responses. */
  search: SearchResultSlice;
  /**
   * Set when no response of a load was usable. The column then still has its previous groups and
   * search, so the next attempt asks for the same week again.
   */
  hasFailed?: boolean;
}

/**
 * Combines slots with the same date, doctor and location into one group. If the doctor is hidden,
 * only date and location count. Two slots of resource 5 in area 2 with the date timestamp 100
 * share the key `100 5_2` and give one group with `slotCount` 2; a slot of resource 6 on that day
 * starts another group.
 */
export function groupSlotsForComparison(KIV: Kiv, slots: readonly Availability[]): ComparedSlotGroup[] {
  const groups = new Map<string, Availability[]>();
  // Sorts a copy, because the input is readonly. A `Map` keeps the order of insertion, so the
  // groups come out in the order of their earliest slots.
  const sorted = [...slots].sort((a, b) => a.start_datetime_timestamp - b.start_datetime_timestamp);
  for (const slot of sorted) {
    const doctorAndLocationKey = isHiddenResource(KIV, slot) ? slot.areaid : `${slot.resourceid}_${slot.areaid}`;
    getOrCreateGroup(groups, `${slot.start_date_timestamp} ${doctorAndLocationKey}`, (): Availability[] => []).push(
      slot,
    );
  }
  return [...groups].flatMap(([matchid, groupSlots]) => {
    const firstSlotOfGroup = findEarliestSlot(groupSlots);
    if (!firstSlotOfGroup) return [];
    // The lowest price stands for the whole group. If it is not above 0, the group shows no price
    // at all.
    const lowestPrice = getMinPropertyValueInObjArray(KIV, groupSlots, "activityPrice");
    return {
      title: [firstSlotOfGroup.start_date_day_week, firstSlotOfGroup.start_date].filter(Boolean).join(" "),
      subtitle:
        (isHiddenResource(KIV, firstSlotOfGroup) ? firstSlotOfGroup.areaTitle : firstSlotOfGroup.resourceName) ?? "",
      time: firstSlotOfGroup.startTime,
      price: canShowPrice(KIV, firstSlotOfGroup) && lowestPrice > 0 ? formatPrice(KIV, lowestPrice) : "",
      slotCount: groupSlots.length,
      startDate: firstSlotOfGroup.start_date,
      insuranceid: firstSlotOfGroup.insuranceid,
      matchid,
    };
  });
}

/**
 * Joins the slots of all responses before the limit is applied, so the first week is determined
 * once for all of them and not for each response.
 */
const getSlotGroups = (KIV: Kiv, responses: readonly SlotResponse[]) =>
  groupSlotsForComparison(KIV, limitToFirstWeek(responses.flatMap(getSlots)));

/** Adds the slots of a week to a column. Adds nothing if the previous week had no slots. */
async function fetchSlotGroups(
  KIV: Kiv,
  column: ComparedColumn,
  week = getNextWeek(KIV, column.search),
): Promise<ComparedColumn> {
  const { groups, search } = column;
  // Without a start date there is nothing to request. The unchanged column tells the caller that
  // no groups were added.
  if (!week.start_date) return column;
  const rawResponse = await fetchSlotsOfWeek(KIV, search, week);
  // One usable response is enough to go on. An empty list of responses also counts as a failure,
  // because `every` returns true for it.
  if (rawResponse.every(isSearchFailure)) return { ...column, hasFailed: true };
  const start = findEarliestSlot(rawResponse.flatMap(getSlots))?.start_date;
  const multipleData = getAreaSearchStates(rawResponse);
  // The loaded week becomes page 1 of the column's own search, so that the following week is
  // counted from it and not from the page in the list. A week without slots leaves
  // `startDatePages` empty.
  return {
    groups: [...groups, ...getSlotGroups(KIV, rawResponse)],
    search: { ...search, rawResponse, multipleData, pageCounter: 1, startDatePages: start ? { 1: start } : {} },
  };
}

/**
 * Fetches the first groups of a column. The column begins with the earliest slot, whose date is in its heading, even if
 * the list shows a later week.
 */
async function fetchFirstSlotGroups(KIV: Kiv, search: SearchResultSlice): Promise<ComparedColumn> {
  const { pageCounter, rawResponse, startDatePages } = search;
  const firstWeek = { page: 1, start_date: startDatePages[1] };
  // Loads the first week again only if the list has moved on, for example to page 3. It starts
  // with no groups, so the later week is not mixed in. If this load fails or finds nothing, the
  // responses already in the list fill the column.
  const firstColumn = pageCounter > 1 && (await fetchSlotGroups(KIV, { groups: [], search }, firstWeek));
  if (firstColumn && firstColumn.groups.length > 0) return firstColumn;
  return { groups: getSlotGroups(KIV, rawResponse), search };
}

/** Fills both columns with the results of the two searches. */
export const initComparedSlot =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { availabilities: currentSearch, comparedAvailabilities: comparedSearch } = state;
    const [currentSlots, comparedSlots] = [currentSearch, comparedSearch].map(({ rawResponse }) =>
      rawResponse.flatMap(getSlots),
    );
    // The names come from the first slot of each search. For the searched insurance, an empty
    // title also falls back to the query string, hence `||` instead of `??`.
    const header = {
      ...compareFirstSlots(KIV, state),
      currentInsuranceName: currentSlots?.[0]?.insurance_title || String(state.querystring.insurance_title ?? ""),
      comparedInsuranceName: comparedSlots?.[0]?.insurance_title ?? "",
    };
    // Empties the columns before loading. The new array for `currentData` also makes a running
    // `fetchNextComparedSlots` drop its result, because that compares the array by identity.
    dispatch(updateComparedSlots({ currentData: [], comparedData: [], header, isFetching: true }));
    const [current, compared] = await Promise.all([
      fetchFirstSlotGroups(KIV, currentSearch),
      fetchFirstSlotGroups(KIV, comparedSearch),
    ]);
    dispatch(
      updateComparedSlots({
        currentData: current.groups,
        comparedData: compared.groups,
        isFetching: false,
        next: { current: current.search, compared: compared.search },
      }),
    );
  };

/** Adds the slots of the next week to both columns of the insurance comparison. */
export const fetchNextComparedSlots =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { currentData, comparedData, next, isFetching } = getState().comparedSlots;
    // A second call during a load would request the same week again and add its groups twice.
    if (isFetching || !next.current || !next.compared) return;
    KIV.execute("KIV:clearAlert");
    dispatch(updateComparedSlots({ isFetching: true }));
    const [current, compared] = await Promise.all([
      fetchSlotGroups(KIV, { groups: currentData, search: next.current }),
      fetchSlotGroups(KIV, { groups: comparedData, search: next.compared }),
    ]);
    // Ignores the result if the user has reopened the comparison while it was loading.
    if (getState().comparedSlots.currentData !== currentData) return;
    dispatch(
      updateComparedSlots({
        currentData: current.groups,
        comparedData: compared.groups,
        next: { current: current.search, compared: compared.search },
        isFetching: false,
      }),
    );
    // Compares the totals of both columns, so new groups in one of them are enough. With 4 and 3
    // groups before and 4 and 5 after, 9 is more than 7.
    const hasMore = current.groups.length + compared.groups.length > currentData.length + comparedData.length;
    // Checks for a failure first, because a failed load also adds no groups and would otherwise be
    // reported as the end of the available slots.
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
    // Besides marking the group, `selected` is read when the chosen slot is saved: it
    // distinguishes a choice made through these columns from one made directly in the other list.
    dispatch(updateComparedSlots({ selected: slotData }));
    dispatch(setView(KIV, isComparedSlot ? COMPARED_VIEW : DEFAULT_VIEW));
    // Reads the state again after `setView`, so that the search belongs to the view that was just
    // opened.
    const { pageCounter, startDatePages } = getShownSearch(getState());
    const shownWeekStart = startDatePages[pageCounter];
    // For a week that starts on the 6th, the 12th is 6 days later and inside, the 13th is 7 days
    // later and outside. Earlier days need their own check, since the 5th is also fewer than 7
    // days away. An unknown start counts as outside, so the list then goes to the chosen day.
    const isInShownWeek =
      shownWeekStart &&
      !isDateBefore(KIV, startDate, shownWeekStart) &&
      getHumanDateDaysDiff(KIV, shownWeekStart, startDate) < DAYS_PER_WEEK;
    if (!isInShownWeek) void dispatch(goToDateResults(KIV, humanDateToDateObj(KIV, startDate)));
  };
