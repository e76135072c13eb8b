import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { groupSolutionsByDate } from "../grouping/day-list.ts";
import { buildAvailabilitiesHeader } from "../grouping/header.ts";
import { type ListHeader, type SlotRow, type WeekRow, withoutTimes } from "../grouping/rows.ts";
import { firstSlot, groupAvailabilitiesByMergerKey } from "../grouping/week-table.ts";
import { type Availability, type SlotAnswer, slotsOf, solutionsOf } from "../slot.ts";
import { currentSearch, isRescheduling } from "./selectors.ts";
import { type AvailabilitiesState, SPONSORED_ENABLED } from "./state.ts";

const WEEK_IN_SECONDS = 604_800;

export interface ShownWeek {
  data: readonly SlotRow[];
  header: ListHeader;
  /** First day with slots. */
  start_date?: string;
  /** Whether some doctors have a rank. */
  hasScores: boolean;
}

/** Each place answers with its own next week; one that is free only later waits for a later page. */
function ofOneWeek(slots: Availability[]): Availability[] {
  const end = (firstSlot(slots)?.start_date_timestamp ?? 0) + WEEK_IN_SECONDS;
  return slots.filter(({ start_date_timestamp: day }) => day < end);
}

/** What the list draws of a search's answers: weeks for a patient, days for an operator, or solutions. */
export function buildRows(KIV: Kiv, state: AvailabilitiesState, answers: readonly SlotAnswer[]): ShownWeek {
  if (state.isMultiple) {
    const data = answers.flatMap(solutionsOf).sort((a, b) => startOf(a.availabilities) - startOf(b.availabilities));
    const slots = data[0]?.availabilities ?? [];
    return { data, header: buildAvailabilitiesHeader(KIV, slots), start_date: slots[0]?.start_date, hasScores: false };
  }
  const slots = ofOneWeek(answers.flatMap(slotsOf));
  const hasScores = slots.some(({ resource_score }) => !empty(resource_score));
  // On a phone there is no switch to the others.
  const canSwitch = !KIV.config.isMobile();
  const onlyScored =
    canSwitch && hasScores && !isRescheduling(state) && state.sponsoredResources.enabled === SPONSORED_ENABLED;
  const data = KIV.isAdminLoggedIn()
    ? groupSolutionsByDate(KIV, slots, onlyScored)
    : withFollowed(groupAvailabilitiesByMergerKey(KIV, slots), state);
  return {
    data: isRescheduling(state) ? ownDoctorFirst(data, state.rescheduling.prevReservation.resourceid) : data,
    header: buildAvailabilitiesHeader(KIV, slots),
    start_date: firstSlot(slots)?.start_date,
    hasScores,
  };
}

/** Whoever reads a doctor's days one after another finds the doctor in the same place, and no other's times there. */
function withFollowed(rows: WeekRow[], state: AvailabilitiesState): WeekRow[] {
  const followed = currentSearch(state).wanted?.followed?.row;
  const isFollowed = (row: SlotRow) => "groupKey" in row && row.groupKey === followed?.groupKey;
  const [first] = rows;
  if (!followed || !first || rows.some(isFollowed)) return rows;
  const place = Math.max(0, state.slots.data.findIndex(isFollowed));
  const empty = { ...followed, days: withoutTimes(first.days), date_timestamp: undefined };
  return [...rows.slice(0, place), empty, ...rows.slice(place)];
}

/** Whoever moves a visit mostly wants to keep the doctor. */
function ownDoctorFirst(rows: SlotRow[], resourceid: unknown): SlotRow[] {
  const isOwn = (row: SlotRow) => "resourceid" in row && String(row.resourceid) === String(resourceid);
  return [...rows.filter(isOwn), ...rows.filter((row) => !isOwn(row))];
}

const startOf = (slots: readonly Availability[]) => slots[0]?.start_datetime_timestamp ?? 0;
