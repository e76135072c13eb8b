import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { groupSolutionsByDate } from "../grouping/day-list.ts";
import { buildAvailabilitiesHeader } from "../grouping/list-header.ts";
import { omitSlotsFromDays, type SlotListHeader, type SlotRow, type WeekRow } from "../grouping/row-types.ts";
import { findEarliestSlot, groupAvailabilitiesByMergerKey } from "../grouping/week-table.ts";
import {
  type Availability,
  getSlots,
  getSolutions,
  isHiddenArea,
  limitToFirstWeek,
  type SlotResponse,
} from "../slot.ts";
import { areDoctorsHiddenBySearch, getShownSearch, isRescheduling } from "./selectors.ts";
import { type AvailabilitiesState, SPONSORED_FILTER_ENABLED } from "./state.ts";

export interface SlotListRows {
  data: readonly SlotRow[];
  header: SlotListHeader;
  /** The first day that has slots. */
  start_date?: string;
  hasScores: boolean;
}

/**
 * Builds the rows of the list: weeks for patients, days for staff, or solutions if several appointments are booked
 * together.
 */
export function buildSlotListRows(
  KIV: Kiv,
  state: AvailabilitiesState,
  responses: readonly SlotResponse[],
): SlotListRows {
  if (state.isMultiple) {
    const data = responses
      .flatMap(getSolutions)
      .sort((a, b) => getStartTimestamp(a.availabilities) - getStartTimestamp(b.availabilities));
    const slots = data[0]?.availabilities ?? [];
    return { data, header: buildAvailabilitiesHeader(KIV, slots), start_date: slots[0]?.start_date, hasScores: false };
  }
  const slots = limitToFirstWeek(responses.flatMap(getSlots));
  const hasScore = ({ resource_score }: Availability) => !empty(resource_score);
  const hasScores = slots.some(hasScore);
  // Only staff on a desktop can switch between doctors with a score and all doctors. Others always see all doctors.
  const canSwitch = KIV.isAdminLoggedIn() && !KIV.config.isMobile();
  const onlyScored =
    canSwitch && hasScores && !isRescheduling(state) && state.sponsoredResources.enabled === SPONSORED_FILTER_ENABLED;
  const [slot] = slots;
  // For a video appointment the location is hidden, so the rows have to show the doctors.
  const hidesDoctors = slot && !isHiddenArea(KIV, slot) && areDoctorsHiddenBySearch(KIV, state);
  const rowOptions = hidesDoctors ? { mergerType: KIV.constants.MERGER_TYPE_AREAS, hideResource: true } : {};
  const data = KIV.isAdminLoggedIn()
    ? groupSolutionsByDate(KIV, slots, onlyScored)
    : insertMissingPinnedRow(groupAvailabilitiesByMergerKey(KIV, slots, rowOptions), state);
  return {
    data: isRescheduling(state)
      ? sortAppointmentDoctorFirst(data, state.rescheduling.prevReservation.resourceid)
      : data,
    header: buildAvailabilitiesHeader(KIV, onlyScored ? slots.filter(hasScore) : slots),
    start_date: findEarliestSlot(slots)?.start_date,
    hasScores,
  };
}

/** If the row that the user is reading has no slots in this week, inserts an empty row at its previous position. */
function insertMissingPinnedRow(rows: WeekRow[], state: AvailabilitiesState): WeekRow[] {
  const pinnedRow = getShownSearch(state).requestedWeek?.pinnedRow?.row;
  const isPinned = (row: SlotRow) => "groupKey" in row && row.groupKey === pinnedRow?.groupKey;
  const [firstRow] = rows;
  if (!pinnedRow || !firstRow || rows.some(isPinned)) return rows;
  const position = Math.max(0, state.slots.data.findIndex(isPinned));
  const emptyRow = { ...pinnedRow, days: omitSlotsFromDays(firstRow.days), date_timestamp: undefined };
  return [...rows.slice(0, position), emptyRow, ...rows.slice(position)];
}

/**
 * Shows the doctor of the appointment first, because most patients want to keep the doctor when they move an
 * appointment.
 */
function sortAppointmentDoctorFirst(rows: SlotRow[], resourceid: unknown): SlotRow[] {
  const isCurrentDoctor = (row: SlotRow) => "resourceid" in row && String(row.resourceid) === String(resourceid);
  return [...rows.filter(isCurrentDoctor), ...rows.filter((row) => !isCurrentDoctor(row))];
}

const getStartTimestamp = (slots: readonly Availability[]) => slots[0]?.start_datetime_timestamp ?? 0;
