/*
 * Turns a flat list of slots into days, each with groups of slots that share a doctor and a
 * location. Nested maps collect the groups in one pass. Then each day's groups are put in key
 * order, filtered by score if asked, cut to one slot where the settings say so, and sorted by
 * start. Slots within a group keep their input order, and the first one stands for the group in
 * the later steps.
 */
import { getMonthsArray, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { formatDistanceToPrint } from "../../utilities/distance.ts";
import { empty } from "../../utilities/emptiness.ts";
import { formatTwoDigits } from "../../utilities/numbers.ts";
import { getAreaConfiguration } from "../area-configuration.ts";
import { type Availability, isHiddenResource } from "../slot.ts";
import { getOrCreateGroup, sortGroupsByKey } from "./group-by-key.ts";
import type { DayListSlot, DoctorDaySlots, StaffListDay } from "./row-types.ts";
import { getDayName } from "./week-days.ts";

/**
 * Writes `02/03/2026` as "Monday 02 March 2026" if the day comes first in the date format.
 */
function formatDayTitle(KIV: Kiv, text: string): string {
  const date = humanDateToDateObj(KIV, text);
  return `${getDayName(date)} ${formatTwoDigits(date.getDate())} ${getMonthsArray(KIV)[date.getMonth()]} ${date.getFullYear()}`;
}

/**
 * Puts the higher score first, and sorts equal scores by name.
 */
const compareByScore = (a: DayListSlot, b: DayListSlot) =>
  Number(b.resource_score) - Number(a.resource_score) || (a.resourceName ?? "").localeCompare(b.resourceName ?? "");

const compareByStart = ([a]: DoctorDaySlots, [b]: DoctorDaySlots) =>
  a.start_datetime_timestamp - b.start_datetime_timestamp;

/**
 * Groups slots for staff: by day, then by doctor and location. With `onlyScored`, doctors without a score are left out.
 */
export function groupSolutionsByDate(KIV: Kiv, slots: readonly Availability[], onlyScored = false): StaffListDay[] {
  const days = new Map<number, { date: string; start_date: string; groups: Map<string, DoctorDaySlots> }>();
  for (const slot of slots) {
    const { start_date, resourceid, areaid } = slot;
    const { date, groups } = getOrCreateGroup(days, slot.start_date_timestamp, () => ({
      start_date,
      date: formatDayTitle(KIV, start_date),
      groups: new Map(),
    }));
    // Needs a separator, otherwise doctor 1 at location 23 would have the same key as doctor 12 at location 3.
    const doctorAndAreaKey = `${resourceid} ${areaid}`;
    const group = groups.get(doctorAndAreaKey);
    if (group) {
      group.push(slot);
      continue;
    }
    // Only the first slot of a group carries these details. It is copied, so the caller's slot is
    // not changed.
    const details = {
      avlFormattedDate: date,
      resourceArea: `${resourceid}${areaid}`,
      showResource: !isHiddenResource(KIV, slot),
      distance: formatDistanceToPrint(slot.distance),
    };
    groups.set(doctorAndAreaKey, [{ ...slot, ...details }]);
  }

  // Needs both the user's preference and the location's setting.
  const prefersFirstSlotOnly = !empty(KIV.getLoggedUserDataField("is_operator_use_show_only_first_doc_availability"));
  const limitToFirstSlot = (group: DoctorDaySlots): DoctorDaySlots => {
    const [firstSlot] = group;
    const hasFirstSlotOnly =
      prefersFirstSlotOnly &&
      !empty(getAreaConfiguration(KIV, "showOnlyFirstAvailability", firstSlot.areaid, firstSlot.member_name));
    return hasFirstSlotOnly ? [firstSlot] : group;
  };
  const compareGroups = (a: DoctorDaySlots, b: DoctorDaySlots) =>
    compareByStart(a, b) || (onlyScored ? compareByScore(a[0], b[0]) : 0);

  // The sort is stable, so groups with the same start keep their key order. A day whose groups are
  // all filtered out stays, with an empty list.
  return [...days]
    .sort(([a], [b]) => a - b)
    .map(([timestamp, { date, start_date, groups }]) => ({
      timestamp,
      date,
      start_date,
      datas: sortGroupsByKey([...groups.values()].map((group) => [group[0].resourceArea, group]))
        .filter(([firstSlot]) => !onlyScored || !empty(firstSlot.resource_score))
        .map(limitToFirstSlot)
        .sort(compareGroups),
    }));
}
